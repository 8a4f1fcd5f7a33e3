// npm test: fetches what is missing, then checks and runs every test. Arguments go to the test
// runner (`npm test -- src/engine/arrange`); with any, the checks are left out.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { myTurn } from './one-at-a-time.js';
import { getChromium, getPackages, root } from './ready.js';

getPackages();
if (!getChromium()) process.exit(1);
const args = process.argv.slice(2);
/** @param {string} script @param {string[]} rest */
const passes = (script, ...rest) =>
  spawnSync(process.execPath, [join(root, script), ...rest], { cwd: root, stdio: 'inherit' }).status === 0;

if (!args.length) await myTurn();
const checked = args.length > 0 || passes('tools/check.js');
const tested = passes('node_modules/vitest/vitest.mjs', 'run', ...args);
process.exitCode = checked && tested ? 0 : 1;
