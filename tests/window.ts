// A design window in a headless page, with the exports of some modules as globals of that page:
//
//   const page = await openWindow('app/commands/index');
//   await page.evaluate('openCommand("box")');
import type { Page } from 'puppeteer-core';
import { openPage } from './browser';

export async function openWindow(...modules: string[]): Promise<Page> {
  const page = await openPage();
  await page.evaluate(async () => {
    document.body.className = 'app';
    document.body.innerHTML = '<div id="splash"></div>';
    await load('/src/boot.ts');
  });
  await page.waitForSelector('body.ready');
  await page.evaluate(
    async names => {
      for (const name of names) Object.assign(globalThis, await load(`/src/${name}.ts`));
    },
    ['app/state', 'app/document/rebuild', ...modules],
  );
  return page;
}
