// npm run guide [chapter]: does the job of each chapter of the user guide in the running program, which
// takes its pictures anew, and prints the guide.
import { spawnSync } from 'node:child_process';
import { printGuide } from './guide/print.js';
import { getChromium, getPackages, root } from './ready.js';

getPackages();
if (!getChromium()) process.exit(1);
const { status } = spawnSync(
  process.execPath,
  [
    'node_modules/vitest/vitest.mjs',
    'run',
    '--config',
    'tools/guide/vitest.config.ts',
    ...process.argv.slice(2),
  ],
  { cwd: root, stdio: 'inherit' },
);
if (status === 0) console.log(`Printed ${await printGuide()}`);
process.exitCode = status ?? 1;
