// The ways out of a freeze, of a crashed kernel and of the window, in the whole program.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';
import { windowBeside } from '../window-beside';

let program: Program;
beforeAll(async () => {
  program = await startProgram();
});
afterAll(() => program.stop());

const run = (code: string) => program.api('/run', { lang: 'js', code });

async function pressStop(): Promise<void> {
  const question = await windowBeside(program.page, /^data:/);
  const stop = await question.waitForSelector('.mfoot .btn:last-child');
  await stop!.evaluate(button => void setTimeout(() => (button as HTMLElement).click()));
}

const recoveryCopies = () =>
  program.page.evaluate(
    () =>
      new Promise<string[]>(resolve => {
        const opening = indexedDB.open('kelderon.recovery');
        opening.onsuccess = () => {
          const all = opening.result.transaction('copies').objectStore('copies').getAll();
          all.onsuccess = () => resolve(all.result.map(copy => copy.doc));
        };
      }),
  );

test('a crashed kernel is replaced unasked', async () => {
  const crashed = await run(
    `kn.box(85.31, 57.64, 10.46); kn.box(42.95, 40.47, 27.3, { x: -3.82, y: -10.1, z: 0.54, op: 'cut' });
     kn.fillet(1.54, 'vertical'); kn.fillet(2.8, 'all')`,
  );
  expect(Object.values(crashed.result.errors)).toEqual([expect.stringContaining('The fillet does not fit')]);
  expect((await run('kn.box(2, 3, 4, {x: 90})')).result.bodies[1].volume_mm3).toBe(24);
});

test('Stop ends a feature that hangs, keeps the work, and the saved design opens without hanging', async () => {
  await program.api('/new', {});
  // Two thousand turns take minutes anywhere.
  const hung = run('kn.cylinder(10, 1000); kn.thread(10, 0, 500, { pitch: 0.5, length: 990 })');
  await pressStop();
  expect((await hung).error).toMatch(/^Stopped by the user: \w+ took too long/);
  expect((await recoveryCopies()).some(doc => doc.includes('"thread"'))).toBe(true);
  const path = join(program.home, 'hung.kelderon');
  await program.api('/export', { format: 'kelderon', path });
  expect(JSON.parse(readFileSync(path, 'utf8')).features).toHaveLength(2);
  const { result } = await program.api('/open', { path });
  expect(Object.values(result.errors)).toContainEqual(expect.stringContaining('took too long'));
  expect(result.bodies).toHaveLength(1);
});

test('Stop takes back what a script has piled up, and Redo brings it back', async () => {
  await program.api('/new', {});
  await run('kn.box(9, 8, 7)');
  await run('kn.elecPart("C", 0, 0)');
  const hung = run('while (true) { kn.box(3.7, 2.1, 1.3); kn.elecPart("R", 20, 0); }');
  await pressStop();
  expect((await hung).error).toContain('What the script had made was taken back');
  expect((await program.api('/state')).result).toMatchObject({
    features: [{ type: 'box' }],
    bodies: [{ volume_mm3: 504 }],
  });
  expect(await program.page.evaluate('__A.elec.sch.parts.length')).toBe(1);
  expect(await program.page.evaluate('__A.future.at(-1).f.length')).toBeGreaterThan(100);
});

const HANGS: [string, string][] = [
  ['drawing', 'A.viewer.onAfterRender = () => { for (;;); }'],
  ['each task', 'const hang = () => { setTimeout(hang); for (;;); }; hang()'],
];
test.each(HANGS)('a page in which %s hangs is loaded anew with its design', async (_, code) => {
  await program.api('/new', {});
  await run(`kn.box(9, 8, ${code.length})`);
  const before = await program.page.evaluate('JSON.stringify(__A.features)');
  // The page that hangs may still show the message of the one before it.
  void program.page.evaluate(`{ const A = __A; globalThis.hung = true; setTimeout(() => { ${code} }); 0 }`);
  await windowBeside(program.page, /^data:/);
  const asked = program.api('/state');
  await pressStop();
  await program.page.waitForFunction(
    "!globalThis.hung && document.querySelector('.toast')?.textContent.includes('loaded anew')",
  );
  await asked;
  await program.page.waitForSelector('body.ready');
  expect((await run('return 6 * 7')).result.result).toBe(42);
  expect(await program.page.evaluate('[JSON.stringify(__A.features), __A.dirty, __A.home.on]')).toEqual([
    before,
    true,
    false,
  ]);
});

test('a page that crashes answers those who wait, and the next ones once it is loaded again', async () => {
  const waiting = run('globalThis.waits = true; await new Promise(() => {})');
  await program.page.waitForFunction('globalThis.waits');
  const session = await program.page.createCDPSession();
  program.page.once('error', () => undefined);
  void session.send('Page.crash').catch(() => undefined);
  const crashed = { error: expect.stringContaining('has crashed') };
  expect([await waiting, await run('1'), await program.api('/screenshot')]).toEqual([
    crashed,
    crashed,
    crashed,
  ]);
  await session.send('Page.reload');
  expect((await run('return 6 * 7')).result.result).toBe(42);
});

test('keys of the browser are refused, also in a field that keeps them to itself', async () => {
  const refused = await program.page.evaluate(() => {
    const field = document.body.appendChild(document.createElement('input'));
    field.onkeydown = event => event.stopPropagation();
    const keys = [
      { key: 'F5' },
      { key: 'r', ctrlKey: true },
      { key: 'ArrowLeft', altKey: true },
      { key: 'v', ctrlKey: true },
    ];
    return [document.body, field].map(target =>
      keys.map(
        key =>
          !target.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true })),
      ),
    );
  });
  expect(refused).toEqual([0, 1].map(() => [true, true, true, false]));
});

test('closing the window with unsaved work asks our own question', async () => {
  await run('kn.box(1, 1, 1, {x: 90})');
  await program.page.close({ runBeforeUnload: true });
  const discard = await program.page.waitForSelector('::-p-text(Discard changes)');
  await discard!.evaluate(button => void setTimeout(() => (button as HTMLElement).click()));
  await program.ended;
});
