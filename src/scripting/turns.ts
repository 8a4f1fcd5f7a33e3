// Scripts, and calls that replace or write the design, go one after the other: they share one design and
// one interpreter. A Stop answers the one that is at work, which may never come back itself.
import { kernelSettled, whenStopped } from '../app/document/fresh-kernel';
import { Queue } from '../base/queue';

export class Stopped extends Error {}

type Work<T> = (stop: AbortSignal) => T | Promise<T>;

const atWork = new Set<AbortController>();
const turns = new Queue();

/** Rejects with `Stopped` when all work is stopped, or this alone by `cancel`. */
export async function stoppable<T>(work: Work<T>, cancel?: AbortSignal): Promise<T> {
  await kernelSettled();
  if (cancel?.aborted) throw new Stopped('Stopped');
  const own = new AbortController();
  const { signal } = own;
  const stopping = new Promise<never>((_, reject) =>
    signal.addEventListener('abort', () => reject(signal.reason)),
  );
  const giveUp = () => own.abort(new Stopped('Stopped'));
  cancel?.addEventListener('abort', giveUp);
  atWork.add(own);
  try {
    // Begun a moment later: a function that is broken off never goes on, and this one has to.
    return await Promise.race([stopping, Promise.resolve(signal).then(work)]);
  } finally {
    cancel?.removeEventListener('abort', giveUp);
    atWork.delete(own);
    await kernelSettled();
  }
}

/** Work whose turn comes after `until` is not begun: its caller has given up. */
export function takeTurn<T>(work: Work<T>, until = Infinity, cancel?: AbortSignal): Promise<T> {
  return turns.add(() =>
    Date.now() > until ? Promise.reject(new Stopped('Timed out')) : stoppable(work, cancel),
  );
}

whenStopped.push(why => {
  for (const work of atWork) work.abort(new Stopped(why));
});
