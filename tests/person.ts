// What a person does at the window of the started program.
import type { Program } from './program';

/** `program` may not be started yet. */
export function atTheWindow(program: () => Program) {
  const page = () => program().page;
  const run = (code: string): Promise<any> => page().evaluate(`{ const A = __A; ${code} }`);
  /** Where a point of the model is seen, once the view has come to rest. */
  const seen = (point: number[]): Promise<[number, number]> =>
    run(`(async () => {
      for (let before; ; await new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))) {
        const now = __V.toScreen([${point}]).slice(0, 2);
        if (before === now.join()) return now;
        before = now.join();
      }
    })()`);
  /** Shows the preview that the last change asked for. */
  const previewed = () => run('A.cmd?.cancelPreview() && A.cmd._run()');
  return {
    run,
    previewed,
    async command(id: string) {
      await run(`__T.run('${id}')`);
      await previewed();
    },
    async look(from: number[]) {
      await run(`__V.fit([${from}])`);
      await seen([0, 0, 0]);
    },
    point: async (point: number[]) => page().mouse.move(...(await seen(point))),
    /** `off` is in pixels. */
    async click(point: number[], off = [0, 0]) {
      const [x, y] = await seen(point);
      await page().mouse.move(x + off[0], y + off[1]);
      await page().mouse.click(x + off[0], y + off[1]);
      await previewed();
    },
    async type(key: string, text: string) {
      await page().click(`#dialog [data-key=${key}] input`, { count: 3 });
      await page().keyboard.type(text);
      await previewed();
    },
    async ok() {
      await page().click('#dialog .primary');
      await page().waitForSelector('#dialog', { hidden: true, timeout: 10_000 });
    },
    /** The text of an element, once it holds what is waited for. */
    async text(selector: string, holds = '') {
      const read = `document.querySelector('${selector}')?.innerText.replace(/\\s+/g, ' ').trim()`;
      await page().waitForFunction(`${read}?.includes(${JSON.stringify(holds)})`, { timeout: 20_000 });
      return (await page().evaluate(read)) as string;
    },
  };
}
