// Clicks on the sheet of a drawing, in its millimetres from the lower left corner.
import type { MouseClickOptions } from 'puppeteer-core';
import type { Reader } from '../guide/reader';

export function onSheet({ page, run }: Reader) {
  const seen = (x: number, y: number): Promise<[x: number, y: number]> =>
    run(`new Promise(requestAnimationFrame).then(() => {
      const { h } = __A.drawing.sheet;
      const p = new DOMPoint(${x}, h - ${y}).matrixTransform(dwgRoot.getScreenCTM());
      return [p.x, p.y];
    })`);
  return {
    async click(x: number, y: number, how?: MouseClickOptions) {
      await page.mouse.click(...(await seen(x, y)), how);
    },
    async clicks(...xy: number[]) {
      for (let i = 0; i < xy.length; i += 2) await page.mouse.click(...(await seen(xy[i], xy[i + 1])));
    },
    /** Turns the wheel there: so many steps closer, or farther away. */
    async zoom(x: number, y: number, steps: number) {
      await page.mouse.move(...(await seen(x, y)));
      for (let i = 0; i < Math.abs(steps); i++) await page.mouse.wheel({ deltaY: 100 * Math.sign(steps) });
    },
  };
}
