/*
 * Runs the real `Updater` against a local site and real folders, from the signed list to the
 * unpacked program. One site and one temporary folder serve the whole file, so `beforeEach` clears
 * the downloads, the installed update and the list of requests, and `updaterFor` swaps in the
 * files to be served. Each test makes its own `Updater`, since a waiting release and the time of
 * the last check live in the instance. The cases first cover releases that must be refused, then a
 * good one, the pause between checks, and zips that fail only when they are installed.
 */
import { appendFileSync, existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { writeOut } from '../fileout';
import { version } from '../place';
import { fetchBuf } from './download';
import { type Files, KEY, openSite, release, signed, zipOf } from './release.test-kit';
import { Updater, type UpdaterSettings } from './updater';

// Vitest lifts these mocks above the imports, so the modules under test already load with them.
// Pauses awaited through this module end at once.
vi.mock('node:timers/promises', () => ({ setTimeout: async () => undefined }));
vi.mock('../log');

const folder = mkdtempSync(join(tmpdir(), 'kelderon-'));
const [root, downloads, update] = ['program', 'updates', 'app-update'].map(name => join(folder, name));
const site = await openSite();
afterAll(() => {
  site.close();
  rmSync(folder, { recursive: true });
});
beforeEach(() => {
  for (const name of [downloads, update]) rmSync(name, { recursive: true, force: true });
  // The running version is read from this file, so it decides which releases count as newer.
  writeOut(join(root, 'version.json'), '{"version":"0.23.9","notes":["Old."]}');
  site.asked = [];
});

/**
 * As text, 0.23.10 sorts before 0.23.9, so these tests pass only when versions are compared number
 * by number.
 */
const NEXT = '0.23.10';
const PROGRAM = { 'version.json': `{"version":"${NEXT}"}`, 'main.js': '', 'index.html': '', 'page/a.js': '' };
const good = release(NEXT, PROGRAM);

function updaterFor(files: Files, more: Partial<UpdaterSettings> = {}) {
  site.files = files;
  const target = { folder: update, installed: true };
  // Eight Base64 characters hold at most six bytes, so the first key fails the 32-byte test in
  // `signatureOk` and the search must go on to KEY. `more` comes last and can replace any setting.
  return new Updater({ sources: [site.base], keys: ['c2hvcnQ=', KEY], root, downloads, target, ...more });
}
const unverified = (why: string) => `The update could not be verified, so it was not installed (${why}).`;
const UNSIGNED = unverified('the update is not signed by a trusted key');
const FOREIGN = unverified('the signed update list is not for this app');

// Each row gives the flaw, the served files, the message and, if needed, other settings. Rows that
// spread `good` change a file behind the signature's back; rows that call `release` with odd
// contents are validly signed and so reach the later checks.
test.each<[string, Files, string, Partial<UpdaterSettings>?]>([
  [
    'one byte of the list changed',
    { ...good, 'manifest.json': String(good['manifest.json']).replace('.10', '.11') },
    UNSIGNED,
  ],
  ['a key that is not trusted', good, UNSIGNED, { keys: [Buffer.alloc(32, 7).toString('base64')] }],
  ['a signature that is no record', { ...good, 'manifest.sig': 'yes' }, UNSIGNED],
  ['a list that is no JSON', { ...good, ...signed('{') }, unverified('the signed update list is damaged')],
  ['another application', release(NEXT, PROGRAM, {}, { app: 'other' }), FOREIGN],
  ['a version with letters', release('1.0.0b', PROGRAM), FOREIGN],
  [
    'no listed description',
    release(NEXT, PROGRAM, {}, { files: [] }),
    unverified('update.json is not in the signed update list'),
  ],
  [
    'a swapped zip',
    { ...good, 'app.zip': zipOf({ ...PROGRAM, 'version.json': '{"version":"6.66.66"}' }) },
    unverified('app.zip does not match the signed update list'),
  ],
  [
    'the description of another version',
    release(NEXT, PROGRAM, { version: '0.24.0' }),
    'update.json is for a different version than the signed list',
  ],
  ['no zip', release(NEXT, PROGRAM, { appZip: '' }), 'This release has no program-files zip'],
  ['no installer', release(NEXT, PROGRAM, { needsFullInstall: true }), 'This release has no installer'],
  [
    'a new runtime',
    release(NEXT, PROGRAM, { needsFullInstall: true, setup: 'a.exe' }),
    'This update needs the full installer',
  ],
  ['an empty site', {}, `HTTP 404 for ${site.base}manifest.json`],
  ['no key', good, 'Updates are not set up for this copy of Kelderon', { keys: [] }],
])('with %s it says why and keeps nothing', async (_, files, error, more) => {
  const updater = updaterFor(files, more);
  expect(await updater.checkUpdate(true)).toEqual({ version: '0.23.9', notes: ['Old.'], error });
  // This check falls within ten minutes of the last one, so it asks nothing, and an answer to an
  // unasked check carries no error.
  expect((await updater.checkUpdate(false))?.error).toBe('');
  expect(updater.applyUpdate()).toBeNull();
  // `beforeEach` removed both folders, so either one existing would mean that something of the
  // refused release was written.
  expect([downloads, update].filter(existsSync)).toEqual([]);
});

test('takes a release from the first source that answers, once, and installs it only when asked', async () => {
  const files = release(NEXT, PROGRAM, { appZip: 'new/app:1.zip' });
  // The first source answers 404 and the second succeeds, so the third must not be asked at all.
  const updater = updaterFor(files, { sources: [`${site.base}gone/`, site.base, `${site.base}never/`] });
  const ready = { version: NEXT, notes: ['Faster fillets.'], downloaded: true };
  // The second call finds the first still busy and waits for the same promise, which is why a
  // single zip request is expected below.
  expect(await Promise.all([updater.checkUpdate(true), updater.checkUpdate(true)])).toEqual([ready, ready]);
  expect(await updater.checkUpdate(true)).toEqual(ready);
  expect(site.asked.filter(name => /zip|never/.test(name))).toEqual(['new/app:1.zip']);
  // The slash and the colon of `new/app:1.zip` become underscores on disk, while the request above
  // kept the true name.
  expect(readdirSync(downloads)).toEqual(['new_app_1.zip']);
  // With nothing served, the next check fails, yet the release that already waits is still
  // offered.
  site.files = {};
  expect(await updater.checkUpdate(true)).toEqual(ready);
  // Checking alone must not touch the target folder; only `applyUpdate` fills it.
  expect(existsSync(update)).toBe(false);
  expect(updater.applyUpdate()).toBeNull();
  expect(version(update)).toBe(NEXT);
});

test('looks by itself at most every ten minutes, and fetches no release that is not newer', async () => {
  const updater = updaterFor(release('0.23.9', PROGRAM));
  expect((await updater.checkUpdate(true))?.error).toBe('');
  const fetches = vi.spyOn(globalThis, 'fetch');
  await updater.checkUpdate(false);
  expect(fetches).not.toHaveBeenCalled();
  // The quiet time is over once exactly 600,000 ms have passed, because the comparison in
  // `checkRemote` is a strict less-than.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 600_000);
  await updater.checkUpdate(false);
  // A background check is not waited for, so only its first request, for the manifest, has gone
  // out by now.
  expect(fetches).toHaveBeenCalledOnce();
  await updater.checkUpdate(true); // joins that check
  clock.mockRestore();
  // Two rounds of list and signature, and no `update.json`: 0.23.9 is not newer than what runs.
  expect(site.asked).toEqual(['manifest.json', 'manifest.sig', 'manifest.json', 'manifest.sig']);
});

// These releases are signed and listed correctly, so the check accepts them and the fault shows
// only in `applyUpdate`. The last column asks for the waiting file to be altered first.
test.each<[string, Files, RegExp, boolean?]>([
  ['was changed while it waited', PROGRAM, /^app.zip does not match/, true],
  [
    'lacks the page',
    { 'version.json': PROGRAM['version.json'], 'main.js': '' },
    /^could not unpack the update: program files/,
  ],
  ['holds another version', { ...PROGRAM, 'version.json': '{"version":"9.0.0"}' }, /holds version 9.0.0/],
  ['reaches out of its folder', { ...PROGRAM, '../../outside': '' }, /outside the program's folder/],
])('does not install a zip that %s', async (_, program, reason, changed) => {
  const updater = updaterFor(release(NEXT, program));
  await updater.checkUpdate(true);
  // One added byte changes the size, which is enough for the second `checkFile` to refuse the zip.
  if (changed) appendFileSync(join(downloads, 'app.zip'), ' ');
  expect(updater.applyUpdate()).toMatch(reason);
  // Neither a half-unpacked `app-update` nor the stray `outside` file may be left behind.
  expect(readdirSync(folder).sort()).toEqual(['program', 'updates']);
  // A failed install gives up the waiting release, so the running version is answered again.
  expect((await updater.checkUpdate(false))?.version).toBe('0.23.9');
});

// Opening a site and closing it yields an address whose port was just free, so nothing should be
// listening there.
test('names the address that does not answer', async () => {
  const closed = await openSite();
  closed.close();
  await expect(fetchBuf(closed.base)).rejects.toThrow(`no answer from ${closed.base}`);
});
