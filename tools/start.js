// npm start: fetches what is missing, builds what changed, opens the window.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { getChromium, getPackages, root } from './ready.js';

getPackages();
if (!getChromium()) process.exit(1);
const { buildIfStale } = await import('./build.js');
buildIfStale();

const program = spawn(process.execPath, [join(root, 'dist/main.js'), ...process.argv.slice(2)], {
  stdio: 'inherit',
});
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM']))
  process.on(signal, () => program.kill(signal));
program.on('exit', code => process.exit(code ?? 1));
