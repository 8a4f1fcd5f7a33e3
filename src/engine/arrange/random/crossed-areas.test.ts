// Discs, rings, plates and frames are picked, and other outlines and lines come over them: drawn there, or moved there
// from elsewhere. What lies wholly inside is a hole; what runs across an edge leaves the area as it was.
import { expect, test } from 'vitest';
import { type Dice, dice } from '../../../base/dice.test-kit';
import type { Vec2 } from '../../../base/vec';
import { polar, segDist, TAU } from '../../../base/vec2';
import { polylinesOf, type SketchEntity } from '../../sketchcore';
import type { ProfilePick } from '../../sketchcore/types';
import { areasUsed, arrange, regionHas } from '..';
import { around } from '../areas/faces';
import { rebuildsOf, sketchOf } from './random-areas.test-kit';

/** `SKETCHES=500 npm test -- crossed-areas` for a longer run, `FROM=500` for others. */
const SKETCHES = Number(process.env.SKETCHES) || 30;
const FROM = Number(process.env.FROM) || 0;

type Form = (id: string, c: Vec2, r: number, rot: number) => SketchEntity[];

const ring = (id: string, corners: Vec2[]): SketchEntity[] =>
  corners.map((a, i) => ({ id: `${id}.${i}`, t: 'line', a, b: corners[(i + 1) % corners.length] }));

const FORMS: Record<string, Form> = {
  circle: (id, c, r) => [{ id, t: 'circle', c, r }],
  rect: (id, [x, y], r) => [{ id, t: 'rect', a: [x - r, y - 0.7 * r], b: [x + r, y + 0.7 * r] }],
  sides: (id, c, r, rot) =>
    ring(
      id,
      [0, 1, 2, 3].map(i => polar(c, r, rot + (i * TAU) / 4)),
    ),
  polygon: (id, c, r, rot) => [{ id, t: 'polygon', c, r, n: 6, rot }],
  ellipse: (id, c, r, rot) => [{ id, t: 'ellipse', c, rx: r, ry: 0.6 * r, rot }],
  slot: (id, c, r, way) => {
    const [a, b, q] = [polar(c, -0.6 * r, way), polar(c, 0.6 * r, way), TAU / 4];
    const side = (at: Vec2, turn: number) => polar(at, 0.4 * r, way + turn);
    return [
      { id: `${id}.0`, t: 'line', a: side(a, -q), b: side(b, -q) },
      { id: `${id}.1`, t: 'arc', c: b, r: 0.4 * r, a0: way - q, a1: way + q },
      { id: `${id}.2`, t: 'line', a: side(b, q), b: side(a, q) },
      { id: `${id}.3`, t: 'arc', c: a, r: 0.4 * r, a0: way + q, a1: way + 3 * q },
    ];
  },
  line: (id, c, _, way) => [{ id, t: 'line', a: polar(c, 300, way), b: polar(c, -300, way) }],
};
const CLOSED = Object.keys(FORMS).filter(form => form !== 'line');

interface Shape {
  id: string;
  form: string;
  at: [c: Vec2, r: number, rot: number];
}
const drawn = (shapes: Shape[]) => shapes.flatMap(({ id, form, at }) => FORMS[form](id, ...at));
const linesOf = (shapes: Shape[]) => drawn(shapes).flatMap(e => polylinesOf(e));
const scaled = (shapes: Shape[], by: number): Shape[] =>
  shapes.map(one => ({ ...one, at: [[by * one.at[0][0], by * one.at[0][1]], by * one.at[1], one.at[2]] }));

/** The area as it was picked, without what lies wholly inside. */
function solidOf(own: Shape[], more: Shape[]): (p: Vec2) => boolean {
  const area = arrange(drawn(own)).regions.find(({ depth }) => !depth)!;
  const holes = more.flatMap(one => {
    const isOne = (id: string) => id.startsWith(one.id);
    const inside = arrange(drawn([...own, one])).regions.filter(
      region => around(region).every(isOne) && regionHas(area, region.pt!),
    );
    return inside.length === 1 ? inside : [];
  });
  return p => regionHas(area, p) && !holes.some(hole => regionHas({ outer: hole.outer, holes: [] }, p));
}

/** Whether an outline crosses none of the others. */
function isApart(one: Shape, others: Shape[]): boolean {
  const closed = others.filter(({ form }) => form !== 'line');
  const alone = [...closed, one].reduce((sum, shape) => sum + arrange(drawn([shape])).regions.length, 0);
  return one.form === 'line' || arrange(drawn([...closed, one])).regions.length === alone;
}

function spots(d: Dice, shapes: Shape[]): Vec2[] {
  const lines = linesOf(shapes);
  const isClear = (p: Vec2) =>
    lines.every(line => line.every((b, i) => !i || segDist(p, line[i - 1], b) > 0.05));
  return Array.from({ length: 200 }, (): Vec2 => [d.between(-50, 50), d.between(-50, 50)]).filter(isClear);
}

test('what comes to run across an edge of a picked area leaves that as it was, whatever it is', () => {
  const wrong: string[] = [];
  const tally = { right: 0, said: 0 };
  for (let seed = FROM + 1; seed <= FROM + SKETCHES; seed++) {
    const d = dice(seed + 13000);
    const place = (r: number): Shape['at'] => [
      [d.between(-r, r), d.between(-r, r)],
      d.between(3, 25),
      d.next(),
    ];
    const own: Shape[] = [{ id: 'own', form: d.pick(CLOSED), at: [[0, 0], d.between(30, 45), d.next()] }];
    if (d.next() < 0.7) own.push({ id: 'hole', form: d.pick(CLOSED), at: [place(4)[0], d.between(6, 11), d.next()] }); // biome-ignore format: one hole
    const first = arrange(drawn(own)).regions;
    const i = first.findIndex(({ depth }) => !depth);
    const pick: ProfilePick = { profiles: [i], profilePts: [first[i].pt], profileV: 2 };
    const away: Shape = { id: 'moved', form: d.pick(CLOSED), at: [[300, 0], 9, 0] };
    let more = d.next() < 0.3 ? [away] : [];
    pick.areas = [areasUsed(sketchOf(drawn([...own, ...more])), pick)];
    const build = rebuildsOf(pick);
    const done: string[] = [];
    const check = (what: string, by = 1) => {
      done.push(what);
      const [now, others] = [scaled(own, by), scaled(more, by)];
      const { isLost, change, found, isSteady } = build(drawn([...now, ...others]));
      if (!isSteady) wrong.push(`sketch ${seed}: ${done.join(' > ')}: others when it is built again`);
      const again = build(drawn([...now, ...others]));
      const isSolid = solidOf(now, others);
      const isWrong = [found, again.found].some(areas =>
        spots(d, [...now, ...others]).some(p => areas.some(one => regionHas(one, p)) !== isSolid(p)),
      );
      if (isLost || change) tally.said++;
      else if (isWrong) wrong.push(`sketch ${seed}, ${own.map(({ form }) => form)}: ${done.join(' > ')}`);
      else tally.right++;
      return isLost || change || isWrong;
    };
    for (let step = 0; step < 4; step++) {
      if (more.includes(away)) {
        more = [{ ...away, at: place(35) }];
        if (check(`${away.form} moved`)) break;
      } else if (d.next() < 0.8) {
        const form = d.pick(Object.keys(FORMS));
        const next = { id: `new${step}`, form, at: place(45) };
        if (!isApart(next, more)) continue;
        more = [...more, next];
        if (check(`${form} drawn`)) break;
      } else if (more.length) {
        more = more.slice(1);
        if (check('one deleted')) break;
      }
      if (d.next() < 0.4 && (check('larger', 1.1) || check('as before'))) break;
    }
  }
  console.info(tally, wrong.length, wrong.slice(0, 40));
  expect(wrong).toEqual([]);
  expect(tally.said).toBeLessThan(0.1 * (tally.said + tally.right));
});
