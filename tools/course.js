// npm run course [number]: films the tutorial videos, or the one with this number, and puts them into the
// program. With REHEARSE=1 it only tells whether the lessons work, and how long they are.
import { spawnSync } from 'node:child_process';
import { copyFileSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { getChromium, getFilmTools, getPackages, root } from './ready.js';

const films = join(root, 'film');
const tutorials = join(root, 'tutorials');

/** The index is made from all videos, so those that were not filmed now are laid beside the others. */
function layOut() {
  const filmed = lessons.filter(name => !wanted.length || wanted.some(start => name.startsWith(start)));
  for (const entry of JSON.parse(readFileSync(join(tutorials, 'index.json'), 'utf8'))) {
    if (filmed.includes(`${entry.id}.ts`)) continue;
    for (const file of [entry.video, entry.thumb]) copyFileSync(join(tutorials, file), join(films, file));
    writeFileSync(join(films, `${entry.id}.json`), JSON.stringify(entry));
  }
}

/** @param {string[]} args */
const run = (...args) => spawnSync(process.execPath, args, { cwd: root, stdio: 'inherit' }).status ?? 1;

getPackages();
if (!getChromium() || !getFilmTools()) process.exit(1);
const lessons = readdirSync(join(root, 'tools/course/lessons'));
const wanted = process.argv.slice(2).map(number => `b${number.padStart(2, '0')}-`);
const unknown = wanted.find(start => !lessons.some(name => name.startsWith(start)));
if (unknown) {
  console.error(`No lesson begins with ${unknown}`);
  process.exit(1);
}
process.exitCode = run(
  'node_modules/vitest/vitest.mjs',
  'run',
  '--config',
  'tools/course/vitest.config.ts',
  ...wanted,
);
if (!process.exitCode && !process.env.REHEARSE) {
  layOut();
  process.exitCode = run('tools/make_tutorial_index.js', films);
}
