// Every command of the design that takes picks: whoever tries each choice of its dialog and takes it back can
// still pick what could be picked before.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closePages } from '../browser';
import { openWindow } from '../window';

let page: Page;
const run = (code: string): Promise<any> => page.evaluate(code);
const rect = (x: number) => ({ id: 'r', t: 'rect', a: [x - 10, -10], b: [x + 10, 10] });
const sketch = (id: string, plane: string, entity: object) => ({
  id,
  type: 'sketch',
  plane,
  entities: [entity],
  constraints: [],
});
const FEATURES = [
  { id: 'b', type: 'box', op: 'new', size: [40, 30, 20], at: [-60, 0, 0] },
  { id: 'c', type: 'cylinder', op: 'new', radius: 10, height: 30, at: [0, 0, 0] },
  sketch('area', 'XY', rect(50)),
  sketch('curve', 'XZ', { id: 'l', t: 'line', a: [-20, 60], b: [20, 60] }),
  sketch('base', 'XY', rect(90)),
  { id: 'f', type: 'flange', sketch: 'base', profiles: null, flip: false, rule: null },
  { id: 'p', type: 'plane', kind: 'offset', base: 'XY', offset: 50 },
];
/** A face, an edge, a corner, a round face, a rim, an area, a curve, a sheet and a plane. */
// biome-ignore format: a list
const PLACES = [
  [-60, 3, 20], [-55, -15, 20], [-40, -15, 20], [7.5, -6.5, 12], [0, -10, 30],
  [52, 3, 0], [12, 0, 60], [92, 3, 1], [30, -20, 50],
];

beforeAll(async () => {
  page = await openWindow('app/commands/index', 'app/commands/table', 'app/workspace/editors');
  await run(`(async () => {
    await loadEditor('assembly');
    Object.assign(A.viewer, { animDur: 0, sharpness: 0.1 });
    A.features = ${JSON.stringify(FEATURES)};
    A.hidden.sketches.clear();
    rebuild();
    A.viewer.fit([1, -1.2, 0.9]);
    await new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)));
    A.viewer.renderer.render = () => {}; // picks need no pictures
  })()`);
  await page.evaluate(walker, PLACES);
});
afterAll(closePages);

/** In the page. */
function walker(places: number[][]) {
  const { A, openCommand, closeCommand } = globalThis as any;
  const canvas: HTMLCanvasElement = A.viewer.renderer.domElement;
  const spots = places.map(place => A.viewer.toScreen(place));
  const click = ([clientX, clientY]: number[]) => {
    for (const type of ['pointerdown', 'pointerup'])
      canvas.dispatchEvent(new PointerEvent(type, { clientX, clientY, pointerId: 1, bubbles: true }));
  };
  /** What is picked, and which field waits. */
  const picked = () => {
    const { fields, values, activeField } = A.cmd;
    const picks = fields
      .filter((field: any) => field.type === 'sel')
      .map(({ key }: any) => [key, values[key]]);
    return JSON.stringify([activeField?.key, values.sketch, picks], (key, value) =>
      ['point', 'mid', 'id'].includes(key) ? undefined : value,
    );
  };
  const row = (key: string) => document.querySelector(`#dialog [data-key="${CSS.escape(key)}"]`);
  /** Through the options of one row, and back. */
  function tryChoices(key: string) {
    const select = () => row(key)?.querySelector('select');
    const own = select()?.value;
    for (const value of [...[...(select()?.options ?? [])].map(option => option.value), own]) {
      if (!select() || value === undefined) break;
      select()!.value = value;
      select()!.dispatchEvent(new Event('change'));
    }
    for (const _ of [1, 2]) row(key)?.querySelector<HTMLElement>('input[type=checkbox]')?.click();
    const chosen = row(key)?.querySelector<HTMLElement>('.seg [aria-pressed=true]')?.title;
    const buttons = () => [...(row(key)?.querySelectorAll<HTMLElement>('.seg button') ?? [])];
    if (chosen)
      for (const { title } of [...buttons()])
        buttons()
          .find(one => one.title === title)
          ?.click();
    if (chosen)
      buttons()
        .find(one => one.title === chosen)
        ?.click();
  }
  const open = (id: string) => {
    if (A.cmd) closeCommand(false);
    A.selection = [];
    openCommand(id);
  };
  /** Null when it takes no picks, or none of these. */
  const walk = (id: string) => {
    open(id);
    if (!A.cmd?.activeField) return null;
    const start = picked();
    const spot = spots.find(place => {
      click(place);
      return A.cmd && picked() !== start;
    });
    if (!spot || !A.cmd) return null;
    const first = picked();
    open(id);
    const keys = [...document.querySelectorAll<HTMLElement>('#dialog .field')].map(
      field => field.dataset.key!,
    );
    keys.forEach(tryChoices);
    click(spot);
    return [first, picked()];
  };
  Object.assign(globalThis, { walk });
}

test('a choice that was tried and taken back takes no pick away', async () => {
  const ids: string[] = await run(
    `[...CMDS].filter(([, def]) => def.fields && !def.sketch && !def.form).map(([id]) => id)`,
  );
  const lost: string[] = [];
  let walked = 0;
  for (const id of ids) {
    const seen: [string, string] | null = await run(`walk(${JSON.stringify(id)})`);
    if (!seen) continue;
    walked++;
    if (seen[0] !== seen[1]) lost.push(`${id}: ${seen.join(' then ')}`);
  }
  expect([lost, walked > 90]).toEqual([[], true]);
}, 600_000);
