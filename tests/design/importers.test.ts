/*
 * Reads one SVG text twice, in a browser page and in Node, and compares the entities found. The
 * text also carries a script and two event handlers that would set a global, whose absence shows
 * that none of them ran.
 */
import { afterAll, expect, test } from 'vitest';
import { svgToEntities } from '../../src/engine/importers';
import { closePages, openPage } from '../browser';

afterAll(closePages);

test('the page reads SVG as Node does and runs nothing in it', async () => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="10mm" onload="globalThis.ran = 1">
    <script>globalThis.ran = 1</script><image href="x:" onerror="globalThis.ran = 1"/>
    <g transform="rotate(30)"><path d="M0 0h5v5z"/><circle cx="1" r="2"/></g></svg>`;
  const page = await openPage();
  const [found, ran, broken] = await page.evaluate(async text => {
    const { svgToEntities: read } = await load('/src/engine/importers/index.ts');
    const entities = read(text);
    // Handlers of load and error run later than the parsing, so they get 50 ms to show themselves.
    await new Promise(done => setTimeout(done, 50));
    return [entities, 'ran' in globalThis, read('<svg><g></svg>')];
  }, svg);
  // Ids are blanked because the two readings need not give the same ones.
  const withoutIds = (entities: any[]) => entities.map(e => ({ ...e, id: '' }));
  expect(withoutIds(found)).toEqual(withoutIds(svgToEntities(svg)));
  // Three sides of the closed path and one circle.
  expect(found).toHaveLength(4);
  expect([ran, broken]).toEqual([false, []]);
});
