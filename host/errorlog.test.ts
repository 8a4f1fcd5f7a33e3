/*
 * Runs the error log against real files in a temporary folder, from writing a report to reading it
 * back and clearing it. An environment variable leads the log there, and the shared `text` and
 * `json` paths name its two files. `Logs` is removed before each test, so every test starts
 * without a log and the first report has to make the folder. Only the program's own log and its
 * version are replaced.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { errorHandlers, readErrorEntries, writeError } from './errorlog';

// Only `log` is replaced. `moveAside` stays the real one, which the test of the sizes needs.
vi.mock('./log', async original => ({ ...(await original<object>()), log: vi.fn() }));
vi.mock('./place', () => ({ HOME_DIR: '', version: () => '1.2.3' }));

const folder = mkdtempSync(join(tmpdir(), 'kelderon-'));
const [text, json] = ['errors.log', 'errors.jsonl'].map(name => join(folder, 'Logs', name));
// Setting this after the import is early enough, because errFile reads the variable at each call.
vi.stubEnv('KELDERON_ERRORS', text);
beforeEach(() => rmSync(join(folder, 'Logs'), { recursive: true, force: true }));
afterAll(() => rmSync(folder, { recursive: true }));

const report = { time: '2026-01-02T03:04:05.678Z', kind: 'error', message: 'It broke' };

test('writes what a person can read', () => {
  writeError(report);
  // Null and empty fields must read like missing ones, so the same `bare` lines are expected
  // twice.
  writeError({ ...report, where: null, stack: '', steps: [], extra: null });
  writeError({
    ...report,
    where: { version: '2.0.0', workspace: 'design', mode: 'sketch', design: 'Lid', features: 0, bodies: 0 },
    extra: { at: 1 },
    stack: 'a\nb',
    steps: ['1  open'],
    repeatsBefore: 2,
  });
  const head = '==== 2026-01-02T03:04:05.678Z · Kelderon';
  const bare = [`${head} 1.2.3 · error`, 'What happened: It broke', 'Where: app', ''];
  expect(readFileSync(text, 'utf8').split('\n')).toEqual([
    ...bare,
    ...bare,
    `${head} 2.0.0 · error (also happened 2 more time(s) in the minute before)`,
    'What happened: It broke',
    'Where: workspace design · mode sketch · design "Lid" · 0 features · 0 bodies',
    'Extra: {"at":1}',
    ...['Details:', '  a', '  b', 'Steps before it:', '  1  open', '', ''],
  ]);
});

test('a log that has grown too large is moved aside, each at its own size', () => {
  writeError(report);
  writeFileSync(text, 'x'.repeat(1_000_001));
  // With its line break this is exactly 2,000,000 bytes, which is not yet too large; the readable
  // log is one byte over its limit of 1,000,000. So only that one moves.
  writeFileSync(json, `${'x'.repeat(1_999_999)}\n`);
  writeError(report);
  expect(statSync(`${text}.old`).size).toBe(1_000_001);
  expect(readFileSync(text, 'utf8')).toMatch(/^==== .*\n.*\n.*\n\n$/);
  // The size is checked before the report is added, so the file may end up above its limit.
  expect([statSync(json).size > 2_000_000, existsSync(`${json}.old`)]).toEqual([true, false]);
});

test('reads back the newest first, past a line that was cut short, until the log is cleared', () => {
  for (const message of ['one', 'two']) writeError({ ...report, message });
  // The broken line ends with a line break, so the next report starts on a line of its own and
  // stays readable.
  writeFileSync(json, '{"kind":"err\n', { flag: 'a' });
  writeError({ ...report, message: 'three' });
  errorHandlers.reportError('no report' as any);
  expect(readErrorEntries().map(entry => entry.message)).toEqual(['three', 'two', 'one']);
  errorHandlers.clearErrors();
  expect(errorHandlers.readErrors()).toEqual({ file: text, entries: [] });
});

test('never fails its callers', () => {
  // A file called `Logs` makes both making the folder and reading below it fail.
  writeFileSync(join(folder, 'Logs'), 'a file where the folder should be');
  expect(() => writeError(report)).not.toThrow();
  expect(readErrorEntries()).toEqual([]);
});
