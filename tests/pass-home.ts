// Takes a window past what greets a user, the home screen and the release notice, now and after every reload.
import type { Page } from 'puppeteer-core';

function whenReady() {
  const pass = () => {
    if (!document.body?.classList.contains('ready')) return;
    watch.disconnect();
    document.getElementById('notice')!.style.display = 'none';
    document.getElementById('doctab')!.click();
  };
  const watch = new MutationObserver(pass);
  watch.observe(document, { subtree: true, attributeFilter: ['class'] });
  pass();
}

export async function passHome(page: Page): Promise<void> {
  await page.evaluateOnNewDocument(whenReady);
  await page.evaluate(whenReady);
  // A font that arrives late moves what is about to be clicked.
  await page.evaluate(async () => void (await Promise.all([...document.fonts].map(font => font.load()))));
}
