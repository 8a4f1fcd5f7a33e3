/*
 * Tests the writing of user files on a real temporary folder, and the words in which a refusal is
 * explained. Most cases go through writeOut, which makes the folder, writes beside the old file,
 * renames, and rewords what fails. Cases that one system cannot produce are handed to `explain` as
 * made-up errors. The tests share one folder and run in order: the first expects nothing but its
 * own file there, so no test that leaves files may come before it.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { readTextIn } from './filein';
import { explain, makeDir, writeOut } from './fileout';

const folder = mkdtempSync(join(tmpdir(), 'kelderon-'));
const at = (name: string) => join(folder, name);
afterAll(() => rmSync(folder, { recursive: true }));

test('a write that fails leaves the old file, and nothing beside it', () => {
  writeFileSync(at('lid'), 'old');
  // A Symbol is refused only when the data is written, after the temporary file has been opened.
  // That is the moment when a half-made file could stay behind.
  expect(() => writeOut(at('lid'), Symbol('no data') as any)).toThrow();
  expect([readFileSync(at('lid'), 'utf8'), readdirSync(folder)]).toEqual(['old', ['lid']]);
});

test.skipIf(process.platform === 'win32')('keeps who may write to a file', () => {
  writeFileSync(at('shared'), '');
  // Set separately, because the rights given at creation are cut by the process's umask. The new
  // file must get the same 0o666 in spite of it.
  chmodSync(at('shared'), 0o666);
  writeOut(at('shared'), 'new');
  expect(statSync(at('shared')).mode & 0o777).toBe(0o666);
});

test('a name that is too long is called that, for a file and for a folder', () => {
  // Common file systems allow 255 for one name, so 300 is refused by the system itself.
  const name = 'x'.repeat(300);
  expect(() => writeOut(at(name), 'x')).toThrow('The name is too long');
  expect(() => makeDir(at(name))).toThrow('The name is too long');
});

test('answers where the file lies', () => {
  expect(writeOut(relative('.', at('part')), 'x')).toBe(at('part'));
});

test('makes no folder that is called "~"', () => {
  // Refused before any folder is made, since only a shell replaces the `~`.
  expect(() => writeOut('~/lid.stl', 'x')).toThrow('Write the full path in place of the ~ in ~/lid.stl.');
});

test('a file in the way of a folder is named', () => {
  writeFileSync(at('a.txt'), '');
  // An Error as the expected value compares the whole message, where a string would only have to
  // occur in it. So this also shows that no explanation was added.
  expect(() => writeOut(at('a.txt/b/c'), 'x')).toThrow(new Error(`${at('a.txt')} is a file, not a folder`));
});

test.runIf(process.platform === 'linux')('says why the system refuses', () => {
  // Nobody can make a folder in /proc; /dev/full is always full.
  expect(() => writeOut('/proc/none/lid', 'x', '/home/me')).toThrow(
    /^The folder \/proc\/none could not be reached.* such as \/home\/me\. \(The system said: ENOENT\)$/,
  );
  // A device is written to directly, without a temporary file and a rename, so the system's ENOSPC
  // comes from the write itself.
  expect(() => writeOut('/dev/full', 'x')).toThrow(
    'The drive is full, so /dev/full could not be written. (The system said: ENOSPC)',
  );
  expect(() => writeOut(folder, 'x')).toThrow(
    `${folder} is a folder, not a file name. (The system said: EISDIR)`,
  );
  // Nothing called `new` exists. The slash at the end is enough for `explain` to speak of a
  // folder.
  expect(() => writeOut(at('new/'), 'x')).toThrow(`${at('new/')} is a folder, not a file name.`);
});

test.runIf(process.platform === 'linux')('refuses what would never answer', () => {
  // Opening a pipe that has no partner would block the test run, so both the writer and the reader
  // must refuse by its kind, before opening it.
  execFileSync('mkfifo', [at('pipe')]);
  expect(() => writeOut(at('pipe'), 'x')).toThrow(`${at('pipe')} is a pipe, not a file`);
  for (const path of [at('pipe'), '/dev/zero'])
    expect(() => readTextIn(path)).toThrow(`Could not open ${path}: it is a pipe or a device, not a file`);
  rmSync(at('pipe'));
});

test('a guarded folder is told from one that is gone; other errors pass unchanged', () => {
  const error = (code: string) => Object.assign(new Error('as the system says'), { code });
  // The last argument picks the wording for Windows or for other systems, so both are tested on
  // either one.
  expect(explain(error('EACCES'), at('lid'), '/safe', false).message).toMatch(
    /^Kelderon may not write to .* such as \/safe\. \(The system said: EACCES\)$/,
  );
  expect(explain(error('EPERM'), at('lid'), '/safe', true).message).toMatch(
    /^Windows blocked .*Ransomware protection.* such as \/safe\. \(Windows said: EPERM\)$/,
  );
  // The folder `gone` does not exist, so the same EPERM now speaks of the path. Without a safe
  // folder the tip is missing, and the text ends at "there."
  expect(explain(error('EPERM'), at('gone/lid'), undefined, true).message).toMatch(
    /^The folder .*there\. \(Windows said: EPERM\)$/,
  );
  // A code that `explain` has no words for comes back as the very error it was given.
  expect(explain(error('EMFILE'), at('lid')).message).toBe('as the system says');
});

test('a save removes what a killed one left, but not what another machine is writing', () => {
  // A name without a machine counts as this one's, and no process is expected to have so high a
  // number. The other names a different machine and is younger than a minute, so it may still be
  // in use.
  const [killed, busy] = ['.kelderon-99999999.tmp', '.kelderon-elsewhere-7.tmp'];
  // Each writeOut tidies its folder first, so `killed` already goes when `busy` is written.
  for (const name of [killed, busy]) writeOut(at(`left/${name}`), 'half');
  writeOut(at('left/lid'), 'whole');
  expect(readdirSync(at('left')).sort()).toEqual([busy, 'lid']);
});
