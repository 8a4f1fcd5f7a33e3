// Single-precision corners lie a hair beside the flat sides that they bound. Here they are put right into them.
import { add, cross, dot, len, norm, scale, sub, type Vec3 } from '../../base/vec';
import { sidesOf } from './whole-sides';
import { type TriMesh, triangleCount, triNormal } from './mesh';

/** Farther apart, in millimetres, corners are no rounding errors: the side is slightly round. */
const OFF = 1e-3;
/** The sine below which two planes hardly tell where they meet. */
const ASKEW = 0.01;
/** The sine below which sides are meant to be parallel, or square to each other. */
const ASLANT = 1e-4;
/** So many of the largest sides give the directions. */
const LEADERS = 20;

interface Plane {
  n: Vec3;
  /** A point of it. */
  o: Vec3;
  area: number;
}

/** Null for a ball or a scan, which have next to no triangles in one plane. */
export function withExactSides(mesh: TriMesh): TriMesh | null {
  const { pos, idx } = mesh;
  const { gid, count } = sidesOf(mesh);
  if (count > 0.8 * triangleCount(mesh)) return null;
  const corner = (i: number): Vec3 => [pos[3 * i], pos[3 * i + 1], pos[3 * i + 2]];

  const sides: Vec3[][] = Array.from({ length: count }, () => []);
  const sums = sides.map((): Plane => ({ n: [0, 0, 0], o: [0, 0, 0], area: 0 }));
  gid.forEach((g, t) => {
    const corners = [0, 1, 2].map(k => corner(idx[3 * t + k]));
    const [x, y, z, area] = triNormal(pos, idx, t);
    const { n, o } = sums[g];
    sums[g] = {
      n: add(n, scale([x, y, z], area)),
      o: add(o, scale(corners.reduce(add), area / 3)),
      area: sums[g].area + area,
    };
    sides[g].push(...corners);
  });
  const planes = sums.map(({ n, o, area }, g): Plane | null => {
    const plane = { n: scale(n, 1 / len(n)), o: scale(o, 1 / area), area };
    return sides[g].length > 3 && holds(plane, sides[g]) ? plane : null;
  });
  makeSquare(planes, sides);

  const around = new Map<number, Set<Plane>>();
  idx.forEach((i, side) => {
    const plane = planes[gid[Math.floor(side / 3)]];
    if (plane) around.set(i, (around.get(i) ?? new Set()).add(plane));
  });
  const exact = pos.slice();
  for (const [i, meeting] of around) exact.set(putInto([...meeting], corner(i)), 3 * i);
  return { pos: exact, idx };
}

const holds = (plane: Pick<Plane, 'n' | 'o'>, corners: Vec3[]): boolean =>
  corners.every(p => Math.abs(gap(plane, p)) < OFF);

/** What grows out of a side then goes on level with the sides around it. */
function makeSquare(planes: (Plane | null)[], sides: Vec3[][]): void {
  const leaders: Vec3[] = [];
  const bySize = planes.flatMap((plane, g) => (plane ? { plane, corners: sides[g] } : []));
  for (const { plane, corners } of bySize.sort((one, other) => other.plane.area - one.plane.area)) {
    const n = ledBy(leaders, plane.n);
    if (holds({ n, o: plane.o }, corners)) plane.n = n;
    if (leaders.length < LEADERS && leaders.every(way => len(cross(way, n)) > ASLANT)) leaders.push(plane.n);
  }
}

function ledBy(leaders: Vec3[], n: Vec3): Vec3 {
  const along = leaders.find(way => len(cross(way, n)) < ASLANT);
  const square = leaders.filter(way => Math.abs(dot(way, n)) < ASLANT);
  const other = square.find(way => len(cross(way, square[0])) > ASKEW);
  if (!along && !square.length) return n;
  const way = along ?? (other ? cross(square[0], other) : sub(n, scale(square[0], dot(square[0], n))));
  return norm(dot(way, n) < 0 ? scale(way, -1) : way);
}

/** The nearest point that lies in the largest of the planes, and in two more where they meet in a corner. */
function putInto(planes: Plane[], p: Vec3): Vec3 {
  const [a, ...others] = planes.sort((one, other) => other.area - one.area);
  const b = others.find(({ n }) => len(cross(a.n, n)) > ASKEW);
  if (!b) return add(p, scale(a.n, gap(a, p)));
  const along = cross(a.n, b.n);
  const c = others.find(({ n }) => Math.abs(dot(along, n)) > ASKEW) ?? { n: along, o: p };
  const parts = [a, b, c].map((plane, i, all) => {
    const [next, last] = [all[(i + 1) % 3].n, all[(i + 2) % 3].n];
    return scale(cross(next, last), gap(plane, p));
  });
  return add(p, scale(parts.reduce(add), 1 / dot(along, c.n)));
}

const gap = ({ n, o }: Pick<Plane, 'n' | 'o'>, p: Vec3): number => dot(sub(o, p), n);
