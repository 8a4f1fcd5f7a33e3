// Curves that turn on their way shrink when their points go straight. These go in stages, about their own middle.
import { Sets } from '../../../base/sets';
import type { Vec2 } from '../../../base/vec';
import { add, dist, mul, segDist, sub } from '../../../base/vec2';
import { TOL } from '../areas/sources';

/** A curve as points, where they are at first and in the end. */
export interface Way {
  from: Vec2[];
  to: Vec2[];
}

/** In radians. A curve that turns by this much on a straight way is 2 % shorter in between. */
const STRAIGHT = 0.4;

/** The ways in stages, straight within each. Null where a curve that ends on another one turns away from it. */
export function stages<T extends Way>(all: T[]): T[][] | null {
  const groups = joined(all).map(group => ({ group, turn: turnOf(group) }));
  const most = Math.max(0, ...groups.map(({ turn }) => Math.abs(turn)));
  if (most <= STRAIGHT) return [all];
  const turning = groups.filter(({ turn }) => Math.abs(turn) > STRAIGHT);
  if (
    turning.some(({ group }) =>
      group.some(way =>
        isHeld(
          way,
          all.filter(other => !group.includes(other)),
        ),
      ),
    )
  )
    return null;
  const count = Math.ceil(most / STRAIGHT);
  const places = new Map<T, Vec2[][]>();
  for (const { group, turn } of groups) {
    const isStraight = Math.abs(turn) <= STRAIGHT;
    const [a, b] = isStraight
      ? [[0, 0] as Vec2, [0, 0] as Vec2]
      : [middleOf(group, 'from'), middleOf(group, 'to')];
    const angle = isStraight ? 0 : turn;
    for (const way of group) {
      const at = (part: number) =>
        way.from.map((p, i) => {
          const there = rotated(sub(way.to[i], b), -angle);
          return add(between(a, b, part), rotated(between(sub(p, a), there, part), part * angle));
        });
      places.set(way, [
        way.from,
        ...Array.from({ length: count - 1 }, (_, k) => at((k + 1) / count)),
        way.to,
      ]);
    }
  }
  return Array.from({ length: count }, (_, k) =>
    all.map(way => ({ ...way, from: places.get(way)![k], to: places.get(way)![k + 1] })),
  );
}

const between = (a: Vec2, b: Vec2, part: number): Vec2 => add(mul(a, 1 - part), mul(b, part));
const rotated = ([x, y]: Vec2, angle: number): Vec2 => {
  const [c, s] = [Math.cos(angle), Math.sin(angle)];
  return [c * x - s * y, s * x + c * y];
};

const endsOf = (pts: Vec2[]): Vec2[] => [pts[0], pts[pts.length - 1]];

/** Curves that are joined end to end turn as one. */
function joined<T extends Way>(all: T[]): T[][] {
  const sets = new Sets(all.length);
  const meet = (a: Vec2[], b: Vec2[]) => endsOf(a).some(p => endsOf(b).some(q => dist(p, q) < 2 * TOL));
  all.forEach((a, i) => {
    for (let k = 0; k < i; k++) if (meet(a.from, all[k].from) || meet(a.to, all[k].to)) sets.join(i, k);
  });
  const groups = new Map<number, T[]>();
  all.forEach((way, i) => {
    const root = sets.root(i);
    groups.set(root, [...(groups.get(root) ?? []), way]);
  });
  return [...groups.values()];
}

function middleOf(group: Way[], time: 'from' | 'to'): Vec2 {
  const pts = group.flatMap(way => way[time]);
  return mul(pts.reduce(add), 1 / pts.length);
}

/** The angle by which the points have turned about their middle. */
function turnOf(group: Way[]): number {
  const [a, b] = [middleOf(group, 'from'), middleOf(group, 'to')];
  let [x, y] = [0, 0];
  for (const { from, to } of group)
    from.forEach((p, i) => {
      const [u, v] = [sub(p, a), sub(to[i], b)];
      x += u[0] * v[0] + u[1] * v[1];
      y += u[0] * v[1] - u[1] * v[0];
    });
  return Math.atan2(y, x);
}

/** Whether an end of a curve lies on another one. */
const isHeld = (way: Way, others: Way[]): boolean =>
  (['from', 'to'] as const).some(time =>
    endsOf(way[time]).some(p =>
      others.some(other => other[time].some((b, i, pts) => i > 0 && segDist(p, pts[i - 1], b) < 2 * TOL)),
    ),
  );
