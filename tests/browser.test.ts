import { afterAll, expect, test } from 'vitest';
import { closePages, openPage } from './browser';

afterAll(closePages);

test('a page imports a module of the program by its path', async () => {
  const page = await openPage();
  const length = await page.evaluate(async () => (await load('/src/base/vec.ts')).len([2, 3, 6]));
  expect(length).toBe(7);
});
