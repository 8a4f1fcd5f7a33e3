// Two full test runs on one machine would time out together, so the later one waits. The lock is a port:
// the system lets go of it however its holder ends.
import { createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

const PORT = 47_913;
/** Something else may sit on the port for good. */
const PATIENCE_S = 1800;

const take = () =>
  new Promise(resolve => {
    const server = createServer().unref();
    server.once('error', error => resolve(error.code !== 'EADDRINUSE'));
    server.listen(PORT, '127.0.0.1', () => resolve(true));
  });

/** Settles when it is this process's turn, which lasts until it ends. */
export async function myTurn() {
  for (let seconds = 0; seconds < PATIENCE_S && !(await take()); seconds++) {
    if (!seconds) console.log('Waiting for another test run on this machine…');
    await wait(1000);
  }
}
