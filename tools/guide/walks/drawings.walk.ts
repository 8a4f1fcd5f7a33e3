import type { MouseClickOptions } from 'puppeteer-core';
import { walk } from '../reader';

walk('drawings', async you => {
  /** In millimetres of the sheet. */
  async function click(x: number, y: number, how?: MouseClickOptions) {
    const [left, top] = await you.run(`new Promise(requestAnimationFrame).then(() => {
      const p = new DOMPoint(${x}, 210 - ${y}).matrixTransform(dwgRoot.getScreenCTM());
      return [p.x, p.y];
    })`);
    await you.page.mouse.click(left, top, how);
  }
  async function clicks(...xy: number[]) {
    for (let i = 0; i < xy.length; i += 2) await click(xy[i], xy[i + 1]);
  }
  /** On the first view, from the axis of the flange. */
  const top = (x: number, y: number) => [78 + x, 123 + y];
  /** On the section: so high above the underside, so far from the axis. */
  const cut = (height: number, y: number) => [225 + 22.5 - height, 123 + y];

  await you.script();
  await you.workspace('Drawing', 'From Design');
  await you.fill({ Standard: 'ISO (first-angle views)', 'Sheet Size': 'A4' });
  await you.press('OK');
  await you.see('#dwgHint', 'Click on the sheet to place the view');
  await you.fill({ Orientation: 'Top' });
  await you.press('Visible Edges');
  await clicks(...top(0, 0));
  await you.press('OK');
  await you.menu('CREATE', 'Section View');
  await clicks(...top(10, 5), ...top(0, 58), ...top(0, -58), ...cut(22.5, 0));
  await you.menu('GEOMETRY', 'Center Mark Pattern');
  await clicks(...top(42.5, 0));
  await you.tool('Dimension');
  await clicks(...top(42.5, 0), ...top(60, 28));
  await clicks(...top(-33, 19), ...top(-50, 36));
  await clicks(...top(12, 9), ...top(52, 46));
  await you.page.keyboard.press('Escape');
  await click(78 + 56, 123 + 48, { button: 'right' });
  await you.choose('Tolerance…');
  await you.fill({ Type: 'Fit (ISO 286)' });
  await you.press('OK');
  await you.see('#dwgSheet text', '⌀30 H7 (+0.021/0)');
  await you.tool('Dimension');
  await clicks(...cut(0, 50), ...cut(0, -50), ...cut(-14, 0));
  await clicks(...cut(45, 25), ...cut(45, -25), ...cut(59, 0));
  await clicks(...cut(0, 50), ...cut(12, 50), ...cut(6, 58));
  await you.see('#dwgSheet text', '⌀50');
  await you.tool('Linear Dimension');
  await clicks(...cut(0, 50), ...cut(45, 25), ...cut(20, 67));
  await you.page.keyboard.press('Escape');
  await you.page.keyboard.press('Escape');
  await click(160, 30, { count: 2 });
  await you.fill({ Title: 'Flange', Material: 'C45' });
  await you.press('OK');
  await you.picture('drawing');
  await you.tool('Output PDF');
  await you.chooseFile('flange.pdf');
  await you.see('.toast', 'PDF saved');
});
