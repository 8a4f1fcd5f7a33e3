// What the user waits for in the window: what lies under the pointer, the tree, a dragged value.
import { afterAll, test } from 'vitest';
import { closePages } from '../../tests/browser';
import { openWindow } from '../../tests/window';
import { ms, report } from '../measure';

// Pages opened by the tests stay open until this hook closes them, also when a test has failed.
afterAll(closePages);

test('the window of a large design', async () => {
  const page = await openWindow('app/commands/index', 'app/pointer/index', 'app/browser/index');
  const run = (code: string): Promise<any> => page.evaluate(code);
  /** Median and longest time of a step that is given its number. */
  const times = async (code: string, count = 99): Promise<string[]> => {
    // The loop and the clock run inside the page, so the trip between test and browser is not in
    // the times. The code is pasted into step, where it can use i, which runs from 0 to count - 1.
    const sorted: number[] = await run(`(() => {
      const step = i => { const begun = performance.now(); ${code}; return performance.now() - begun; };
      return Array.from({ length: ${count} }, (_, i) => step(i)).sort((a, b) => a - b);
    })()`);
    // With 99 runs, 99 >> 1 is 49, the middle of the sorted times.
    return [ms(sorted[count >> 1]), `longest ${ms(sorted.at(-1)!)}`];
  };

  // 334 boxes of 6 faces make the 2,004. They are 8 wide on a grid of 10, so neighbours stay
  // apart.
  await run(`A.viewer.animDur = 0;
    A.features = Array.from({ length: 334 }, (_, i) => (
      { id: 'b' + i, type: 'box', w: 8, d: 8, h: 5 + i % 7, op: 'new', at: [10 * (i % 20), 10 * Math.floor(i / 20), 0] }));
    rebuild(); A.viewer.setView('home'); A.viewer.fit()`);
  await run('new Promise(requestAnimationFrame)');
  report('the thing under the pointer, 2,004 faces', ...(await times('hoverAt(500 + 3 * i, 350 + 2 * i)')));
  // Copies of one body stand in for 500, told apart by key alone. Each step below hides one more
  // of them, so no two drawings are alike.
  await run(`A.result.bodies = Array.from({ length: 500 }, (_, i) => ({ ...A.result.bodies[0], key: 'k' + i }));
    renderBrowser()`);
  report(
    'the tree drawn again, 500 bodies',
    ...(await times(`A.hidden.bodies.add('k' + i); renderBrowser()`)),
  );

  // One plate, 28 boxes and a sketch make 30 features. Boxes 0, 3, 6 up to 27 cut and the other 18
  // join.
  await run(`A.hidden.bodies.clear(); A.features = [
      { id: 'p', type: 'box', w: 200, d: 100, h: 10, op: 'new' },
      ...Array.from({ length: 28 }, (_, i) => (
        { id: 'b' + i, type: 'box', w: 8, d: 8, h: 15, op: i % 3 ? 'join' : 'cut', at: [6.5 * i - 90, 10 * Math.sin(i), 0] })),
      { id: 's', type: 'sketch', plane: 'XY', constraints: [], entities: [{ id: 'e', t: 'circle', c: [0, 0], r: 20 }] }];
    rebuild(); openCommand('extrude'); A.dragging = true`);
  // The distance goes from 12 to 26, a new value at each step.
  report(
    'a step of a dragged value, 30 features',
    ...(await times('A.cmd.values.distance = 12 + i; A.cmd._run()', 15)),
  );
});
