import { afterAll, expect, test } from 'vitest';
import { closePages, openPage } from './browser';

afterAll(closePages);

test('a page imports a module of the program by its path', async () => {
  const page = await openPage();
  // @ts-expect-error: the path is the page's
  const length = await page.evaluate(async () => (await import('/src/base/vec.ts')).len([2, 3, 6]));
  expect(length).toBe(7);
});
