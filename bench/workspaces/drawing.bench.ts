/*
 * Times the making of drawing views, first in the engine with one huge mesh, then in the running
 * program with a sheet of 200 bodies. The second test builds on itself: the view made first is the
 * one that is moved, searched for snaps and exported. Its clocks run inside the page, so the calls
 * between test and program are not counted.
 */
import { test } from 'vitest';
import { projectView, VIEW_DIRS } from '../../src/engine/hlr';
import { ringMesh } from '../../src/engine/meshops/samples.test-kit';
import { startProgram } from '../../tests/program';
import { asUser } from '../../tests/user';
import { ms, report, timeOf } from '../measure';

test('hidden lines of a million triangles', () => {
  // A grid of 1000 by 500 squares, two triangles each, gives the million.
  const { pos, idx } = ringMesh(1000, 500, 1);
  const body = { meshData: { vertices: pos, triangles: idx } };
  // Both views get the same body object, so the second time shows what, if anything, is gained
  // from the first.
  const [first, next] = ['iso', 'front'].map(name => timeOf(() => projectView([body], VIEW_DIRS.get(name)!)));
  report('the first view, and another (1000 ms)', ms(first), ms(next));
}, 600_000);

test('a sheet of 200 bodies', async () => {
  const program = await startProgram();
  const { script, run } = asUser(() => program);
  const time = (code: string): Promise<number> =>
    script(`const begun = performance.now(); ${code}; return performance.now() - begun`);
  try {
    // Centres lie 12 apart and the first size stays below 5, so the cylinders do not touch. Both
    // sizes grow with i, which makes no two alike.
    await script(`for (let i = 0; i < 200; i++) kn.cylinder(4 + i / 200, 10 + i / 9, { x: 12 * (i % 20), y: 12 * Math.floor(i / 20) });
      kn.drawing({ size: 'A0' })`);
    // Asking for the geometry inside the clock makes sure the lines are really computed, not just
    // the view recorded.
    const view = await time(`kn.drawingView({ dir: 'iso' }); __DWG.sheet.geom(__DWG.d.views[0])`);
    report('a view (5000 ms)', ms(view));
    // Three frames pass first, so that work left from making the view does not fall into the
    // timing. Each of the 30 moves then waits for a frame, so the mean cannot fall much below the
    // refresh interval of the display.
    const { lines, frame } = await run(`(async () => {
      const { sheet, d } = __DWG;
      const drawn = () => new Promise(requestAnimationFrame);
      for (let i = 0; i < 3; i++) await drawn();
      const begun = performance.now();
      for (let i = 0; i < 30; i++) {
        d.views[0].x += 1;
        __DWG.select(null);
        await drawn();
      }
      const { visible, hidden } = sheet.geom(d.views[0]);
      return { lines: [...visible, ...hidden].flat().length, frame: (performance.now() - begun) / 30 };
    })()`);
    report(`a move of its ${lines} lines (33 ms)`, ms(frame));
    // One call goes ahead of the clock, so anything prepared on first use is left out. The 100
    // timed points run from 50 left of the view's position to 49 right of it.
    const snap = await run(`(() => {
      const { sheet, d: { views: [{ x, y }] } } = __DWG;
      sheet.snapAt([x, y], 2);
      const begun = performance.now();
      for (let i = 0; i < 100; i++) sheet.snapAt([x + i - 50, y], 2);
      return (performance.now() - begun) / 100;
    })()`);
    report('the snap under the pointer', ms(snap));
    // JSON.stringify quotes and escapes the path, since it is pasted into code.
    const path = JSON.stringify(`${program.home}/sheet.png`);
    report('A0 as PNG (3000 ms)', ms(await time(`await kn.drawingExport(${path}, 'png')`)));
  } finally {
    await program.stop();
  }
}, 600_000);
