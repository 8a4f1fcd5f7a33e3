// Forms as a user makes them: with dialogs, the pointer and keys.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages } from '../browser';
import { inWindow, openWindow } from '../window';

let page: Page;
const { run, press, frames } = inWindow(() => page);

beforeAll(async () => {
  page = await openWindow(
    'app/commands/index',
    'app/shell/run',
    'app/document/file',
    'app/document/undo',
    'ui/messages',
  );
  await run('A.viewer.animDur = 0');
});
afterAll(closePages);

/** A new form with the box that it offers: 40 x 40 x 20, its top four faces. */
beforeEach(async () => {
  await run('newDoc(); globalThis.__FORM?.clearSymmetry()');
  await run('runCommand("form")');
  await page.waitForFunction('A.cmd && A.cmdId === "fm_box"');
  await ok();
  await run('A.viewer.fit()');
  await frames();
});

const ok = () => page.click('#dialog .btn.primary');
const said = () => run('notes.at(-1)');
const faces = () => run('__FORM.cage.faces.length');
const top = () => run('__FORM.extent("z").max');
async function click(point: number[]) {
  const [x, y] = await run(`A.viewer.toScreen([${point}])`);
  await page.mouse.click(x, y);
}
async function type(key: string, text: string) {
  await page.click(`#dialog [data-key=${key}] input`, { count: 3 });
  await page.keyboard.type(text);
}
/** Opens a dialog, fills it in and presses OK. */
const apply = (id: string, values: object = {}) =>
  run(`runCommand('${id}'); Object.assign(A.cmd.values, ${JSON.stringify(values)}); closeCommand(true)`);

test('previews of Extrude never add up, also when the selection changes', async () => {
  await run('runCommand("fm_extrude")');
  await ok();
  expect(await said()).toBe('Select faces to extrude');
  await type('dist', '1');
  await click([-10, -10, 20]);
  await page.waitForFunction('__FORM.extent("z").max === 21');
  await click([10, 10, 20]);
  await type('dist', '10');
  await page.waitForFunction('__FORM.extent("z").max === 30');
  await ok();
  expect([await top(), await faces(), await run('__FORM.history.length')]).toEqual([30, 20, 2]);
  await run('undo()');
  expect([await top(), await faces()]).toEqual([20, 16]);
});

test('a form whose part has moved on is shaped where that stands', async () => {
  await press('Escape');
  await run(`A.features.push({ id: 'm', type: 'move', body: A.features[0].id, t: [60, 0, 13], rz: 90 });
    rebuild()`);
  await page.click('#timeline .chip', { count: 2 });
  await page.waitForFunction('A.mode === "form"');
  await run('A.viewer.fit()');
  await frames();
  await click([50, 10, 33]);
  const corner =
    'Math.min(...__FORM.cage.faces[__FORM.sel[0].id].flatMap(v => __FORM.cage.verts[v].slice(0, 2)))';
  expect(await run(`[__FORM.sel.length, ${corner}]`)).toEqual([1, 0]);
  await run('runCommand("fm_edit")');
  expect(await run('A.cmd.def.manip(A.cmd)[0].n.map(Math.round)')).toEqual([0, 1, 0]);
  await press('Escape', 'Escape', 'Escape');
});

test('Edit Form keeps each move when the selection changes, mirrored; Cancel drops the last', async () => {
  await apply('fm_mirrorint');
  await click([20, -20, 20]);
  await run('runCommand("fm_edit")');
  await type('x', '2');
  await click([20, 20, 20]);
  expect(await run('[A.cmd.values.x, __FORM.history.length]')).toEqual([0, 2]);
  await type('z', '9');
  await page.waitForFunction('__FORM.extent("z").max === 29');
  await press('Escape');
  expect([await run('__FORM.extent("x")'), await top()]).toEqual([{ min: -22, max: 22 }, 20]);
});

test('the box of a value leaves free what may be clicked next', async () => {
  await click([-10, -10, 20]);
  await run('runCommand("fm_edit")');
  await frames();
  const under = `(({ x, y, width, height }) => __FORM.pick(x + width / 2, y + height / 2))(
    document.querySelector('#manip .well').getBoundingClientRect())`;
  expect(await run(under)).toBeNull();
});

test.each([
  [{ mode: 'move', z: 10, soft: true }, [20, -20, 30], [0, -20, 25]],
  [{ mode: 'rotate', ang: 90, soft: true }, [20, -20, 20], [20 - 10 * Math.SQRT2, -20 - 10 * Math.SQRT2, 20]],
  [{ mode: 'scale', scale: 2, soft: true }, [20, -20, 20], [-10, -20, 20]],
])('soft modification reaches the neighbours: %j', async (values, own, neighbour) => {
  const vertex = (p: string) => run(`__FORM.cage.verts.findIndex(p => p.join() === '${p}')`);
  const ids = [await vertex('20,-20,20'), await vertex('0,-20,20')];
  await run(`__FORM.select([{ kind: 'v', id: ${ids[0]} }])`);
  await apply('fm_edit', values);
  const places: number[] = await run(`[${ids}].flatMap(v => __FORM.cage.verts[v])`);
  expect(places).toEqual([...own, ...neighbour].map(c => expect.closeTo(c, 9)));
});

test('counts are cut or rounded, each as its dialog does it', async () => {
  const added = async (id: string, values: object) => {
    await apply(id, values);
    const count = await faces();
    await run('undo()');
    return count - 16;
  };
  expect(await added('fm_box', { nx: 2.7, ny: 0 })).toBe(10);
  await run('undo()');
  await apply('fm_box', { x: 100 });
  expect([await added('fm_circdup', { n: 2.7 }), await added('fm_circint', { n: 2.7 })]).toEqual([16, 32]);
});

test('cages from sketches and from a body', async () => {
  await run(`const sketch = (id, plane, e) => ({ id, type: 'sketch', plane, constraints: [], entities: [{ id: 'e', ...e }] });
    A.features.push(
      sketch('low', 'XY', { t: 'circle', c: [0, 0], r: 5 }),
      sketch('high', { o: [0, 0, 30], x: [1, 0, 0], n: [0, 0, -1] }, { t: 'circle', c: [0, 0], r: 9 }),
      sketch('line', 'XZ', { t: 'line', a: [4, 0], b: [4, 10] }),
      { id: 'ball', type: 'sphere', radius: 10, at: [0, 0, 0] });
    rebuild()`);
  for (const [id, values, count] of [
    ['fm_loft', {}, 40],
    ['fm_revolve', {}, 16],
    ['fm_sweep', { path: 'line', sides: 2 }, 12],
    ['fm_pipe', { sketch: 'low' }, 18],
    ['fm_convert', { res: 20 }, 384],
  ] as const) {
    const before = await faces();
    await apply(id, values);
    expect([id, (await faces()) - before]).toEqual([id, count]);
  }
  const radii: number[] = await run('__FORM.cage.verts.slice(-386).map(p => Math.hypot(...p))');
  expect(radii.every(r => Math.abs(r - 10) < 0.2)).toBe(true);
  expect(await run('A.viewer.bodies[0].visible')).toBe(false);
  await apply('fm_loft', { s2: 'low' });
  expect([await said(), await run('!!A.cmd')]).toEqual([
    'Pick two different sketches with closed curves',
    true,
  ]);
});

test('a converted body is hidden as long as its form is there, and seen again by each Undo', async () => {
  await run(`A.features.push({ id: 'ball', type: 'sphere', radius: 10, at: [0, 0, 0] }); rebuild()`);
  const seen = (after: string) => run(`${after}; A.viewer.bodies.find(b => b.key === 'ball').visible`);
  await apply('fm_convert');
  expect([await seen('0'), await seen('undo()'), await seen('redo()')]).toEqual([false, true, false]);
  await run('runCommand("fm_uniform")');
  await run('runCommand("fm_finish")');
  expect([await seen('0'), await seen('undo()'), await seen('redo()')]).toEqual([false, true, false]);
});

test('a form is finished, edited again and undone; a save in between holds it', async () => {
  await run('runCommand("box")');
  expect(await said()).toBe('Finish the form first (Finish Form)');
  expect(await run('JSON.parse(docJSON()).features[0].cage.faces.length')).toBe(16);
  await run('runCommand("fm_finish")');
  const state = () => run('[A.mode, A.features.length, A.features[0].thicken, A.result.bodies[0].surface]');
  expect(await state()).toEqual(['model', 1, 0, null]);
  await run('runCommand("fm_bevel")');
  expect(await said()).toBe('Create Form first');

  await run('editFeature(A.features[0].id)');
  expect(await run('[A.mode, A.viewer.bodies[0].mesh.visible]')).toEqual(['form', false]);
  await click([10, -10, 20]);
  await press('Delete');
  await apply('fm_thicken');
  await press('Escape');
  expect([await state(), await run('A.viewer.bodies[0].faces.size > 120')]).toEqual([
    ['model', 1, 2, null],
    true,
  ]);
  await run('undo()');
  expect(await run('[A.features[0].thicken, A.features[0].cage.faces.length]')).toEqual([0, 16]);
});

test('scripts make and change cages', async () => {
  const script = `const cage = kn.FORM.primBox(40, 30, 20);
    kn.form(cage);
    kn.FORM.extrudeFaces(cage, [1], 5);
    return [cage.faces.length, Object.keys(kn.FORM).length]`;
  const { result, bodies } = await run(`newDoc(); __knRun('js', ${JSON.stringify(script)})`);
  expect([result, Math.round(bodies[0].volume_mm3)]).toEqual([[10, 38], 10_037]);
});
