// What a user does in the running program. It may not have been started yet.
import type { Program } from './program';
import { onScreen } from './screen';

export function asUser(program: () => Program) {
  const page = () => program().page;
  const { click } = onScreen(page);
  const run = (code: string): Promise<any> => page().evaluate(code);
  return {
    run,
    /** What a piece of JavaScript returns. */
    async script(code: string) {
      const { result } = await program().api('/run', { lang: 'js', code });
      if (!result?.ok) throw new Error(JSON.stringify(result?.error ?? result?.errors));
      return result.result;
    },
    /** A script has run before, so the command's editor is loaded. */
    command: (id: string) => run(`kelderonUI.runCommand('${id}')`),
    press: (words: string) => click(':is(#modal, #dialog) button', words),
    said: (words: string) => page().waitForSelector(`.toast::-p-text(${words})`, { timeout: 120_000 }),
    async clickAt(point: number[]) {
      const [x, y] = await run(`__V.toScreen([${point}])`);
      await page().mouse.click(x, y);
    },
    /** Into a field of the open dialog, in place of what it holds. */
    async type(key: string, text: string) {
      await page().click(`#dialog [data-key=${key}] input`, { count: 3 });
      await page().keyboard.type(text);
    },
    async chooseFile(name: string) {
      await page().waitForSelector('dialog.files input:focus', { timeout: 120_000 });
      await page().keyboard.type(`${name}\n`);
    },
  };
}
