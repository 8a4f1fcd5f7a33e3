// What the host gives to a page, tried with a page that does nothing of its own.
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { build } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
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
  program = await startProgram({
    root,
    ready: false,
    args: ['{home}/missing.kelderon', '{home}/lid.KELDERON'],
    files: {
      'a.txt': 'a file',
      'lid.KELDERON': '{"thumb":"data:,lid"}',
      'Parts/plate.kelderon': '{}',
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

test('dialog', async () => {
  const p = page.evaluate(() =>
    kelderonHost!.saveFile({
      data: 'x',
      defaultName: 'lid.step',
      filters: [
        { name: 'STEP', extensions: ['step', 'stp'] },
        { name: 'STL mesh', extensions: ['stl'] },
      ],
    }),
  );
  await page.waitForSelector('.files nav button');
  await new Promise(r => setTimeout(r, 200));
  await page.screenshot({ path: '/tmp/exp/d1.png' });
  await page.keyboard.press('Enter');
  console.log(await p);
  const q = page.evaluate(() =>
    kelderonHost!.saveFile({
      data: 'xy',
      defaultName: 'lid.step',
      filters: [
        { name: 'STEP', extensions: ['step', 'stp'] },
        { name: 'STL mesh', extensions: ['stl'] },
      ],
    }),
  );
  await page.waitForSelector('.files nav button');
  await new Promise(r => setTimeout(r, 200));
  await page.keyboard.press('Enter');
  await page.waitForSelector('.files .warn');
  await page.screenshot({ path: '/tmp/exp/d2.png' });
  await page.keyboard.press('Enter');
  console.log(await q);
  console.log(program.log());
});
