// Large selections, a large design saved through the shared store, and a folder of many designs.
import { join } from 'node:path';
import { afterAll, test } from 'vitest';
import { closePages } from '../../tests/browser';
import { startProgram } from '../../tests/program';
import { openWindow } from '../../tests/window';
import { ms, report } from '../measure';

afterAll(closePages);

const timed = (code: string) =>
  `(async () => { const begun = performance.now(); ${code}; return performance.now() - begun; })()`;

test('selections of thousands of faces', async () => {
  const page = await openWindow(
    'app/selection/area',
    'app/selection/items',
    'app/selection/rules',
    'app/pointer/drag-select',
  );
  const time = async (what: string, code: string) => {
    const took = (await page.evaluate(timed(code))) as number;
    report(what, ms(took), `${await page.evaluate('A.selection.length')} selected`);
  };
  await page.evaluate(`A.viewer.animDur = 0;
    A.features = Array.from({ length: 334 }, (_, i) => (
      { id: 'b' + i, type: 'box', w: 8, d: 8, h: 5 + i % 7, op: 'new', at: [10 * (i % 20), 10 * Math.floor(i / 20), 0] }));
    rebuild(); A.viewer.setView('home'); A.viewer.fit(); new Promise(requestAnimationFrame)`);
  const around = `take(itemsIn(boxArea({ x: 0, y: 0 }, { x: innerWidth, y: innerHeight }, false), 'face'), false)`;
  await time('a box around 2,004 faces', around);
  await time('the same again', around);

  await page.evaluate(`{ const corner = i => [500 * Math.cos(i * Math.PI / 2499), 500 * Math.sin(i * Math.PI / 2499)].map(v => v * (1 + i % 2 / 100));
    const entities = Array.from({ length: 4998 }, (_, i) => ({ id: 'e' + i, t: 'line', a: corner(i), b: corner((i + 1) % 4998) }));
    A.selection = [];
    A.features = [{ id: 's', type: 'sketch', plane: 'XY', constraints: [], entities }, { id: 'x', type: 'extrude', sketch: 's', distance: 9 }];
    rebuild(); }`);
  const grow = `const [body] = A.viewer.bodies;
    take(seedAndBoundary({ seeds: [faceItem(body, body.faceGroups[0].faceId)], bounds: [] }), false)`;
  await time('a seed grown over 5,000 faces', grow);
  await time('the same again', grow);
});

test('saving a box, with its picture', async () => {
  const { api, page, home, stop } = await startProgram();
  await api('/run', { lang: 'js', code: 'kn.box(44, 27, 13)' });
  const save = `await kelderon.save(${JSON.stringify(join(home, 'Box.kelderon'))})`;
  for (const what of ['the first time', 'again', 'again'])
    report(`saving a box, ${what}`, ms((await page.evaluate(timed(save))) as number));
  await stop();
});

test('a project folder', async () => {
  const design = JSON.stringify(
    { app: 'Kelderon', comments: 'x'.repeat(500_000), thumb: `data:image/jpeg;base64,${'A'.repeat(6000)}` },
    null,
    1,
  );
  const files = Object.fromEntries(Array.from({ length: 200 }, (_, i) => [`Many/${i}.kelderon`, design]));
  const { page, home, stop } = await startProgram({ files });
  const time = async (what: string, code: string) =>
    report(what, ms((await page.evaluate(timed(code))) as number));
  await time(
    'the data panel on 200 designs of 0.5 MB',
    `__A.dpDir = ${JSON.stringify(join(home, 'Many'))}; document.getElementById('databutton').click();
     while (document.querySelectorAll('#datalist img').length < 200) await new Promise(done => setTimeout(done, 5))`,
  );
  await page.evaluate(`void (__A.comments = 'x'.repeat(60e6))`);
  const save = `await kelderon.save(${JSON.stringify(join(home, 'Parts/Large.kelderon'))})`;
  await time('a design of 60 MB saved (2000 ms)', save);
  await time('saved again, over its own revision', save);
  await stop();
});
