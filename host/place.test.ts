/*
 * Builds small program folders in one temporary folder and checks which of them programRoot runs
 * and which home pickHome settles on. Every path goes through at(), so the single removal at the
 * end clears whatever the tests made.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { pickHome, projectDir } from './place';
import { programRoot } from './root';

const folder = mkdtempSync(join(tmpdir(), 'kelderon-'));
const at = (name: string) => join(folder, name);
afterAll(() => rmSync(folder, { recursive: true }));

/** A folder of program files. */
function copy(name: string, version: string, ...files: string[]) {
  mkdirSync(at(name), { recursive: true });
  writeFileSync(join(at(name), 'version.json'), version && JSON.stringify({ version }));
  for (const file of files) writeFileSync(join(at(name), file), '');
  return at(name);
}

test('runs the update only when it is whole, newer and made for an installed copy', () => {
  const installed = copy('installed', '0.23.9', '.packaged');
  const newer = copy('newer', '0.24.0', 'main.js', 'index.html', 'page');
  expect(programRoot(installed, newer)).toBe(newer);
  // Calling copy twice with one name gives the same path. Without the .packaged mark, programRoot
  // returns before it looks at the update.
  expect(programRoot(copy('source', '0.1.0'), newer)).toBe(copy('source', '0.1.0'));
  // The mark is here, so only projectDir keeps the update out. It compares folder names in lower
  // case, hence APP and Resources.
  const portable = copy('Stick/APP/Resources/program', '0.1.0', '.packaged');
  expect(programRoot(portable, newer)).toBe(portable);
  expect(projectDir(portable)).toBe(at('Stick'));
  for (const update of [
    copy('part', '0.24.0', 'main.js'),
    copy('same', '0.23.9', 'main.js', 'index.html', 'page'),
    copy('damaged', '', 'main.js', 'index.html', 'page'),
  ])
    expect(programRoot(installed, update)).toBe(installed);
});

test('lives in the first folder that can be written to, or where it is told to', () => {
  // No folder can be made beneath a plain file, so canWrite fails for both paths that start here.
  writeFileSync(at('file'), '');
  const [blocked, free] = [at('file/Kelderon'), at('free/Kelderon')];
  vi.stubEnv('KELDERON_HOME', '');
  expect(pickHome(null, [at('file'), blocked, free])).toBe(free);
  // With nothing writable, the first candidate is still the answer.
  expect(pickHome(null, [blocked])).toBe(blocked);
  expect(pickHome('/project', [free])).toBe('/project');
  vi.stubEnv('KELDERON_HOME', at('mine'));
  expect(pickHome('/project', [free])).toBe(at('mine'));
});
