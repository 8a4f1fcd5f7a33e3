// What a user does in the started program: commands, the pointer on the model, dialogs, scripts.
// What needs only a page and its words is in `screen.ts`.
import type { Program } from './program';
import { onScreen } from './screen';

/** `program` may not be started yet. */
export function asUser(program: () => Program) {
  const page = () => program().page;
  const { click } = onScreen(page);
  /** In the page, with the state as `A`. */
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
    /** What a piece of JavaScript returns. */
    async script(code: string) {
      const { result } = await program().api('/run', { lang: 'js', code });
      if (!result?.ok) throw new Error(JSON.stringify(result?.error ?? result?.errors));
      return result.result;
    },
    async command(id: string) {
      await run(`kelderonUI.runCommand('${id}')`);
      await previewed();
    },
    async look(from: number[]) {
      await run(`__V.fit([${from}])`);
      await seen([0, 0, 0]);
    },
    pointAt: async (point: number[]) => page().mouse.move(...(await seen(point))),
    /** `off` is in pixels. */
    async clickAt(point: number[], off = [0, 0]) {
      const [x, y] = await seen(point);
      await page().mouse.move(x + off[0], y + off[1]);
      await page().mouse.click(x + off[0], y + off[1]);
      await previewed();
    },
    /** Into a field of the open dialog, in place of what it holds. */
    async type(key: string, text: string) {
      await page().click(`#dialog [data-key=${key}] input`, { count: 3 });
      await page().keyboard.type(text);
      await previewed();
    },
    press: (words: string) => click(':is(#modal, #dialog) button', words),
    async ok() {
      await page().click('#dialog .primary');
      await page().waitForSelector('#dialog', { hidden: true });
    },
    async chooseFile(name: string) {
      await page().waitForSelector('dialog.files input:focus');
      await page().keyboard.type(`${name}\n`);
    },
    said: (words: string) => page().waitForSelector(`.toast::-p-text(${words})`),
    /** The text of an element, once it holds what is waited for. */
    async text(selector: string, holds = '') {
      const read = `document.querySelector('${selector}')?.innerText.replace(/\\s+/g, ' ').trim()`;
      await page().waitForFunction(`${read}?.includes(${JSON.stringify(holds)})`);
      return (await page().evaluate(read)) as string;
    },
  };
}
