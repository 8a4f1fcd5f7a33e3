// What the sides of a wall are called that stands beside lines: after the line that each runs along, and the side of it.
// So they stay what they are when other lines are drawn anew, and when the wall is made to the other side.
import { add, cross, dist, dot, near3, norm, onSegment, scale, sub, type Vec3 } from '../../../base/vec';
import { buildChains } from '../../sketchcore';
import { distanceTo, edgesOf, pointsOnEdge, tangentAt } from '../occt';
import { toWorld } from '../planes';
import type { BuiltSketch, KernelShape } from '../types';
import { callByCurves, MOST } from './side-names';

/** In the direction in which it was drawn, whatever that of the outline is. */
export interface Line {
  name: string;
  pts: Vec3[];
}

/** None where a wall may run along something else. */
export const linesOf = ({ feature: { entities }, plane }: BuiltSketch): Line[] =>
  entities.some(({ t }) => t === 'text' || t === 'curve3')
    ? []
    : entities.flatMap(entity =>
        buildChains([entity]).map(({ pts }) => ({ name: entity.id, pts: pts.map(p => toWorld(plane, p)) })),
      );

/** `section` is the flat face that the solid stands on, `up` from there. */
export function callByLines(
  solid: KernelShape,
  section: KernelShape,
  up: Vec3,
  lines: readonly Line[],
): KernelShape {
  const edges = edgesOf(section);
  if (!lines.length || edges.length > MOST) return solid;
  const places = edges.map(edge => placeBeside(section, edge, up, lines));
  const names = places.map(({ name, along }, i) => {
    const before = places.filter(
      (one, k) => one.name === name && (one.along < along || (one.along === along && k < i)),
    );
    return before.length ? `${name}.${before.length}` : name;
  });
  return callByCurves(solid, section, names);
}

/** Left or right of the line that it runs along, or around the start or end of that; and how far along there. */
function placeBeside(section: KernelShape, edge: KernelShape, up: Vec3, lines: readonly Line[]) {
  const [before, middle, after] = pointsOnEdge(edge, [0.25, 0.5, 0.75]);
  const across = norm(cross(up, tangentAt(edge, 0.5)));
  const isOut = distanceTo(section, add(middle, scale(across, STEP))) > STEP / 2;
  const out = scale(across, isOut ? 1 : -1);
  // The wall may begin above its lines.
  const height = dot(sub(middle, lines[0].pts[0]), up);
  const [p, ...ends] = [middle, before, after].map(q => sub(q, scale(up, height)));
  // Its middle may lie where another line crosses.
  const gaps = lines.map(({ pts }) => Math.max(...ends.map(q => nearestOn(pts, q).gap)));
  const least = Math.min(...gaps);
  const { name, pts } = lines[gaps.findIndex(gap => gap < least + 1e-6)];
  const { i, foot } = nearestOn(pts, p);
  const way = norm(sub(pts[i + 1], pts[i]));
  const left = cross(up, way);
  const lean = dot(out, left);
  const isTip =
    !near3(pts[0], pts.at(-1)!, STEP) && [pts[0], pts.at(-1)!].some(end => near3(end, foot, STEP));
  if (Math.abs(lean) < 0.5 || (isTip && Math.abs(dot(sub(p, foot), way)) > STEP))
    return { name: `${name}/${dot(out, way) > 0 ? 'end' : 'start'}`, along: -dot(sub(p, foot), left) };
  const along = pts.slice(1, i + 1).reduce((sum, q, k) => sum + dist(q, pts[k]), dist(foot, pts[i]));
  return { name: `${name}/${lean > 0 ? 'left' : 'right'}`, along };
}
const STEP = 1e-3;

function nearestOn(pts: readonly Vec3[], p: Vec3): { gap: number; i: number; foot: Vec3 } {
  const feet = pts.slice(1).map((q, i) => onSegment(p, pts[i], q));
  const gaps = feet.map(foot => dist(p, foot));
  const i = gaps.indexOf(Math.min(...gaps));
  return { gap: gaps[i], i, foot: feet[i] };
}
