// What a script finds in the window, and leaves of it.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closePages } from '../browser';
import { openWindow } from '../window';

let page: Page;
beforeAll(async () => {
  page = await openWindow(
    'scripting/index',
    'scripting/automation',
    'app/commands/index',
    'app/shell/actions',
  );
});
afterAll(closePages);
const evaluate = (code: string): Promise<any> => page.evaluate(code);

test('an open dialog is cancelled and an open sketch kept before a script changes the design', async () => {
  await evaluate(`openCommand('box')`);
  const types = `return kn.features().map(f => f.type)`;
  expect((await evaluate(`__knRun('js', 'kn.sphere(5); ${types}')`)).result).toEqual(['sphere']);
  await evaluate(`A.sketcher.enter('XY'); A.sketcher.addLine([0, 0], [9, 0])`);
  const { result } = await evaluate(`__knRun('js', 'kn.sphere(6); ${types}')`);
  expect([result, await evaluate('A.mode')]).toEqual([['sphere', 'sketch', 'sphere'], 'model']);
});

test('a sketch that is being drawn can be extruded by its name', async () => {
  await evaluate(`__knRun('js', 'kn.newDocument()')`);
  await evaluate(`A.sketcher.enter('XY'); A.sketcher.ents.push({ id: 'c', t: 'circle', c: [0, 0], r: 5 })`);
  const { ok, bodies } = await evaluate(`__knRun('js', 'kn.extrude("Sketch1", 8)')`);
  expect([ok, bodies[0].size, await evaluate('A.mode')]).toEqual([true, [10, 10, 8], 'model']);
});

test('a point within a millimetre of a face finds it, with the component of its body', async () => {
  await evaluate(`__knRun('js', 'kn.newDocument(); kn.box(20, 20, 20)')`);
  expect(await evaluate('apiHooks().faceAt([0, 0, 21.5])')).toBeNull();
  expect(await evaluate('apiHooks().faceAt([0, 0, 20.5])')).toMatchObject({ normal: [0, 0, 1], comp: null });
  await evaluate(`__knRun('js', 'kn.component("Arm", [0])')`);
  expect(await evaluate('apiHooks().faceAt([0, 0, 20.5]).comp === A.features[1].id')).toBe(true);
});

test('the state tells errors and suppressed features, and nothing behind the marker', async () => {
  await evaluate(`__knRun('js', 'kn.newDocument(); kn.box(1, 1, 1); kn.fillet(9); kn.fillet(9)')`);
  await evaluate('A.features[0].suppressed = true; A.marker = 2; rebuild()');
  const { features, errors } = await evaluate('stateObj()');
  expect(features).toEqual([
    { index: 0, id: expect.any(String), type: 'box', name: 'Box', suppressed: true },
    { index: 1, id: expect.any(String), type: 'fillet', name: 'Fillet', error: expect.any(String) },
    { index: 2, id: expect.any(String), type: 'fillet', name: 'Fillet' },
  ]);
  expect(Object.keys(errors)).toEqual([features[1].id]);
});

test('calls from outside are answered once each, and most leave the home screen', async () => {
  await evaluate(`globalThis.said = []; globalThis.home = 0;
    globalThis.kelderonHost = { apiReply: reply => said.push(reply) }; provide({ closeHome: () => home++ })`);
  const call = async (kind: string, payload = {}) => {
    await evaluate(`said.length = home = 0; handleApiCall(${JSON.stringify({ id: 7, kind, payload })})`);
    return evaluate('[home, ...said]');
  };
  expect(await call('state')).toMatchObject([0, { id: 7, result: { document: 'Untitled' } }]);
  expect(await call('frame')).toEqual([0, { id: 7, result: { ok: true } }]);
  expect(await call('open', { text: '{}', path: 'x' })).toEqual([
    1,
    { id: 7, result: null, error: 'x: Not a Kelderon file' },
  ]);
  expect(await call('run', { lang: 'js', code: 'throw 5' })).toEqual([
    1,
    { id: 7, result: { ok: false, error: '5', log: [] }, error: '5' },
  ]);
  expect(await call('new')).toEqual([1, { id: 7, result: { ok: true } }]);
  expect(await call('export')).toEqual([1, { id: 7, result: null, error: 'No visible bodies to export' }]);
  expect(await call('toString')).toMatchObject([expect.any(Number), { result: null, error: 'Unknown call' }]);
  await evaluate('delete globalThis.kelderonHost');
});

test('a picture is taken after the camera has come to rest, also when nothing moves the frames on', async () => {
  await evaluate(`A.viewer.setView('top')`);
  const there = '[A.viewer.anim, A.viewer.camera.position.x.toFixed(3)]';
  const taken = `globalThis.kelderonHost = { capture: () => ${there} }; apiHooks().screenshotPNG()`;
  expect(await evaluate(`globalThis.requestAnimationFrame = () => 0; ${taken}`)).toEqual([null, '0.000']);
  await evaluate('delete globalThis.kelderonHost');
});
