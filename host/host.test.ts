// What the host gives to a page, tried with a page that does nothing of its own.
import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { KeyInput, Page } from 'puppeteer-core';
import { build } from 'vite';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { buildHost } from '../tools/build.js';
import { type Program, startProgram } from '../tests/program';

const root = mkdtempSync(join(tmpdir(), 'kelderon-page-'));
let program: Program;
let page: Page;

beforeAll(async () => {
  await buildHost(root);
  await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: {
      outDir: root,
      emptyOutDir: false,
      lib: { entry: 'tests/plain-page.ts', formats: ['es'], fileName: 'page', cssFileName: 'page' },
    },
  });
  writeFileSync(
    join(root, 'index.html'),
    `<!doctype html><html data-theme="dark"><title>Test</title><link rel="stylesheet" href="page.css">
     <script>window.inlineRan = true</script><script type="module" src="page.js"></script>`,
  );
  // Stands in for the system's own way to open things.
  writeFileSync(join(root, 'xdg-open'), '#!/bin/sh\necho "$1" >> "$KELDERON_HOME/opened"\n');
  chmodSync(join(root, 'xdg-open'), 0o755);
  program = await startProgram({
    root,
    ready: false,
    env: { PATH: root },
    args: ['{home}/missing.kelderon', '{home}/lid.KELDERON'],
    files: {
      'a.txt': 'a file',
      'lid.KELDERON': '{"thumb":"data:,lid"}',
      'Parts/plate.kelderon': '{"thumb":"data:,plate"}',
      'Parts/Gears/x.kelderon': '{}',
    },
  });
  ({ page } = program);
});
afterAll(async () => {
  await program?.stop();
  rmSync(root, { recursive: true });
});

test('carries large texts and bytes both ways unchanged', async () => {
  const path = join(program.home, 'new/folder/big.txt');
  const lengths = await page.evaluate(async path => {
    const text = 'ä"\\\n'.repeat(700_000);
    await kelderonHost!.saveFile({ path, data: text });
    const same = (await kelderonHost!.readText(path)) === text;
    const bytes = new Uint8Array(2_000_000).map((_, i) => i * 7);
    await kelderonHost!.saveFile({ path: path + '.bin', data: bytes });
    const back = Uint8Array.from(atob(await kelderonHost!.readBinary(path + '.bin')), c => c.charCodeAt(0));
    return [same, back.length, back.every((b, i) => b === bytes[i]), (await kelderonHost!.capture())[1]];
  }, path);
  expect(lengths).toEqual([true, 2_000_000, true, 'P'.charCodeAt(0)]);
  expect(readdirSync(join(program.home, 'new/folder'))).toEqual(['big.txt', 'big.txt.bin']);
});

test('sets up the home folder and begins its log', () => {
  expect(readdirSync(program.home)).toEqual(expect.arrayContaining(['Exports', 'Parts', 'README.md']));
  expect(program.log()).toMatch(/^\d{4}-\d\d-\d\dT[\d:.]+Z \[\d+\] ---- Kelderon starting .* dir .* argv \[/);
});

test('lists designs, the newest first, past broken links', async () => {
  const at = (name: string) => join(program.home, 'Parts', name);
  utimesSync(at('plate.kelderon'), 1, 1);
  writeFileSync(
    at('Big.KELDERON'),
    JSON.stringify({ list: 'x'.repeat(200_000), thumb: 'data:,big' }, null, 1),
  );
  writeFileSync(at('damaged.kelderon'), '{');
  utimesSync(at('damaged.kelderon'), 2, 2);
  symlinkSync(at('gone'), at('broken.kelderon'));
  const { dirs, files } = await page.evaluate(dir => kelderonHost!.listDir(dir), at(''));
  expect(dirs).toEqual(['Gears']);
  expect(files.map(file => [file.name, file.thumb])).toEqual([
    ['Big.KELDERON', 'data:,big'],
    ['damaged.kelderon', null],
    ['plate.kelderon', 'data:,plate'],
  ]);
});

/** Asks for a file dialog, works it with these keys and answers what came of it. */
async function dialog(ask: () => Promise<unknown>, ...keys: KeyInput[]) {
  const answer = page.evaluate(ask);
  await page.waitForSelector('.files .name input:focus');
  for (const key of keys) await page.keyboard.press(key);
  return {
    answer,
    note: () => page.waitForSelector('.files [role=alert]').then(e => e!.evaluate(n => n.textContent)),
  };
}
const saveLid = () =>
  kelderonHost!.saveFile({
    data: 'lid',
    defaultName: 'lid.step',
    filters: [{ name: 'STEP', extensions: ['step'] }],
  });
const openAny = () => kelderonHost!.openFile();

test('file dialogs add the extension, ask before they replace, and can be left', async () => {
  const path = join(program.home, 'Parts/lid.step');
  expect(await (await dialog(saveLid, 'Enter')).answer).toBe(path);
  const typed = await dialog(saveLid, ...([...'rim.step', 'Enter'] as KeyInput[]));
  expect(await typed.answer).toBe(join(program.home, 'Parts/rim.step'));
  const again = await dialog(saveLid, 'Enter');
  expect(await again.note()).toBe('“lid.step” is already there. Replace it?');
  await page.keyboard.press('Escape');
  expect(await again.answer).toBeNull();

  const opened = await dialog(openAny, 'x', 'Enter');
  expect(await opened.note()).toContain('There is no file');
  for (const key of ['Backspace', '.', '.', 'Enter'] as const) await page.keyboard.press(key);
  await page.waitForFunction(
    home => document.querySelector('.files .path')?.textContent === home,
    {},
    program.home,
  );
  for (const key of [...'a.txt', 'Enter'] as KeyInput[]) await page.keyboard.press(key);
  expect(await opened.answer).toEqual({ path: join(program.home, 'a.txt'), text: 'a file' });
});

test('gives a window its design once; of the designs on the command line only the first counts', async () => {
  expect(await page.evaluate(() => kelderonHost!.takeOpenFile())).toBeNull();
  const path = join(program.home, 'lid.KELDERON');
  const [extra] = await Promise.all([
    new Promise<Page>(resolve =>
      page.browser().once('targetcreated', async target => resolve((await target.page())!)),
    ),
    page.evaluate(path => kelderonHost!.openWindow(path), path),
  ]);
  await extra.waitForFunction(() => globalThis.kelderonHost);
  const take = () => extra.evaluate(() => kelderonHost!.takeOpenFile());
  expect([await take(), await take()]).toEqual([{ path, text: '{"thumb":"data:,lid"}' }, null]);
});

test.runIf(process.platform === 'linux')("opens outside links in the user's own browser", async () => {
  const before = page.url();
  await page.evaluate(() => void (location.href = 'http://outside.example/?a=1&b'));
  const opened = join(program.home, 'opened');
  await vi.waitFor(
    () => expect(readFileSync(opened, 'utf8')).toBe('http://outside.example/?a=1&b\n'),
    60_000,
  );
  expect(page.url()).toBe(before);
  expect(await page.evaluate(() => kelderonHost!.homeDir())).toBe(program.home);
});

test('runs no inline script, and does not listen to a frame', async () => {
  expect(await page.evaluate(() => 'inlineRan' in window)).toBe(false);
  await page.evaluate(() =>
    document.body.append(Object.assign(document.createElement('iframe'), { srcdoc: 'x' })),
  );
  const frame = await page.waitForFrame(frame => !!frame.parentFrame());
  const path = join(program.home, 'forged');
  await frame.evaluate(path => {
    const message = { path, data: 'x' };
    (window as any).kelderonSend(JSON.stringify({ id: 1, channel: 'save-file', message }));
  }, path);
  await page.evaluate(() => kelderonHost!.homeDir()); // comes after it
  expect(existsSync(path)).toBe(false);
});

test('reports a page that crashes', async () => {
  const session = await page.createCDPSession();
  void session.send('Page.crash').catch(() => undefined);
  const read = () => readFileSync(join(program.home, 'Logs/errors.log'), 'utf8');
  await vi.waitFor(
    () => expect(read()).toContain('· crash\nWhat happened: The Kelderon window crashed ('),
    60_000,
  );
  expect(program.log()).toContain('RENDERER GONE');
});

test('ends when its first window is closed, and closes the others', async () => {
  await page.close();
  await program.ended;
});
