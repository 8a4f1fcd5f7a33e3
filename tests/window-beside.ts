// Another window of the program that a test has started: `url` tells it from the others.
import type { Page } from 'puppeteer-core';
import { PATIENCE } from './patience';

export async function windowBeside(page: Page, url = /kelderon/): Promise<Page> {
  const target = await page
    .browser()
    .waitForTarget(one => one !== page.target() && one.type() === 'page' && url.test(one.url()), {
      timeout: PATIENCE,
    });
  const found = (await target.page())!;
  found.setDefaultTimeout(PATIENCE);
  return found;
}
