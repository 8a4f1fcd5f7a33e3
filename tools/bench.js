// npm run bench [name]: runs the files of `bench/`, one after another, and prints what they measure.
import { spawnSync } from 'node:child_process';
import { getChromium, getPackages, root } from './ready.js';

getPackages();
getChromium();
const { status } = spawnSync(
  process.execPath,
  ['node_modules/vitest/vitest.mjs', 'run', '--config', 'bench/vitest.config.ts', ...process.argv.slice(2)],
  { cwd: root, stdio: 'inherit' },
);
process.exitCode = status ?? 1;
