// One design through every workspace: saved, opened in a new start, saved again, and damaged.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { docJSON, loadDoc } from '../src/app/document/file';
import { notes } from '../src/ui/messages';
import '../src/workspaces';
import { type Program, startProgram } from './program';
import { DOCUMENTS, enter, makeWholeDesign } from './whole-design';

/**
 * Builds one design for the workspaces, exports it, and keeps the parsed export in `first` as the
 * measure for what follows. The program is then started anew on that file, and the browser tests
 * share its window and run in order. The check with nonsense needs no window: it loads and writes
 * documents in the test's own process. The last group spoils one document of `first` at a time and
 * opens it in the page.
 */
let program: Program;
let first: Record<string, any>;

/** Without what differs from save to save, and without the mark of toolpaths that are to be worked out. */
async function saved(name: string) {
  const path = join(program.home, name);
  expect((await program.api('/export', { format: 'kelderon', path })).error).toBeUndefined();
  // A reviver that returns undefined drops the key, so `dirty` goes at every depth, while `rev`,
  // `thumb` and `name` go from the top level alone.
  const {
    rev: _rev,
    thumb: _thumb,
    name: _name,
    ...documents
  } = JSON.parse(readFileSync(path, 'utf8'), (key, value) => (key === 'dirty' ? undefined : value));
  return documents;
}

beforeAll(async () => {
  program = await startProgram();
  await makeWholeDesign(program);
  first = await saved('whole.kelderon');
  // `stop(true)` is awaited while the argument is built, so the first program has ended before the
  // second starts in the folder it gives back.
  program = await startProgram({ folder: await program.stop(true), args: ['{home}/whole.kelderon'] });
  await program.page.setViewport({ width: 900, height: 600 });
  await program.page.evaluate('__V.animDur = 0; __V.sharpness = 0.25');
});
afterAll(() => program?.stop());

test('a workspace that was never entered loses nothing', async () => {
  // A list has to match in length but `{}` is met by any object: two rows, two views and two
  // operations are asked for, whatever they hold.
  expect(first).toMatchObject({
    config: { rows: [{}, {}] },
    drawings: [{ views: [{}, {}] }],
    cam: { setups: [{ ops: [{}, {}] }] },
    sim: { studies: [{ loads: [{}] }] },
    panels: [{ circuits: { 1: {}, 2: {} } }],
  });
  for (const list of [first.draft.ents, first.elec.brd.traces, first.controls.sheets, first.anim.storyboards])
    expect(list).not.toEqual([]);
  expect(await saved('again.kelderon')).toEqual(first);
});

test('looking at every workspace changes nothing', async () => {
  for (const workspace of [...Object.keys(DOCUMENTS), 'design']) await enter(program, workspace);
  expect(await saved('seen.kelderon')).toEqual(first);
  expect([await program.page.evaluate('__A.dirty'), await program.faults()]).toEqual([false, []]);
});

test('a script that starts another design takes nothing of this one: one undo brings it back', async () => {
  await program.api('/run', {
    lang: 'js',
    code: 'kn.newDocument(); kn.box(5, 5, 5); kn.elecPart("R", 0, 0)',
  });
  for (const workspace of [...Object.keys(DOCUMENTS), 'design']) await enter(program, workspace);
  const other = await saved('other.kelderon');
  expect(other.features).toHaveLength(1);
  await program.page.click('#undo');
  expect(await saved('back.kelderon')).toEqual(first);
  await program.page.click('#redo');
  expect(await saved('forth.kelderon')).toEqual(other);
  // A damaged document that is refused later leaves the open design in place, so this has to be
  // the first one again.
  await program.page.click('#undo');
  expect([await saved('back.kelderon'), await program.faults()]).toEqual([first, []]);
});

type Path = (string | number)[];
const at = (doc: any, path: Path) => path.reduce((value, key) => value?.[key], doc);
const kindOf = (value: unknown) => (Array.isArray(value) ? 'list' : typeof value);
const isEmpty = (value: unknown) =>
  value == null || (typeof value === 'object' && !Object.keys(value).length);

/** Each part of a design, and what lies in it three levels deep. */
function* places(value: any, path: Path = []): Generator<Path> {
  if (path.length) yield path;
  if (typeof value !== 'object' || path.length > 3) return;
  // Of a list only the first entry is followed: `{ a: [{ b: 1 }, { b: 2 }] }` gives `a`, `a.0` and
  // `a.0.b`. A path of four keys is still given, but not entered.
  const keys = Array.isArray(value) ? [0] : Object.keys(value);
  for (const key of keys) if (!isEmpty(value[key])) yield* places(value[key], [...path, key]);
}

test('whatever holds nonsense is named when the design is opened', () => {
  // The program writes the first few anew, and the last ones only say what was on show.
  const { app, reading, author, version, panelCur, ctSheet, draftName, ...parts } = first;
  const features = first.features.map((f: object) => ({ ...f, suppressed: true }));
  const open = (doc: object) => {
    notes.length = 0;
    loadDoc(JSON.stringify(doc));
    return notes.filter(note => note.startsWith('The file is damaged')).length;
  };
  expect(open({ ...first, features })).toBe(0);
  const silent: string[] = [];
  for (const path of places({ ...parts, features: null }))
    for (const nonsense of ['nonsense', { x: 5 }, [5]]) {
      // A text for a text, or an object for an object, need not be nonsense, so it is passed over.
      // A number gets all three.
      if (kindOf(nonsense) === kindOf(at(parts, path))) continue;
      const doc = structuredClone({ ...first, features });
      at(doc, path.slice(0, -1))[path.at(-1)!] = nonsense;
      const kept = () => isDeepStrictEqual(at(JSON.parse(docJSON()), path), nonsense);
      // `open` has to run first, since `kept` reads back what it loaded. A place is silent when no
      // note came and the nonsense has not survived either.
      if (!open(doc) && !kept()) silent.push(`${path.join('.')}: ${JSON.stringify(nonsense)}`);
    }
  expect(silent).toEqual([]);
}, 120_000);

/**
 * Closes a quoted attribute, a text and a drawing, then adds an image whose failing source sets
 * `owned`. An element with that id is a global by itself too, so markup that merely lands in the
 * page is noticed.
 */
const MARKUP = `"'></text></svg><img id="owned" src="x" onerror="owned=1">`;
/**
 * A reviver sees inner values before the list around them: with holes, `[1, [2]]` becomes `[null,
 * 1, [null, 2]]`, and the added nulls are not visited again.
 */
const changed = (value: unknown, change: (key: string, leaf: unknown) => unknown) =>
  JSON.parse(JSON.stringify(value), change);
const DAMAGE: Record<string, (value: unknown) => unknown> = {
  'another kind of thing': value => (Array.isArray(value) ? [null, 7, {}] : [value]),
  'holes in every list': value => changed(value, (_, leaf) => (Array.isArray(leaf) ? [null, ...leaf] : leaf)),
  'markup for every number': value => changed(value, (_, leaf) => (typeof leaf === 'number' ? MARKUP : leaf)),
  'markup in every name': value =>
    changed(value, (key, leaf) =>
      typeof leaf === 'string' && /^(name|title|text|label|desc|tag|value|ref|net|letter)$/.test(key)
        ? leaf + MARKUP
        : leaf,
    ),
};

test.each(Object.entries(DOCUMENTS))(
  'a damaged document of %s runs no code and blocks no save',
  async (workspace, key) => {
    for (const [how, damage] of Object.entries(DAMAGE)) {
      const text = JSON.stringify({ ...first, [key]: damage(first[key]) });
      // It may be refused as a whole; then the design that was open stays.
      await program.page.evaluate(`try { __T.loadDoc(${JSON.stringify(text)}) } catch {}`);
      await program.page.evaluate(`document.querySelector('#modal .primary')?.click()`); // what was lost
      await enter(program, workspace);
      const { features } = await saved('damaged.kelderon');
      // Holds for both outcomes: a document that opens brings the features of `first`, and one
      // that is refused leaves a design that has them.
      expect(features, how).toEqual(first.features);
      expect(await program.page.evaluate(`'owned' in globalThis`), how).toBe(false);
      expect(await program.faults(), how).toEqual([]);
    }
  },
  120_000,
);
