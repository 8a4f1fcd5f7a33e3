// What the pictures of commands look like: drawn by a browser at the size of a menu, then compared.
import { afterAll, expect, test } from 'vitest';
import { allPanels } from '../../src/app/shell/toolbar/order';
import { menuCommands } from '../../src/app/shell/toolbar/panels';
import * as icons from '../../src/ui/icons/index.js';
import '../../src/workspaces';
import { closePages, openPage } from '../browser';

afterAll(closePages);

/** Each panel's buttons and each menu, in the order in which they stand. */
const rows = allPanels().flatMap(({ tools, menu }) => [tools, menuCommands(menu)]);

// This fails in both directions: a command that is new without a picture lengthens the list, and
// one that gains a picture shortens it. Commands that stand in several rows count once.
test('every command has a picture of its own, or shares that of a plain one', () => {
  const shared = [...new Set(rows.flat())].filter(id => !icons.has(id));
  expect(shared.sort().join(' ')).toBe(
    'anim_fit anim_hide anim_lookat anim_show anim_viewaction el_delete el_redo el_tobrd el_tosch el_undo ' +
      'finishconfig finishflat',
  );
  // Each picture is compared as what icon3d returns for it, so two equal drawings fall together in
  // the set and lower its size.
  const pictures = Object.keys(icons.PICTURES).map(id => icons.icon3d(id, 34));
  expect(new Set(pictures).size).toBeGreaterThan(300);
  expect(icons.icon3d('folder', 34)).toBeNull();
});

test('commands side by side can be told apart at 16 pixels', async () => {
  const page = await openPage({ width: 640, height: 640 });
  // The position in this list is also the place on the page, so pairs and pixels can be found by
  // index alone.
  const shown = [...new Set(rows.flat())].filter(icons.has);
  const alike: string[] = [];
  for (const theme of ['dark', 'light']) {
    await page.evaluate(
      async (shown, theme) => {
        await load('/src/ui/look/tokens.css');
        const { icon } = await load('/src/ui/icon.ts');
        const { html, render } = await load('lit-html');
        document.documentElement.dataset.theme = theme;
        document.body.style.cssText =
          'margin: 0; display: grid; grid-template-columns: repeat(40, 16px); background: var(--panel)';
        render(html`${shown.map(id => icon(id, 16))}`, document.body);
      },
      shown,
      theme,
    );
    const picture = await page.screenshot({ encoding: 'base64' });
    // Each command is paired with the one before it in its row: a, b, c gives a-b and b-c. Since
    // slice(1) shifts the row, row[i] is the left neighbour of id. A command without a picture has
    // index -1, and its pairs drop out.
    const pairs = rows.flatMap(row =>
      row
        .slice(1)
        .map((id, i) => [shown.indexOf(row[i]), shown.indexOf(id)])
        .filter(pair => Math.min(...pair) >= 0),
    );
    const apart = await page.evaluate(howFarApart, picture, pairs);
    pairs.forEach(([a, b], i) => {
      if (apart[i] < 0.15) alike.push(`${theme}: ${shown[a]} ${shown[b]} ${apart[i].toFixed(2)}`);
    });
  }
  expect([...new Set(alike)]).toEqual([]);
});

/** For each pair, the part of the pixels covered by either picture in which they differ clearly. */
async function howFarApart(png: string, pairs: number[][]): Promise<number[]> {
  const image = new Image();
  image.src = `data:image/png;base64,${png}`;
  await image.decode();
  const view = new OffscreenCanvas(640, 640).getContext('2d')!;
  view.drawImage(image, 0, 0);
  // The last pixel serves as the background, which holds as long as the grid of 40 by 40 places is
  // not full.
  const ground = view.getImageData(639, 639, 1, 1).data;
  // This is the distance between two colours, without their alpha. Passing 0 for j compares with
  // the single background pixel.
  const far = (a: Uint8ClampedArray, b: Uint8ClampedArray, i: number, j = i) =>
    Math.hypot(a[i] - b[j], a[i + 1] - b[j + 1], a[i + 2] - b[j + 2]);
  const pixels = (n: number) => view.getImageData((n % 40) * 16, Math.floor(n / 40) * 16, 16, 16).data;
  return pairs.map(([a, b]) => {
    const [one, other] = [pixels(a), pixels(b)];
    let covered = 0;
    let different = 0;
    for (let i = 0; i < one.length; i += 4) {
      // Pixels where both pictures are close to the background would dilute the result, so they
      // are not counted.
      if (Math.max(far(one, ground, i, 0), far(other, ground, i, 0)) < 24) continue;
      covered++;
      // A distance of 60 counts as half a pixel and 120 or more as a whole one, so strong contrast
      // in a few places cannot outweigh the rest.
      different += Math.min(far(one, other, i), 120) / 120;
    }
    return different / covered;
  });
}

test('a flat picture already shown follows the theme', async () => {
  const page = await openPage();
  const strokes = await page.evaluate(async () => {
    await load('/src/ui/look/tokens.css');
    const { icon } = await load('/src/ui/icon.ts');
    const { render } = await load('lit-html');
    // The icon is rendered once, before the theme changes, so the second colour can only come from
    // the styles.
    render(icon('undo', 16), document.body);
    return ['dark', 'light'].map(theme => {
      document.documentElement.dataset.theme = theme;
      return getComputedStyle(document.querySelector('svg.icon')!).stroke;
    });
  });
  expect(strokes).toEqual(['rgb(211, 216, 222)', 'rgb(75, 83, 93)']);
});
