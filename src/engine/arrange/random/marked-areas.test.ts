// Dense random sketches with a mark in them that no curve ever passes over. Which area lies around it is thus known
// without any look at the curves between the old sizes and the new ones.
import { expect, test } from 'vitest';
import { type Dice, dice } from '../../../base/dice.test-kit';
import { groupBy } from '../../../base/maps';
import { inPoly } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { add, crs, dot, mul, onSegment, polar, sub, TAU } from '../../../base/vec2';
import { polylinesOf, type SketchEntity } from '../../sketchcore';
import type { ProfilePick } from '../../sketchcore/types';
import { areasUsed, arrange, hasLost, profileIndices, regionHas } from '..';
import {
  between,
  drawn,
  outlineOf,
  resized,
  type Shape,
  shapes,
  sketchOf,
  withBlockLetters,
} from './random-areas.test-kit';

/** `SKETCHES=500 npm test -- marked-areas` for a longer run, `FROM=500` for others. */
const SKETCHES = Number(process.env.SKETCHES) || 20;
const FROM = Number(process.env.FROM) || 0;

/** On which side of an outline a point lies. */
function sideOf(p: Vec2, own: SketchEntity[]): string {
  const [{ t }] = own;
  const lines = own.flatMap(e => polylinesOf(e, 2));
  if (t === 'text' || (own.length === 1 && t !== 'line'))
    return lines.map(line => (inPoly(p, line) ? 'in' : 'out')).join();
  const pieces = lines.flatMap(line => line.slice(1).map((b, i) => [line[i], b]));
  const isLeft = ([a, b]: Vec2[]) => crs(sub(b, a), sub(p, a)) > 0;
  if (own.length === 1) return isLeft(pieces[0]) ? 'left' : 'right';
  const right = pieces.filter(([a, b]) => a[1] > p[1] !== b[1] > p[1] && isLeft([a, b]) === b[1] > a[1]);
  return right.length % 2 ? 'in' : 'out';
}

/** The way from a point to an outline that is not around it. */
function wayTo(p: Vec2, own: SketchEntity[]): Vec2 {
  const [first] = own;
  if (first.t === 'line' && own.length === 1) return sub(onSegment(p, first.a, first.b), p);
  const pts = own.flatMap(e => polylinesOf(e)).flat();
  return sub(mul(pts.reduce(add), 1 / pts.length), p);
}

/** What has to stay for a mark to stay in its area; null where a curve lies on the mark, which has a size. */
function placeOf(mark: Vec2, shapes: Shape[]) {
  const disc = [mark, ...Array.from({ length: 8 }, (_, i) => polar(mark, 1, (i * TAU) / 8))];
  const outlines = [...groupBy(drawn(shapes), ({ id }) => outlineOf(id)).values()];
  const place = outlines.map(own => ({ side: sideOf(mark, own), way: wayTo(mark, own) }));
  return outlines.every((own, i) => disc.every(p => sideOf(p, own) === place[i].side)) ? place : null;
}

/** No curve has come to the mark's other side, and none has jumped over it. */
const isKept = (before: ReturnType<typeof placeOf>, now: ReturnType<typeof placeOf>): boolean =>
  !!now?.every(({ side, way }, i) => {
    const was = before![i];
    return side === was.side && (/in/.test(side) || dot(way, was.way) > 0);
  });

/** On the way from one size to the other, a shape may pass over the mark and leave it where it was. */
const WAY = [1, 0.2, 0.4, 0.6, 0.8];

/** Lines cross the whole sheet, and none is a wave: beside the end of a curve there is no side. */
const KINDS = [
  'line',
  'circle',
  'rect',
  'frame',
  'plate',
  'plate',
  'rooms',
  'rooms',
  'slot',
  'segment',
  'polygon',
  'ellipse',
  'blob',
  'text',
];
const dense = (d: Dice): Shape[] =>
  withLongLines([...shapes(d, KINDS), ...shapes(d, KINDS).map(shape => ({ ...shape, id: `x${shape.id}` }))]);
const withLongLines = (all: Shape[]): Shape[] =>
  all.map(shape => (shape.kind === 'line' ? { ...shape, sizes: [...shape.sizes.slice(0, 3), 300] } : shape));

/** A mark in an area, and the outlines around that. */
function markIn(first: Shape[], d: Dice) {
  const { regions } = arrange(drawn(first));
  const spots = Array.from({ length: 40 }, (): Vec2 => [d.between(-50, 50), d.between(-50, 50)]);
  const mark = spots.find(p => regions.some(region => regionHas(region, p)) && placeOf(p, first));
  if (!mark) return null;
  const chosen = regions.findIndex(region => regionHas(region, mark));
  const { outer, holes, pt, area } = regions[chosen];
  const ids = [outer, ...holes].flatMap(loop =>
    loop.kind === 'path' ? loop.segs.map(({ id }) => id!) : [loop.id!],
  );
  const pick: ProfilePick = { profiles: [chosen], profilePts: [pt], profileV: 2 };
  return { mark, area, pick, own: new Set(ids.map(outlineOf)) };
}

function build(entities: SketchEntity[], pick: ProfilePick) {
  const sketch = sketchOf(entities);
  const isLost = !!pick.areas && hasLost(pick.areas[0], sketch, pick);
  const { regions } = arrange(entities);
  const found = profileIndices(sketch, pick).map(i => regions[i]);
  if (!isLost) pick.areas = [areasUsed(sketch, pick)];
  return { isLost, found, size: found.reduce((sum, { area }) => sum + area, 0) };
}

test('the end of a slot is lost where a plate uncovers it up to the other end, and leaves a sliver apart', () => {
  const sized = (half: number, w: number, h: number) =>
    drawn([
      { kind: 'slot', id: 'slot', sizes: [3.19, 6.25, 0.54, half, 5.94] },
      { kind: 'rect', id: 'plate', sizes: [12.78, -14.27, w, h] },
    ]);
  const first = sized(22.7, 31.93, 54.84);
  const { regions } = arrange(first);
  const end = regions.findIndex(region => regionHas(region, [-4.36, 0.84]));
  const pick: ProfilePick = { profiles: [end], profilePts: [regions[end].pt], profileV: 2 };
  expect(build(first, pick).isLost).toBe(false);
  expect(build(sized(24.25, 70.82, 23.37), pick).isLost).toBe(true);
});

test('the area around a mark stays picked, with all its pieces and nothing else', () => {
  withBlockLetters();
  const wrong: string[] = [];
  const lost: string[] = [];
  let changes = 0;
  for (let seed = FROM + 1; seed <= FROM + SKETCHES; seed++) {
    const d = dice(seed + 5000);
    const first = dense(d);
    const marked = markIn(first, d);
    if (!marked) continue;
    const { mark, area, pick, own } = marked;
    const place = placeOf(mark, first);
    build(drawn(first), pick);
    /** What is wrong with the areas that are found around the mark. */
    const check = (
      entities: SketchEntity[],
      { found }: ReturnType<typeof build>,
      outlines = own,
    ): string | undefined => {
      const around = [...groupBy(entities, ({ id }) => outlineOf(id))].filter(([id]) => outlines.has(id));
      const isStrange = (p: Vec2) =>
        around.some(([, outline]) => sideOf(p, outline) !== sideOf(mark, outline));
      if (!found.some(region => regionHas(region, mark))) return 'without the mark';
      return found.some(({ pt }) => isStrange(pt!)) ? 'with a neighbour' : undefined;
    };
    let now = first;
    for (let step = 0; step < 4; step++) {
      const tries = Array.from({ length: 60 }, () => withLongLines(resized(now, d)));
      const isFree = (sizes: Shape[]) =>
        WAY.every(t => isKept(place, placeOf(mark, between(first, sizes, t))));
      now = tries.find(isFree) ?? first;
      changes++;
      const entities = drawn(now);
      const where = `sketch ${seed}, change ${step}`;
      const kept = build(entities, pick);
      if (kept.isLost) {
        // It may have opened.
        if (arrange(entities).regions.some(region => regionHas(region, mark))) lost.push(where);
        continue;
      }
      if (build(entities, structuredClone(pick)).found.length !== kept.found.length)
        wrong.push(`${where}: others when it is built again`);
      const fault = check(entities, kept);
      if (fault) wrong.push(`${where}: ${fault}`);

      const isAsLarge = (edited: SketchEntity[]) =>
        Math.abs(build(edited, structuredClone(pick)).size - kept.size) < 1e-4 * kept.size;
      const [a, b] = [polar(mark, 300, step), polar(mark, -300, step + d.next())];
      if (!isAsLarge([...entities, { id: 'new', t: 'line', a, b }])) wrong.push(`${where}: a line across`);
      const old = d.pick([...own]);
      const isOld = ({ id }: SketchEntity) => outlineOf(id) === old;
      if (!isAsLarge(entities.map(e => (isOld(e) ? { ...e, id: `new${e.id}` } : e))))
        wrong.push(`${where}: ${old} drawn anew`);
      const rest = entities.filter(e => !isOld(e));
      const without = build(rest, structuredClone(pick));
      // Around the end of a wall that now ends in the open, both its sides are one area.
      const closed = new Set([...own].filter(id => !id.includes('-')));
      const left = !without.isLost && check(rest, without, closed);
      if (left) wrong.push(`${where}: ${left} when ${old} is gone`);
    }
    const back = build(drawn(first), pick);
    if (back.isLost || Math.abs(back.size - area) > 1e-6) wrong.push(`sketch ${seed}, back`);
  }
  console.info({ changes, lost: lost.length, wrong: wrong.length }, lost.join(' · '), wrong);
  expect(wrong).toEqual([]);
  expect(lost.length).toBeLessThan(0.03 * changes + 2);
});
