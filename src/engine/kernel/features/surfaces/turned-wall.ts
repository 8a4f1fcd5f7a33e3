// The wall on one side of a sheet that was turned all the way round, such as a bowl. The kernel's own wall ends in
// rims that rise and fall; here the section is thickened in its plane and turned again, so that they are flat.
import { inSteps } from '../../../../base/numbers';
import { add, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import {
  attempt,
  axisOfFace,
  edgesOf,
  faceIn,
  facesOf,
  hashOf,
  isValid,
  line,
  normalAt,
  pointsOnEdge,
  revolve,
  rightWayOut,
  type RoundAxis,
  seamIds,
  splineThrough,
  surfaceType,
  wireOf,
} from '../../occt';
import type { KernelShape } from '../../types';

const STEPS = 60;

/** A line of the section, and the points that lie the wall's thickness beside it. */
interface Strand {
  edge: KernelShape;
  near: Vec3[];
  far: Vec3[];
}

/** Null for a sheet of another kind. `t` is negative for the other side. */
export function turnedWall(sheet: KernelShape, t: number): KernelShape | null {
  const faces = facesOf(sheet);
  const axis = axisOfFace(faces[0]);
  if (!axis || !faces.some(face => surfaceType(face) === 'REVOLUTION_SURFACE')) return null;
  return (
    attempt(() => {
      const strands = faces.map(face => strandOf(face, t));
      const row = strands.every(strand => !!strand) && inARow(strands);
      if (!row) return null;
      const beside = row.flatMap((strand, i) => (i ? strand.far.slice(1) : strand.far));
      const [start, end] = [row[0].near[0], row.at(-1)!.near.at(-1)!];
      // The skin of a ring has no rims.
      if (dist(start, end) < 1e-6) return null;
      const far = upToAxis(upToAxis(beside, start, axis).reverse(), end, axis).reverse();
      const outline = [
        ...row.map(({ edge }) => edge),
        line(end, far.at(-1)!),
        ...inRuns(far.toReversed()).map(points => splineThrough(points)),
        line(far[0], start),
      ];
      const solid = rightWayOut(revolve(faceIn(wireOf(outline)), axis.o, axis.d));
      return isValid(solid) ? solid : null;
    }) ?? null
  );
}

/** As many points to a spline as a strand has: over several of them the kernel measures the volume wrongly. */
const inRuns = (points: Vec3[]): Vec3[][] =>
  points.flatMap((_, i) => (i % STEPS || i === points.length - 1 ? [] : [points.slice(i, i + STEPS + 1)]));

/** Where the sheet begins on its axis, its other side does too. */
function upToAxis(points: Vec3[], start: Vec3, { o, d }: RoundAxis): Vec3[] {
  const outward = (p: Vec3) => sub(sub(p, o), scale(d, dot(sub(p, o), d)));
  if (len(outward(start)) > 1e-6) return points;
  const out = norm(outward(points[points.length >> 1]));
  const radius = (p: Vec3) => dot(outward(p), out);
  const rest = points.slice(points.findIndex(p => radius(p) > 1e-3));
  const [a, b] = rest;
  const tip = add(a, scale(sub(a, b), radius(a) / (radius(b) - radius(a))));
  return [sub(tip, outward(tip)), ...rest];
}

/** A face that closes around the axis does so along its section. */
function strandOf(face: KernelShape, t: number): Strand | null {
  const edge = edgesOf(face).find(one => seamIds(face).has(hashOf(one)));
  if (!edge) return null;
  const near = pointsOnEdge(edge, inSteps(STEPS));
  return { edge, near, far: near.map(p => add(p, scale(normalAt(face, p), t))) };
}

/** End to end, each turned the way of the row; null where they do not make one open line. */
function inARow(strands: Strand[]): Strand[] | null {
  const meet = (p: Vec3, q: Vec3) => dist(p, q) < 1e-6;
  const turned = ({ edge, near, far }: Strand): Strand => ({
    edge,
    near: near.toReversed(),
    far: far.toReversed(),
  });
  const both = strands.flatMap(strand => [strand, turned(strand)]);
  const first = both.find(
    ({ edge, near }) => !both.some(one => one.edge !== edge && meet(one.near.at(-1)!, near[0])),
  );
  const row = first ? [first] : [];
  for (let next: Strand | undefined = first; next; ) {
    const { edge, near }: Strand = next;
    next = both.find(one => one.edge !== edge && !row.includes(one) && meet(one.near[0], near.at(-1)!));
    if (next) row.push(next);
  }
  return row.length === strands.length ? row : null;
}
