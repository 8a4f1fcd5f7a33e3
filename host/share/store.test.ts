// The store in a real folder.
import { EventEmitter } from 'node:events';
import {
  existsSync,
  fsyncSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { releaseAll } from '../ending';
import { joinInside } from '../files';
import { lockFile } from './folder';
import { readVersion, versions } from './history';
import { acquire, beat, locksIn, release } from './locks';
import { share } from './requests';
import { revOf } from './revision';
import { save } from './save';

vi.mock('node:fs', async original => {
  const real = await original<typeof import('node:fs')>();
  return { ...real, fsyncSync: vi.fn(real.fsyncSync) };
});

const ann = { name: 'Ann Lee', email: 'ann@example.com' };
const bob = { name: 'Bob', email: '' };
const design = (id: string, more = '') =>
  JSON.stringify({ app: 'Kelderon', rev: { id, by: 'Bob' }, more }, null, 1);
let dir: string;
let file: string;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 2, 3, 4, 5, 6) });
  dir = mkdtempSync(join(tmpdir(), 'kelderon-share-'));
  file = join(dir, 'Bracket.kelderon');
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(dir, { recursive: true });
});

test('a save from an old revision goes beside the design, which stays as it is', () => {
  save(file, design('new'), bob, null);
  const answers = [1, 2].map(n => save(file, design(`ann${n}`), ann, 'old'));
  expect(answers[0]).toMatchObject({ conflict: true, theirs: { id: 'new', by: 'Bob' } });
  expect(answers.map(({ path }) => basename(path))).toEqual([
    "Bracket (Ann's copy).kelderon",
    "Bracket (Ann's copy 2).kelderon",
  ]);
  expect([file, answers[0].path].map(path => readFileSync(path, 'utf8'))).toEqual([
    design('new'),
    design('ann1'),
  ]);
  expect([versions(file).length, versions(answers[0].path).length]).toEqual([1, 1]);
});

test.each<[string, string | null, string | null | undefined, boolean]>([
  ['the revision it began with', design('a'), 'a', false],
  ['no file', null, 'a', false],
  ['a file, without a base', design('a'), undefined, false],
  ['a stamped file, from a new design', design('a'), null, true],
  ['a file without a stamp, from one without', '{}', null, false],
  ['a file without a stamp, from a stamped one', '{}', 'a', true],
  ['a file that calls itself missing', '{"rev":{"id":"b","missing":true}}', 'a', true],
])('a save that meets %s', (_, there, base, conflict) => {
  if (there) writeFileSync(file, there);
  expect(!!save(file, design('mine'), ann, base).conflict).toBe(conflict);
  expect(readFileSync(file, 'utf8')).toBe(conflict ? there : design('mine'));
});

test('a save of another computer that arrives while this one is being written stays', () => {
  writeFileSync(file, design('a'));
  vi.mocked(fsyncSync).mockImplementationOnce(() => writeFileSync(file, design('b')));
  expect(save(file, design('mine'), ann, 'a').conflict).toBe(true);
  expect(readFileSync(file, 'utf8')).toBe(design('b'));
});

test('a file that is there but cannot be read is not saved over', () => {
  symlinkSync(file, file);
  expect(save(file, design('mine'), {}, 'a')).toMatchObject({
    conflict: true,
    path: join(dir, "Bracket (my's copy).kelderon"),
  });
});

test.each([
  ['near the end', { more: 'ä'.repeat(9000), rev: { id: 'x' } }],
  ['in the middle', { a: 'a'.repeat(9000), rev: { id: 'x' }, b: 'b'.repeat(9000) }],
  ['with a brace in a name', { rev: { id: 'x', by: 'a}b' } }],
])('a stamp %s is found', (_, content) => {
  writeFileSync(file, JSON.stringify(content));
  expect(revOf(file)?.id).toBe('x');
});

test('of 35 saves in one instant the newest 30 are kept, in order, and the same bytes only once', () => {
  for (let i = 1; i <= 35; i++) save(file, design(`r${i}`), { name: 'A/B' }, undefined);
  const list = versions(file);
  expect(list.map(({ id }) => JSON.parse(readVersion(file, id)).rev.id)).toEqual(
    Array.from({ length: 30 }, (_, i) => `r${35 - i}`),
  );
  expect(list[0].path).toBe(
    join(dir, '.kelderon-share/history/Bracket.kelderon/2026-01-02T03-04-05-040Z__A_B.kelderon'),
  );
  expect(save(file, design('r35'), ann, 'r35').version).toBe(list[0].id);
  expect(() => readVersion(file, '../../../Bracket')).toThrow('That version is no longer in the history');
});

test('of very large saves three are kept', () => {
  for (let i = 0; i < 5; i++) {
    save(file, design(`r${i}`), ann, undefined);
    truncateSync(versions(file)[0].path, 200e6);
  }
  expect(versions(file)).toHaveLength(3);
});

test('a folder that takes neither lock nor history still takes the design', () => {
  writeFileSync(join(dir, '.kelderon-share'), '');
  expect(acquire(file, ann, 'a')).toMatchObject({ ok: true, unwritable: true });
  expect(save(file, design('a'), ann, null)).toEqual({ ok: true, path: file, version: null });
});

test('a lock holds while its heart beats, and goes to the next one when it is stale or taken', () => {
  acquire(file, ann, 'a');
  vi.advanceTimersByTime(240_000);
  beat(file, 'a');
  vi.advanceTimersByTime(240_000);
  expect(acquire(file, bob, 'b')).toMatchObject({ ok: false, lock: { name: 'Ann Lee', stale: false } });
  expect(locksIn(dir, 'b')).toMatchObject({ 'Bracket.kelderon': { name: 'Ann Lee', mine: false } });
  vi.advanceTimersByTime(120_000);
  expect(locksIn(dir, 'b')).toEqual({});
  expect(acquire(file, bob, 'b').tookFrom).toEqual({ name: 'Ann Lee', stale: true });
  expect(acquire(file, ann, 'a', true).tookFrom).toEqual({ name: 'Bob', stale: false });
  expect([beat(file, 'b').lock?.session, release(file, 'b'), release(file, 'a')]).toEqual(['a', false, true]);
  expect([beat(file, 'a').gone, readdirSync(join(dir, '.kelderon-share/locks'))]).toEqual([true, []]);
});

test('the own lock that a crash has left is no obstacle; any other is', () => {
  // Higher than any process number.
  const [gone, runs] = ['99999999-1-x', `${process.pid}-1-x`];
  const taken = (session: string, holder: object, change = {}) => {
    acquire(file, holder, session, true);
    const lock = JSON.parse(readFileSync(lockFile(file), 'utf8'));
    writeFileSync(lockFile(file), JSON.stringify({ ...lock, ...change }));
    return acquire(file, ann, 'new').ok;
  };
  expect(taken(gone, ann)).toBe(true);
  expect([
    taken(runs, ann),
    taken(gone, bob),
    taken('a', ann),
    taken(gone, ann, { device: '' }),
    taken(gone, ann, { device: 'elsewhere' }),
  ]).toEqual([false, false, false, false, false]);
});

test('a window lets go of its lock when it opens another design, closes, or the program ends', async () => {
  const [one, two] = ['1', '2'].map(id => Object.assign(new EventEmitter(), { id }));
  const other = join(dir, 'Lid.kelderon');
  const held = () => [file, other].map(path => existsSync(lockFile(path)));
  share({ op: 'open', file, who: ann }, one);
  expect(share({ op: 'open', file, who: ann }, two).ok).toBe(false);
  share({ op: 'open', file: other, who: ann }, one);
  expect(held()).toEqual([false, true]);
  share({ op: 'open', file, who: ann }, two);
  one.emit('closed');
  expect(held()).toEqual([true, false]);
  await releaseAll();
  expect(held()).toEqual([false, false]);
});

test('failures are answers', () => {
  const window = Object.assign(new EventEmitter(), { id: '1' });
  mkdirSync(file);
  expect(share({ op: 'save', file, data: '', who: ann }, window)).toMatchObject({
    ok: false,
    error: expect.stringContaining('is a folder'),
  });
  expect(share({ op: 'toString' } as never, window)).toEqual({ ok: false, error: 'Unknown request' });
});

test('a name cannot lead out of its folder', () => {
  expect(joinInside([dir, '..a'])).toBe(join(dir, '..a'));
  for (const name of ['..', '../x', 'a/../../x'])
    expect(() => joinInside([dir, name])).toThrow('lies outside');
});
