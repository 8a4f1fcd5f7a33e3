// The wall on a sheet that was turned about an axis, such as a bowl: its section is thickened in its plane and turned
// again, so that rims are flat and corners meet.
import { inSteps, toDegrees } from '../../../../base/numbers';
import { add, cross, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import {
  arcThrough,
  type CurveType,
  curveType,
  axisOfFace,
  distanceTo,
  edgesOf,
  faceIn,
  facesOf,
  KernelFailure,
  line,
  normalAt,
  parameterRange,
  pointAt,
  pointsOnEdge,
  revolve,
  rightWayOut,
  type RoundAxis,
  splineThrough,
  tangentPlane,
  wireOf,
} from '../../occt';
import type { KernelShape } from '../../types';

const STEPS = 60;
const NEAR = 1e-6;

/** A line of the section, with the normals of the sheet along it. */
interface Strand {
  edge: KernelShape;
  kind: CurveType;
  points: Vec3[];
  normals: Vec3[];
}

/** Between two distances in front of the sheet. Fails for a sheet of another kind. */
export function turnedWall(sheet: KernelShape, range: readonly [number, number]): KernelShape {
  const faces = facesOf(sheet);
  const axis = axisOfFace(faces[0]);
  const row = axis && inARow(faces.map(face => strandOf(face, axis)));
  const ends = row && [row[0].points[0], row.at(-1)!.points.at(-1)!];
  // The skin of a ring has no rims.
  if (!ends || dist(ends[0], ends[1]) < NEAR)
    throw new KernelFailure('the sheet was not turned about an axis');
  const [near, far] = range.map(t => beside(row, t, axis));
  const outline = [
    ...near.edges,
    line(near.end, far.end),
    ...far.edges.toReversed(),
    line(far.start, near.start),
  ];
  const { u } = parameterRange(faces[0]);
  return rightWayOut(revolve(faceIn(wireOf(outline)), axis.o, axis.d, toDegrees(u[1] - u[0]) + 1e-9));
}

/** The section moved by a distance, its strands trimmed or drawn out to where they meet. */
function beside(row: Strand[], t: number, axis: RoundAxis): { edges: KernelShape[]; start: Vec3; end: Vec3 } {
  const [start, end] = [row[0].points[0], row.at(-1)!.points.at(-1)!];
  if (!t) return { edges: row.map(({ edge }) => edge), start, end };
  const lines = row.map(({ points, normals }) => points.map((p, i) => add(p, scale(normals[i], t))));
  for (let i = 1; i < lines.length; i++) [lines[i - 1], lines[i]] = joinedAt(lines[i - 1], lines[i]);
  lines[0] = upToAxis(lines[0], start, axis);
  lines.push(upToAxis(lines.pop()!.reverse(), end, axis).reverse());
  const edges = lines.map((points, i) => drawn(points, row[i].kind));
  return { edges, start: lines[0][0], end: lines.at(-1)!.at(-1)! };
}

const drawn = (points: Vec3[], kind: CurveType): KernelShape =>
  kind === 'LINE'
    ? line(points[0], points.at(-1)!)
    : kind === 'CIRCLE'
      ? arcThrough(points[0], points[points.length >> 1], points.at(-1)!)
      : splineThrough(points);

function joinedAt(a: Vec3[], b: Vec3[]): [Vec3[], Vec3[]] {
  if (dist(a.at(-1)!, b[0]) < NEAR) return [a, [a.at(-1)!, ...b.slice(1)]];
  // An inner corner cuts both short; at an outer one they go on straight.
  for (let i = a.length - 2; i >= 0; i--)
    for (let k = 1; k < b.length; k++) {
      const p = crossing(a[i], a[i + 1], b[k - 1], b[k], 0);
      if (p)
        return [
          [...a.slice(0, i + 1), p],
          [p, ...b.slice(k)],
        ];
    }
  const p = crossing(a.at(-2)!, a.at(-1)!, b[1], b[0], 1);
  if (!p) throw new KernelFailure('the sides of the wall do not meet');
  return [
    [...a, p],
    [p, ...b],
  ];
}

/** Within both stretches, or beyond both where `beyond` is 1. */
function crossing(a: Vec3, b: Vec3, c: Vec3, d: Vec3, beyond: 0 | 1): Vec3 | null {
  const [u, v] = [sub(b, a), sub(d, c)];
  const n = cross(u, v);
  const whole = dot(n, n);
  if (whole < 1e-12 * dot(u, u) * dot(v, v)) return null;
  const s = dot(cross(sub(c, a), v), n) / whole;
  const t = dot(cross(sub(c, a), u), n) / whole;
  const isIn = (x: number) => (beyond ? x >= 1 : x >= 0 && x <= 1);
  return isIn(s) && isIn(t) ? add(a, scale(u, s)) : null;
}

/** Where the sheet begins on its axis, its other side does too. */
function upToAxis(points: Vec3[], start: Vec3, { o, d }: RoundAxis): Vec3[] {
  const outward = (p: Vec3) => sub(sub(p, o), scale(d, dot(sub(p, o), d)));
  if (len(outward(start)) > NEAR) return points;
  const out = norm(outward(points[points.length >> 1]));
  const radius = (p: Vec3) => dot(outward(p), out);
  // Points that lie much closer to each other than the others would make a spline swing.
  const room = 0.4 * dist(points[0], points[1]);
  const rest = points.slice(points.findIndex(p => radius(p) > room));
  const [a, b] = rest;
  const tip = add(a, scale(sub(a, b), radius(a) / (radius(b) - radius(a))));
  return [sub(tip, outward(tip)), ...rest];
}

/** The edge at which the face begins to turn. */
function strandOf(face: KernelShape, axis: RoundAxis): Strand | null {
  const own = axisOfFace(face);
  if (!own || len(cross(own.d, axis.d)) > NEAR || len(cross(sub(own.o, axis.o), axis.d)) > NEAR) return null;
  const { u, v } = parameterRange(face);
  const middle = pointAt(face, u[0], (v[0] + v[1]) / 2);
  const edge = edgesOf(face).find(one => distanceTo(one, middle) < NEAR);
  if (!edge) return null;
  const ways = inSteps(STEPS);
  const points = pointsOnEdge(edge, ways);
  // The face mostly has the edge's own parameters, and to look for those of each point takes long.
  const planes = [v, [v[1], v[0]]]
    .map(([from, to]) => ways.map(t => tangentPlane(face, u[0], from + t * (to - from))))
    .find(row => row.every(({ o }, i) => dist(o, points[i]) < NEAR));
  const normals = planes ? planes.map(({ n }) => n) : points.map(p => normalAt(face, p));
  return { edge, kind: curveType(edge), points, normals };
}

/** End to end, each turned the way of the row; null where they do not make one open line. */
function inARow(strands: (Strand | null)[]): Strand[] | null {
  const meet = (p: Vec3, q: Vec3) => dist(p, q) < NEAR;
  const both = strands.flatMap(strand =>
    strand
      ? [strand, { ...strand, points: strand.points.toReversed(), normals: strand.normals.toReversed() }]
      : [],
  );
  const first = both.find(
    ({ edge, points }) => !both.some(one => one.edge !== edge && meet(one.points.at(-1)!, points[0])),
  );
  const row = first ? [first] : [];
  for (let next: Strand | undefined = first; next; ) {
    const { edge, points }: Strand = next;
    next = both.find(one => one.edge !== edge && !row.includes(one) && meet(one.points[0], points.at(-1)!));
    if (next) row.push(next);
  }
  return row.length === strands.length ? row : null;
}
