// What a user of a command waits for: from a changed value to the new picture of the model.
import { afterAll, test } from 'vitest';
import { closePages } from '../../tests/browser';
import { openWindow } from '../../tests/window';
import { ms, report } from '../measure';

afterAll(closePages);

const TEXT =
  'The quick brown fox jumps over the lazy dog and runs away before noon; the sleepy animal barks loudly, but nobody is near enough to hear or to help. Pack my box with five dozen liquor jugs now';

test('previews', async () => {
  const page = await openWindow('app/commands/index', 'engine/kernel/occt/index');
  const run = (code: string): Promise<any> => page.evaluate(code);
  const design = (features: string) => run(`closeCommand(false); A.features = ${features}; rebuild()`);
  /** The longest of `times` previews of the open command. */
  const preview = (change: string, times = 1) =>
    run(`Math.max(...Array.from({ length: ${times} }, (_, i) => {
      ${change}; A.cmd._run(); A.cmd.cancelPreview(); return A.lastRebuildMs;
    }))`);

  await design(`[{ id: 'b', type: 'box', w: 300, d: 300, h: 20 }, ...Array.from({ length: 98 }, (_, i) => {
    const at = [-140 + 30 * (i % 10), -140 + 30 * Math.floor(i / 10), i % 3 ? 20 : 10];
    return i % 3 ? { id: 'h' + i, type: 'hole', points: [at], n: [0, 0, 1], diameter: 6, through: true }
      : { id: 'p' + i, type: 'box', w: 12, d: 12, h: 15, at, op: i % 2 ? 'join' : 'cut' };
  })]`);
  await run(`openCommand('hole');
    A.cmd.values.points = [{ kind: 'point', body: null, point: [145, -145, 20], normal: [0, 0, 1] }]`);
  report(
    'the last of 100 features, another diameter',
    ms(await preview('A.cmd.values.diameter = 5 + i / 10', 6)),
  );

  await design(`[{ id: 's', type: 'sketch', plane: 'XY', constraints: [],
    entities: [{ id: 't', t: 'text', text: '${TEXT}', p: [0, 0], size: 8 }] }]`);
  await page.waitForFunction('A.result.sketches.s?.regions.length'); // once the fonts are there
  const areas = await run('A.result.sketches.s.regions.length');
  await run(`openCommand('extrude')`);
  report(`a line of text with ${areas} areas, extruded`, ms(await preview('')));

  await design(`[{ id: 'b', type: 'box', w: 200, d: 200, h: 10 }, ...Array.from({ length: 40 }, (_, i) => (
    { id: 'k' + i, type: 'box', w: 12, d: 12, h: 8, at: [-84 + 24 * (i % 8), -60 + 30 * Math.floor(i / 8), 8], op: 'join' }))]`);
  const edges = await run('edgesOf(A.result.bodies[0].shape).length');
  await run(`openCommand('fillet')`);
  report(
    `all ${edges} edges of a body rounded`,
    ms(await preview(`Object.assign(A.cmd.values, { sel: 'all', radius: 1 })`)),
  );

  await design(`[{ id: 'b', type: 'torus', R: 40, r: 9 }]`);
  await run(
    `A.detail.b = 'high'; rebuild(); openCommand('move'); A.cmd.values.body = [{ kind: 'body', body: 'b' }]; A.cmd._run()`,
  );
  const triangles = await run('A.viewer.bodies[0].mesh.geometry.index.count / 3');
  const step = await run(`(() => { A.dragging = true; const start = performance.now();
    for (let i = 0; i < 200; i++) { A.cmd.values.x = i; A.cmd._run(); }
    A.dragging = false; return (performance.now() - start) / 200; })()`);
  report(`a step of dragging ${triangles} triangles`, ms(step));
});
