// What one waits for in a sketch of 3,000 curves, and in one of 200: the page's own time on the processor, so that
// other work on the machine does not count.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, test } from 'vitest';
import { closePages } from '../../tests/browser';
import { openWindow } from '../../tests/window';
import { ms, report } from '../measure';

let page: Page;
beforeAll(async () => {
  page = await openWindow('app/document/file');
});
afterAll(closePages);

/** How long a piece of code keeps the page's thread busy in each of `runs` pictures. */
async function perPicture(code: string, runs = 10): Promise<number> {
  const session = await page.createCDPSession();
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const busy = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value;
  };
  const go = (count: number) =>
    page.evaluate(`(async () => {
      for (let i = 0; i < ${count}; i++) {
        ${code};
        A.viewer.requestRender();
        await new Promise(requestAnimationFrame);
      }
    })()`);
  await go(2);
  const before = await busy();
  await go(runs);
  const time = ((await busy()) - before) / runs;
  await session.detach();
  return time;
}

/** Stairs of 20 lines that hang together, and as many loose circles and lines in between. */
const sketch = (count: number) => `
  const entities = [], constraints = [];
  const tie = (t, ...refs) => constraints.push({ id: 'k' + constraints.length, t, refs });
  for (let i = 0; i < ${count}; i++) {
    const group = Math.floor(i / 40), [x, y] = [30 * (group % 9) - 130, 20 * Math.floor(group / 9) - 80], n = i % 40;
    const corner = k => [x + Math.ceil(k / 2), y + Math.floor(k / 2)];
    if (n < 20) {
      entities.push({ id: 'e' + i, t: 'line', a: corner(n), b: corner(n + 1) });
      tie(n % 2 ? 'vertical' : 'horizontal', { e: 'e' + i });
      if (n) tie('coincident', { e: 'e' + (i - 1), k: 'b' }, { e: 'e' + i, k: 'a' });
    } else if (n % 2) {
      entities.push({ id: 'e' + i, t: 'circle', c: [x + n - 9, y + 3], r: 0.8 });
      if (n === 25) constraints.push({ id: 'd' + i, t: 'diam', refs: [{ e: 'e' + i }], v: 1.6, lp: [x + n - 7, y + 6] });
    }
    else entities.push({ id: 'e' + i, t: 'line', a: [x + n - 9, y], b: [x + n - 8, y + 1] });
  }`;

test.each([200, 3000])('a sketch of %i curves', async count => {
  await page.evaluate(`newDoc(); { ${sketch(count)}
    A.features = [{ id: 's', type: 'sketch', plane: 'XY', entities, constraints }]; }
    rebuild(); A.viewer.animDur = 0; A.sketcher.enter('XY', A.features[0]); A.sketcher.setTool('select');
    A.viewer.fit([0, 0, 1]); new Promise(done => setTimeout(done, 500))`);
  const at = (p: string) => `(([x, y]) => ({ clientX: x, clientY: y, button: 0 }))(A.viewer.toScreen(${p}))`;
  const drag = async (from: string) => {
    const held = await page.evaluate(`A.sketcher.onMove(${at(from)}); A.sketcher.onDown(${at(from)});
      globalThis.way = 0; !!A.sketcher.down.drag`);
    if (!held) throw new Error(`Nothing to drag at ${from}`);
    const time = await perPicture(`way += 0.2; A.sketcher.onMove(${at(`${from}.map(v => v + 1 + way)`)})`);
    await page.evaluate(`A.sketcher.onUp(${at(`${from}.map(v => v + 1 + way)`)})`);
    return time;
  };
  const still = await perPicture('');
  const calls = await page.evaluate('A.viewer.renderer.info.render.calls');
  report(`${count} curves: a picture`, ms(still), `${calls} draw calls`);
  const wave = 'globalThis.at = ((globalThis.at ?? 0) + 0.37) % 60';
  report(
    'a move of the pointer',
    ms(await perPicture(`${wave}; A.sketcher.onMove(${at('[at - 90, at - 70, 0]')})`)),
  );
  report('a step of a drag, 20 lines hanging together', ms(await drag('[-125, -75, 0]')));
  report('a step of a drag, a sized circle', ms(await drag('[-114 + 0.8, -77, 0]')));
  report('a step of a drag, a loose line', ms(await drag('[-118.5, -79.5, 0]')));
});
