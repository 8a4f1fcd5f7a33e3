// An update is broken off before each of its writes in turn; what starts then must be one version.
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { writeOut } from '../fileout';
import { programRoot } from '../root';
import { undoBrokenUpdate } from './folders';
import { installZip } from './install';
import { zipOf } from './release.test-kit';

const drive = vi.hoisted(() => ({ writesLeft: Infinity, comesBack: false }));
vi.mock('../log');
vi.mock('node:fs', async original => {
  const fs: any = await original();
  const failing = (name: string) => [
    name,
    (...args: unknown[]) => {
      const left = drive.writesLeft--;
      if (drive.comesBack ? left === 0 : left <= 0) throw new Error('broken off');
      return fs[name](...args);
    },
  ];
  const writes = ['renameSync', 'rmSync', 'mkdirSync', 'writeFileSync'].map(failing);
  return { ...fs, ...Object.fromEntries(writes), fsyncSync: () => undefined };
});

const folder = mkdtempSync(join(tmpdir(), 'kelderon-'));
afterAll(() => rmSync(folder, { recursive: true }));

const program = (version: string) => ({
  'version.json': JSON.stringify({ version }),
  'main.js': version,
  'index.html': version,
  [`page/${version}.js`]: version,
  'fonts/a.ttf': version,
});
function lay(at: string, version: string) {
  for (const [name, text] of Object.entries(program(version))) writeOut(join(at, name), text);
}

/** The version that a start would run, having made sure that all its files are of that version. */
function started(base: string, update: string): string {
  undoBrokenUpdate(base);
  const root = programRoot(base, update);
  const version = readFileSync(join(root, 'main.js'), 'utf8');
  for (const [name, text] of Object.entries(program(version)))
    expect(readFileSync(join(root, name), 'utf8')).toBe(text);
  return version;
}

test.each([
  ['an installed copy', 'a power cut'],
  ['an installed copy', 'one refused write'],
  ['a portable copy', 'a power cut'],
  ['a portable copy', 'one refused write'],
])('%s starts whole after %s, and takes the update the next time', (copy, trouble) => {
  const installed = copy === 'an installed copy';
  const zip = zipOf(program('3.0.0'));
  const outcomes: string[] = [];
  for (let writes = 0, broken = true; broken; writes++) {
    const place = mkdtempSync(join(folder, 'try'));
    const [base, update] = [
      join(place, installed ? 'program' : 'app/resources/program'),
      join(place, 'update'),
    ];
    const target = { folder: installed ? update : base, installed };
    lay(base, '1.0.0');
    writeOut(join(base, '.packaged'), '');
    lay(target.folder, '2.0.0');

    Object.assign(drive, { writesLeft: writes, comesBack: trouble !== 'a power cut' });
    let said = '3.0.0';
    try {
      installZip(zip, '3.0.0', target);
    } catch {
      said = '2.0.0';
    }
    broken = drive.writesLeft < 0;
    drive.writesLeft = Infinity;
    outcomes.push(said);
    expect(started(base, update)).toBe(said);

    installZip(zip, '3.0.0', target);
    expect(started(base, update)).toBe('3.0.0');
    if (installed) expect(existsSync(join(update, 'page/2.0.0.js'))).toBe(false);
  }
  expect(outcomes.filter(version => version === '2.0.0').length).toBeGreaterThan(10);
});
