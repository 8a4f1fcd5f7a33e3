// What is drawn, by pointer and keys. A new tool is one more row.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { polyArea } from '../../../src/base/polygon';
import type { Vec2 } from '../../../src/base/vec';
import { polar } from '../../../src/base/vec2';
import type { SketchEntity } from '../../../src/engine/sketchcore';
import { polyOf } from '../../../src/engine/sketchcore/curves';
import type { Hand } from './hand';

export interface Drawn {
  /** Draws it with its sizes typed, so that they all show as dimensions. Answers what it covers where it has none. */
  draw(hand: Hand): Promise<void | number>;
  /** What it covers, by the values of its dimensions in the order in which they were made. */
  area?(...sizes: number[]): number;
  /** The same for its outline moved outwards. */
  grown?(d: number, ...sizes: number[]): number;
  /** The end of its first line is a right-angled corner. */
  square?: true;
  /** A point of it can be moved by itself. */
  soft?: true;
  /** Its ends lie on each other, and nothing ties them: a drag takes one line alone. */
  untied?: true;
  /** It stands on a part, and a copy beside it would hang in the air. */
  onPart?: true;
}

/** A place on a curve, away from its ends and its middle. */
export function on(e: SketchEntity | undefined, share = 0.3): Vec2 {
  if (e?.t === 'line') return [e.a[0] + share * (e.b[0] - e.a[0]), e.a[1] + share * (e.b[1] - e.a[1])];
  if (e?.t === 'circle') return polar(e.c, e.r, share * 2 * Math.PI);
  if (e?.t !== 'arc') throw new Error(`no place on ${e?.t}`);
  const sweep = (e.a1 - e.a0 + 4 * Math.PI) % (2 * Math.PI);
  return polar(e.c, e.r, e.a0 + share * sweep);
}

const beside = ([x, y]: Vec2, dx: number, dy: number): Vec2 => [x + dx, y + dy];

const box = (w: number, h: number) => w * h;
const around = (d: number, w: number, h: number) => (w + 2 * d) * (h + 2 * d);
const disc = (d: number) => (Math.PI / 4) * d * d;
const hexagon = (across: number) => 1.5 * across ** 2 * Math.tan(Math.PI / 6);

/** Draws with typed sizes behind the last click. */
const sized =
  (name: string, clicks: Vec2[], to: Vec2, ...sizes: number[]) =>
  async (hand: Hand) => {
    await hand.tool(name);
    await hand.click(...clicks);
    await hand.move(to);
    await hand.enter(...sizes);
  };

const rectangle = (w: number, h: number) => sized('2-point rectangle', [[-75, -22]], [-40, 5], w, h);

/** Three sides of a rectangle against a mirror line, their copy, and what ties the two. */
async function mirroredHalf(hand: Hand) {
  await sized('line', [[-45, -35]], [-45, -10], 68.9)(hand);
  await hand.press('Escape', 'Escape');
  const [axis] = await hand.ents();
  await hand.click(on(axis, 0.9));
  await hand.press('x');
  await hand.tool('line');
  await hand.click([-45, -18], [-75, -18], [-75, 12], [-45, 12]);
  const half = (await hand.ents()).slice(1);
  await hand.press('Escape', 'Escape');
  await hand.drag([-95, -40], [-42, 18]);
  await hand.search('mirror');
  await hand.click(on(axis, 0.9));
  const copies = (await hand.ents()).slice(1 + half.length);
  for (const [i, side] of half.entries()) {
    await hand.tool('symmetry');
    await hand.click(on(side), on(copies[i]), on(axis, 0.9));
  }
  await hand.tool('autoconstrain');
  await hand.dimension([on(half[0])], [-60, -28], 31.7);
  await hand.dimension([on((await hand.ents())[2])], [-85, -3], 27.3); // the first size has moved it
}

/** Four lines in any order, written with three decimals: their ends lie some thousandths apart. */
const SIDES = [
  [-71.204, 17.803, -20.101, 17.803],
  [-20.1, -11.398, -71.203, -11.398],
  [-71.2, -11.4, -71.2, 17.8],
  [-20.099, 17.8, -20.099, -11.4],
];

async function inserted(hand: Hand) {
  const lines = SIDES.map(side => `0 LINE ${side.map((v, i) => `${[10, 20, 11, 21][i]} ${v}`).join(' ')}`);
  const path = join(hand.home(), 'outline.dxf');
  writeFileSync(path, `0 SECTION 2 ENTITIES ${lines.join(' ')} 0 ENDSEC`.split(' ').join('\n'));
  await hand.button('insdxf');
  await hand.chooseFile(path);
  const ok = await hand.page().waitForSelector('#modal .primary');
  await hand.press('Tab');
  await ok!.click();
  await hand.press('Escape', 'Escape');
  await hand.dimension([on((await hand.ents())[0])], [-45, 28], 53.9);
  await hand.dimension([on((await hand.ents())[2])], [-85, 5], 31.3);
}

export const DRAWN: Record<string, Drawn> = {
  rectangle: {
    draw: rectangle(47.3, 31.9),
    area: box,
    grown: around,
    square: true,
  },
  'rectangle about its centre': {
    draw: sized('center rectangle', [[-47, 3]], [-20, 15], 51.7, 28.3),
    area: box,
    grown: around,
    square: true,
  },
  'rectangle at a slant': {
    async draw(hand) {
      await hand.tool('3-point rectangle');
      await hand.click([-80, -20], [-45, -8], [-52, 16]);
      const [first] = await hand.ents();
      await hand.dimension([on(first)], beside(on(first), 4, -14), 37.9);
      const [, second] = await hand.ents();
      await hand.dimension([on(second)], beside(on(second), 16, 5), 26.3);
    },
    area: box,
    grown: around,
    square: true,
  },
  'chain of lines': {
    async draw(hand) {
      await hand.tool('line');
      await hand.click([-80, -25]);
      for (const [x, y, length] of [
        [30, 0, 58.7],
        [0, 9, 17.3],
        [-9, 0, 31.1],
        [0, 9, 19.9],
      ]) /* biome-ignore format: a list */ {
        const [from] = await hand.run('A.sketcher.clicks.map(click => click.p)');
        await hand.move([from[0] + x, from[1] + y]);
        await hand.enter(length);
      }
      const [start] = (await hand.ents()) as { a: Vec2 }[];
      const [from] = await hand.run('A.sketcher.clicks.map(click => click.p)');
      await hand.click([start.a[0], from[1]], start.a);
    },
    area: (w, h1, step, h2) => w * h1 + (w - step) * h2,
    square: true,
  },
  circle: {
    draw: sized('center diameter circle', [[-50, 0]], [-35, 5], 43.7),
    area: disc,
    grown: (d, size) => disc(size + 2 * d),
  },
  slot: {
    async draw(hand) {
      await sized('center to center slot', [[-75, 0], [-35, 0]], [-50, 9], 17.9)(hand); // biome-ignore format: clicks
      const way = (await hand.ents()).find(e => e.t === 'line' && e.cons);
      await hand.dimension([on(way)], beside(on(way), 5, 25), 36.1);
    },
    area: (r, way) => Math.PI * r * r + 2 * r * way,
    grown: (d, r, way) => Math.PI * (r + d) ** 2 + 2 * (r + d) * way,
  },
  hexagon: {
    draw: sized('circumscribed polygon', [[-50, 0]], [-35, 0], 41.3),
    area: hexagon,
    grown: (d, across) => hexagon(across + 2 * d),
  },
  'half disc': {
    async draw(hand) {
      await sized('line', [[-80, -10]], [-40, -10], 46.3)(hand);
      const [base] = (await hand.ents()) as { a: Vec2; b: Vec2 }[];
      await hand.tool('3-point arc');
      await hand.click(base.b, base.a, [-57, 4]);
      const arc = (await hand.ents())[1];
      await hand.dimension([on(arc)], beside(on(arc), 20, 20), 29.7);
    },
    area(chord, r) {
      const half = Math.asin(chord / 2 / r);
      return r * r * (half - Math.sin(2 * half) / 2);
    },
  },
  'circle through three points': {
    async draw(hand) {
      await hand.tool('3-point circle');
      await hand.click([-70, 0], [-30, 3], [-52, 21]);
      const [circle] = await hand.ents();
      await hand.dimension([on(circle)], beside(on(circle), 25, 15), 39.1);
    },
    area: disc,
    grown: (d, size) => disc(size + 2 * d),
  },
  'rectangle with a fillet': {
    async draw(hand) {
      await rectangle(51.3, 33.7)(hand);
      await hand.tool('fillet');
      await hand.click(((await hand.ents())[0] as { b: Vec2 }).b);
      await hand.enter(6.1);
    },
    area: (w, h, r) => w * h - (1 - Math.PI / 4) * r * r,
  },
  'rectangle with its offset': {
    async draw(hand) {
      await rectangle(47.3, 31.9)(hand);
      await hand.tool('offset');
      await hand.click(on((await hand.ents())[0]));
      await hand.enter(4.1);
    },
    area: (w, h, d) => around(d, w, h) - w * h,
  },
  'mirrored half': { draw: mirroredHalf, area: (_axis, w, h) => 2 * w * h },
  'inserted outline': { draw: inserted, area: box, untied: true },
  'closed spline': {
    async draw(hand) {
      await hand.tool('fit point spline');
      await hand.click([-70, -10], [-40, -15], [-25, 10], [-50, 25], [-70, -10]);
      const [spline] = await hand.ents();
      return Math.abs(polyArea(polyOf(spline, 50)));
    },
    soft: true,
  },
  text: {
    async draw(hand) {
      await hand.tool('text');
      await hand.click([-50, 0]);
      await hand.press('I');
      await hand.type('size', '20.48');
      await hand.press('Enter');
      await hand.page().waitForSelector('#dialog', { hidden: true });
      return 2.02 * 14.93; // the font has 2048 units to its height
    },
  },
  'face of a moved part, projected': {
    async draw(hand) {
      await hand.button('finish');
      await hand.script('kn.move(kn.box(43.7, 29.3, 8), -31.1, 7.7, 3)');
      await hand.button('sketch');
      await hand.clickAt([-40, 10, 11]);
      await hand.tool('project');
      await hand.clickAt([-45, 5, 11]);
      return 43.7 * 29.3;
    },
    onPart: true,
  },
};
