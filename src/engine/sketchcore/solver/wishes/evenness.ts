// An outline that is alike on both sides of its middle shall stay so: the tip of a gable over the middle of its floor,
// a slot in the middle of its block.
import type { Vec2 } from '../../../../base/vec';
import { entPt, pointKeys } from '../../points';
import type { SketchPointRef } from '../../types';
import { COST, type Wish } from './costs';
import type { Outline } from './outline';
import { inLevel } from './unchanged';

/** What was drawn evenly and then made tangent is off by a little. */
const SAME = 0.02;

const isNear = (p: number[], q: number[]) => Math.hypot(p[0] - q[0], p[1] - q[1]) < SAME;

/** From left to right, or upwards. `hold`: how firmly it stays about the origin. */
export function evennessOf({ ents, lines }: Outline, axis: number, hold: number): Wish[] {
  const solid = ents.filter(e => !e.cons);
  const points = solid.flatMap(e => pointKeys(e).map(k => ({ ref: { e: e.id, k }, p: entPt(e, k)! })));
  if (points.length < 3) return [];
  const along = points.map(({ p }) => p[axis]);
  const middle = (Math.min(...along) + Math.max(...along)) / 2;
  const mirror = (p: Vec2): number[] => p.map((v, k) => (k === axis ? 2 * middle - v : v));
  if (points.some(({ p }) => !points.some(other => isNear(other.p, mirror(p))))) return [];

  const across = lines.filter(
    ({ a, b }) => Math.abs((a[axis] + b[axis]) / 2 - middle) < SAME && !isLevel(a, b, axis),
  );
  const onMiddle = points
    .filter(({ p }, i) => Math.abs(p[axis] - middle) < SAME && !points.slice(0, i).some(q => isNear(q.p, p)))
    .map(({ ref }) => ref);
  const refs: SketchPointRef[] = [...across.map(({ id }) => ({ e: id, k: 'm' })), ...onMiddle];
  const [first, ...others] = refs;
  const tie = (one: SketchPointRef, other: SketchPointRef, cost: number): Wish => ({
    con: { id: '', t: inLevel(axis), refs: [one, other] },
    cost,
  });
  const isAboutOrigin = first && Math.abs(middle) < SAME;

  /** Where a level side ends, that one keeps the height: two blocks on a plate need not stay equally high. */
  const isCorner = (p: Vec2) =>
    points.every(
      q => !isNear(q.p, p) || lines.some(({ id, a, b }) => id === q.ref.e && !isLevel(a, b, 1 - axis)),
    );
  const levels = points.flatMap(({ ref, p }, i): Wish[] => {
    const other = points.slice(0, i).find(q => isNear(q.p, mirror(p)));
    const isPair = other && Math.abs(p[axis] - middle) > SAME && isCorner(p) && isCorner(other.p);
    return isPair
      ? [{ con: { id: '', t: inLevel(1 - axis), refs: [other.ref, ref] }, cost: COST.pairOfCorners }]
      : [];
  });

  const lengths = lines.flatMap((e, i): Wish[] => {
    const [a, b] = [e.a, e.b].map(mirror);
    const other = lines
      .slice(0, i)
      .find(one => (isNear(one.a, a) && isNear(one.b, b)) || (isNear(one.a, b) && isNear(one.b, a)));
    if (!other) return [];
    return [{ con: { id: '', t: 'equal', refs: [{ e: other.id }, { e: e.id }] }, cost: COST.equal }];
  });
  return [
    ...others.map(ref => tie(first, ref, COST.middle)),
    ...levels,
    ...lengths,
    ...(isAboutOrigin ? [tie({ e: 'O', k: 'p' }, first, COST.aboutOrigin * hold)] : []),
  ];
}

const isLevel = (a: Vec2, b: Vec2, axis: number) => Math.abs(a[axis] - b[axis]) < SAME;
