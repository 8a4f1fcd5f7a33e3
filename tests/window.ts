// A design window in a headless page, with the exports of some modules as globals of that page:
//
//   const page = await openWindow('app/commands/index');
//   await page.evaluate('openCommand("box")');
import type { KeyInput, Page } from 'puppeteer-core';
import { openPage } from './browser';
import { passHome } from './pass-home';

export async function openWindow(...modules: string[]): Promise<Page> {
  const page = await openPage();
  await page.evaluate(async () => {
    // The data panel would take its room from the view and the toolbar.
    localStorage.setItem('kelderon.ui', localStorage.getItem('kelderon.ui') ?? '{"data":false}');
    document.body.className = 'app';
    document.body.innerHTML = '<div id="splash"></div>';
    await load('/src/start.ts');
  });
  await page.waitForSelector('body.ready');
  await passHome(page);
  await page.evaluate(
    async names => {
      for (const name of names) Object.assign(globalThis, await load(`/src/${name}.ts`));
    },
    ['app/state', 'app/document/rebuild', ...modules],
  );
  return page;
}

/** What a person does in the window, and what a test asks of it. `page` may not be open yet. */
export const inWindow = (page: () => Page) => ({
  run: (code: string): Promise<any> => page().evaluate(code),
  /** Waits until what was asked for is on the screen. */
  frames: () =>
    page().evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))),
  tool: (id: string) => page().click(`#panels .tool[data-id=${id}]`),
  /** Types over what a field holds. On a busy machine the window may still be laid out while the pointer is on its way. */
  async type(selector: string, text: string) {
    const hasFocus = () => page().$eval(selector, field => field.matches(':focus'));
    for (let i = 0; i < 5; i++) {
      await page().click(selector, { count: 3 });
      if (await hasFocus()) break;
    }
    await page().keyboard.type(text);
  },
  press: async (...keys: string[]) => {
    for (const key of keys) await page().keyboard.press(key as KeyInput);
  },
});
