// Finds things on a page by the words that a person reads on them.
import type { ElementHandle, Page } from 'puppeteer-core';

/** `page` may not be open yet. */
export function onScreen(page: () => Page) {
  /** Waits for an element whose text holds these words. */
  async function see(selector: string, words: string) {
    const find = (selector: string, words: string) =>
      [...document.querySelectorAll(selector)].find(
        found => !found.closest('select') && found.textContent.replace(/\s+/g, ' ').includes(words),
      );
    try {
      return (await page().waitForFunction(find, { polling: 30 }, selector, words)) as ElementHandle;
    } catch (cause) {
      throw new Error(`No ${selector} says "${words}"; there is ${JSON.stringify(await texts(selector))}`, {
        cause,
      });
    }
  }
  const texts = (selector: string) =>
    page().$$eval(selector, all => all.map(found => found.textContent.trim()));
  return {
    see,
    texts,
    click: async (selector: string, words: string, count = 1) =>
      (await see(selector, words)).click({ count }),
    async reload() {
      await page().reload();
      await page().waitForSelector('body.ready');
    },
  };
}
