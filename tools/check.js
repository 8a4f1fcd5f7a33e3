// npm run check: formatting and lint, types. Names given as arguments limit the first to those paths.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { getPackages, root } from './ready.js';

getPackages();
/** @param {string} program @param {string[]} args */
export const run = (program, ...args) =>
  spawnSync(process.execPath, [join(root, 'node_modules', program), ...args], { cwd: root, stdio: 'inherit' })
    .status === 0;

const paths = process.argv.slice(2);
const tidy = run('@biomejs/biome/bin/biome', 'check', '--diagnostic-level=error', ...paths);
const typed = run('typescript/bin/tsc', '--noEmit');
process.exitCode = tidy && typed ? 0 : 1;
