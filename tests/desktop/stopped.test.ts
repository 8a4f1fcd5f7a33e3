// Long work that Escape stops: nothing comes of it, and the status line says so.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { stlBytes } from '../../src/engine/meshops';
import { ringMesh } from '../../src/engine/meshops/samples.test-kit';
import { type Program, startProgram } from '../program';
import { asUser } from '../user';

const { pos, idx } = ringMesh(220, 70, 1);
let program: Program;
const { run, script, command, press, chooseFile } = asUser(() => program);
const status = () => run(`document.getElementById('status').textContent.trim()`);

beforeAll(async () => {
  program = await startProgram({ files: { 'scan.stl': stlBytes(pos, idx) } });
  // As quick as a person could never be: before the worker can have answered.
  await run(`globalThis.stops = [];
    new MutationObserver(() => {
      const text = document.getElementById('status').textContent;
      if (!globalThis.quick || !text.includes('(Esc stops)')) return;
      stops.push(text);
      dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
    }).observe(document.getElementById('status'), { childList: true, characterData: true, subtree: true }); 0`);
}, 120_000);
afterAll(() => program?.stop());
beforeEach(() => run('stops.length = 0; globalThis.quick = false; 0'));

/** What was stopped while `work` ran, and what the design then was. */
async function stopping(work: () => Promise<unknown>) {
  const before = await run('__T.withoutThumb()');
  await run('globalThis.quick = true; 0');
  await work();
  await program.page.waitForFunction('stops.length');
  await new Promise(done => setTimeout(done, 500));
  expect(await run('__T.withoutThumb()')).toEqual(before);
  return [await run('stops.length'), await status()];
}

test('a mesh that is being inserted does not appear', async () => {
  await script('kn.newDocument()');
  const insert = async () => {
    await run(`kelderonUI.runCommand('insmesh')`);
    await chooseFile(join(program.home, 'scan.stl'));
  };
  expect(await stopping(insert)).toEqual([1, 'Reading the mesh: stopped']);
  await run('quick = false');
  await insert();
  await program.page.waitForFunction('__A.result.bodies.length');
});

test('a file does not leave without the work that it waits for', async () => {
  const path = join(program.home, 'out.stl');
  await run(`kelderonUI.runCommand('reduce');
    Object.assign(__A.cmd.values, { proportion: 10, body: [{ kind: 'body', body: __A.features[0].id }] });
    kelderonUI.closeCommand(true)`);
  expect(await stopping(() => program.api('/export', { format: 'stl', path }))).toEqual([
    1,
    'Reducing the mesh: stopped',
  ]);
  expect([existsSync(path), Object.values(await run('__A.result.errors'))]).toEqual([
    false,
    [expect.stringContaining('Stopped')],
  ]);
});

test('toolpaths wait for a command once they were stopped', async () => {
  await script('kn.newDocument(); kn.box(60, 40, 20); kn.camSetup()');
  await run(`__setWs('manufacture')`);
  await command('mfg_adaptive');
  await run('quick = true');
  await press('OK');
  await program.page.waitForFunction('stops.length');
  await run(`__A.selection = []; __knRebuild()`);
  await new Promise(done => setTimeout(done, 500));
  const [op] = await run('__A.cam.setups[0].ops.map(({ toolpath, error }) => [!!toolpath, !!error])');
  expect([op, await run('stops.length'), await status()]).toEqual([
    [false, false],
    1,
    'Generating toolpaths: stopped',
  ]);
  await run('quick = false');
  await command('mfg_generate');
  await program.page.waitForFunction('__A.cam.setups[0].ops[0].toolpath');
});
