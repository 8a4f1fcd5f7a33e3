// node tools/make_tutorial_index.js SOURCE [TUTORIALS]: copies the videos of a folder, each with its still,
// into the tutorials folder, and writes their index from the `.json` file beside each.
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { root } from './ready.js';

const GROUPS = new Map([
  ['basics', 'Beginner basics'],
  ['projects', '3D printing projects'],
  ['new', 'New tools'],
  ['assistant', 'Using the Assistant'],
]);
const KNOWN = [...GROUPS.values()];

/** @param {string} group */
const placeOf = group => (KNOWN.includes(group) ? KNOWN.indexOf(group) : KNOWN.length);

/** To the nearest whole number, a half to the even one. @param {number} value */
const roundHalfEven = value => (value % 1 === 0.5 ? 2 * Math.round(value / 2) : Math.round(value));

/** @param {string} source @param {string} base */
function entryOf(source, base) {
  const { id, group, order, title, desc, duration } = JSON.parse(
    readFileSync(join(source, `${base}.json`), 'utf8'),
  );
  if (!title) throw new Error(`${base}.json gives no title`);
  return {
    id: id ?? base,
    group: GROUPS.get(group) ?? group ?? 'More',
    order: order ?? 99,
    title,
    desc: desc ?? '',
    duration: roundHalfEven(Number(duration) || 0),
    video: `${base}.mp4`,
    thumb: `${base}.jpg`,
  };
}

const [source, target = join(root, 'tutorials')] = process.argv.slice(2);
try {
  if (!source) throw new Error('Name the folder that holds the videos and their .json files');
  const entries = readdirSync(source)
    .sort()
    .flatMap(name => /^(.*)\.json$/.exec(name)?.[1] ?? [])
    .filter(base => existsSync(join(source, `${base}.mp4`)))
    .map(base => entryOf(source, base))
    .sort((a, b) => placeOf(a.group) - placeOf(b.group) || a.order - b.order);
  mkdirSync(target, { recursive: true });
  for (const name of entries.flatMap(entry => [entry.video, entry.thumb]))
    copyFileSync(join(source, name), join(target, name));
  writeFileSync(join(target, 'index.json'), `${JSON.stringify(entries, null, 1)}\n`);
  console.log(`${entries.length} tutorials`);
} catch (error) {
  console.error(/** @type {Error} */ (error).message);
  process.exitCode = 1;
}
