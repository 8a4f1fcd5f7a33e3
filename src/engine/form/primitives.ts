// Cages to begin with. The order of their vertices and faces is fixed: scripts name faces by number.
import { add, cross, dot, norm, scale, squareTo, sub, type Vec3 } from '../../base/vec';
import { addVertex, type FormCage, meanOf, newCage } from './cage';
import { weldVerts } from './weld';

const ORIGIN: Vec3 = [0, 0, 0];
/**
 * A negative `n` gives an empty list, so `addBands` does nothing when there are no rings.
 */
const upTo = (n: number): number[] => Array.from({ length: n }, (_, i) => i);
/**
 * The full turn itself is left out: 4 gives 0, 90, 180 and 270 degrees. Closing the circle is left
 * to `addBands`.
 */
const anglesOf = (n: number): number[] => upTo(n).map(i => (i / n) * 2 * Math.PI);
const circle = (at: Vec3, r: number, z: number, n: number): Vec3[] =>
  anglesOf(n).map(a => add(at, [r * Math.cos(a), r * Math.sin(a), z]));

/** Appends the points and gives their indices, ring by ring. */
const addRings = (cage: FormCage, rings: readonly Vec3[][]): number[][] =>
  rings.map(ring => ring.map(p => addVertex(cage, [...p])));

/** Quads from each ring to the next. `around` closes each ring, `along` joins the last ring to the first. */
function addBands(cage: FormCage, rings: number[][], around: boolean, along = false): void {
  for (const k of upTo(along ? rings.length : rings.length - 1)) {
    // The remainder matters only with `along`, where the ring after the last is the first. Rings
    // must have equally many points, since one index serves both.
    const [low, high] = [rings[k], rings[(k + 1) % rings.length]];
    for (const i of upTo(around ? low.length : low.length - 1)) {
      const next = (i + 1) % low.length;
      // Faces look outwards where the rings run counter-clockwise seen from the last ring towards
      // the first.
      cage.faces.push([low[i], low[next], high[next], high[i]]);
    }
  }
}

/** Closes a ring with a fan: of quads where the ring is even, else of triangles. */
function addCap(cage: FormCage, centre: number, ring: number[], end: 'start' | 'end'): void {
  // An even ring takes two rim edges per face, so a ring of 4 gives 2 quads and a ring of 5 gives
  // 5 triangles.
  const step = ring.length % 2 ? 1 : 2;
  for (let i = 0; i < ring.length; i += step) {
    const rim = upTo(step + 1).map(k => ring[(i + k) % ring.length]);
    // The bands run forwards along the first ring and backwards along the last. Each cap must run
    // against them, so only the start cap is reversed.
    cage.faces.push([centre, ...(end === 'start' ? rim.reverse() : rim)]);
  }
}

/**
 * Fixes the numbering for its callers: vertices ring by ring and then the two cap centres, faces
 * band by band and then the start cap and the end cap. Caps belong only with `around`, since a fan
 * always goes the whole way round.
 */
function tube(points: readonly Vec3[][], around: boolean, caps?: [Vec3, Vec3], along = false): FormCage {
  const cage = newCage();
  const rings = addRings(cage, points);
  addBands(cage, rings, around, along);
  if (caps) {
    addCap(cage, addVertex(cage, [...caps[0]]), rings[0], 'start');
    addCap(cage, addVertex(cage, [...caps[1]]), rings.at(-1)!, 'end');
  }
  return cage;
}

/** Centred on `at` in X and Y, and standing on it. */
export function primBox(w: number, d: number, h: number, nx = 1, ny = 1, nz = 1, at = ORIGIN): FormCage {
  const cage = newCage();
  // Corners are shared by their grid indices and not by position, so neighbouring sides meet
  // without welding. Vertices are numbered in the order in which the quads first reach them.
  const known = new Map<string, number>();
  const vertex = ([i, j, k]: Vec3): number => {
    const key = `${i},${j},${k}`;
    const p: Vec3 = [at[0] - w / 2 + (w * i) / nx, at[1] - d / 2 + (d * j) / ny, at[2] + (h * k) / nz];
    if (!known.has(key)) known.set(key, addVertex(cage, p));
    return known.get(key)!;
  };
  // The face looks along the cross product of `u` and `v`. Y before X therefore looks down, and X
  // before Y looks up.
  const quad = (corner: Vec3, u: Vec3, v: Vec3) =>
    cage.faces.push([corner, add(corner, u), add(add(corner, u), v), add(corner, v)].map(vertex));
  const X: Vec3 = [1, 0, 0];
  const Y: Vec3 = [0, 1, 0];
  const Z: Vec3 = [0, 0, 1];
  // Base and top alternate cell by cell, so in a box of one cell the base is face 0 and the top is
  // face 1. The sides follow, first those square to Y, then those square to X.
  for (const i of upTo(nx))
    for (const j of upTo(ny)) {
      quad([i, j, 0], Y, X);
      quad([i, j, nz], X, Y);
    }
  for (const i of upTo(nx))
    for (const k of upTo(nz)) {
      quad([i, 0, k], X, Z);
      quad([i, ny, k], Z, X);
    }
  for (const j of upTo(ny))
    for (const k of upTo(nz)) {
      quad([0, j, k], Z, Y);
      quad([nx, j, k], Y, Z);
    }
  return cage;
}

/**
 * Rows run along X and follow each other along Y, so the faces look up.
 */
export function primPlane(w: number, d: number, nx = 4, ny = 4, at = ORIGIN): FormCage {
  const row = (j: number) =>
    upTo(nx + 1).map((i): Vec3 => [at[0] - w / 2 + (w * i) / nx, at[1] - d / 2 + (d * j) / ny, at[2]]);
  return tube(upTo(ny + 1).map(row), false);
}

export function primCylinder(dia: number, h: number, nAround = 8, nUp = 4, at = ORIGIN, capped = true) {
  const rings = upTo(nUp + 1).map(k => circle(at, dia / 2, (h * k) / nUp, nAround));
  return tube(rings, true, capped ? [at, add(at, [0, 0, h])] : undefined);
}

/**
 * The south pole is vertex 0 and the north pole the last. `nUp` must be at least 2, or there is no
 * ring to cap.
 */
export function primSphere(dia: number, nAround = 8, nUp = 6, at = ORIGIN): FormCage {
  const r = dia / 2;
  const cage = newCage();
  const south = addVertex(cage, add(at, [0, 0, -r]));
  // Angles from the south pole, without the poles themselves: `nUp` of 6 gives five rings, at 30
  // to 150 degrees.
  const polar = upTo(nUp - 1).map(k => ((k + 1) * Math.PI) / nUp);
  const rings = addRings(
    cage,
    polar.map(a => circle(at, r * Math.sin(a), -r * Math.cos(a), nAround)),
  );
  addCap(cage, south, rings[0], 'start');
  addBands(cage, rings, true);
  addCap(cage, addVertex(cage, add(at, [0, 0, r])), rings.at(-1)!, 'end');
  return cage;
}

export function primTorus(dia: number, tubeDia: number, nAround = 8, nTube = 6, at = ORIGIN): FormCage {
  const sections = anglesOf(nAround).map(a =>
    anglesOf(nTube).map(b => {
      // `dia` measures the circle through the middle of the tube, so 60 with a tube of 16 is 76
      // wide overall.
      const reach = dia / 2 + (tubeDia / 2) * Math.cos(b);
      return add(at, [reach * Math.cos(a), reach * Math.sin(a), (tubeDia / 2) * Math.sin(b)]);
    }),
  );
  const cage = tube(sections, true, undefined, true);
  // The sections run clockwise seen along the ring.
  cage.faces = cage.faces.map(([a, b, c, d]) => [a, d, c, b]);
  return cage;
}

/** A box pushed out onto a sphere: no poles. */
export function primQuadball(dia: number, n = 2, at = ORIGIN): FormCage {
  // `primBox` stands on its point, so it is lowered by half its height to have `at` in its middle.
  const cage = primBox(dia, dia, dia, n, n, n, add(at, [0, 0, -dia / 2]));
  cage.verts = cage.verts.map(p => add(at, scale(norm(sub(p, at)), dia / 2)));
  return cage;
}

/** The unit direction at each point of a path, from its neighbours. */
export function tangentsOf(path: readonly Vec3[], closed: boolean): Vec3[] {
  const n = path.length;
  // A closed path wraps round at its ends. An open one repeats its end point, so the tangent there
  // is the direction of the end segment alone.
  const point = (i: number) => path[closed ? (i + n) % n : Math.max(0, Math.min(n - 1, i))];
  return path.map((_, i) => norm(sub(point(i + 1), point(i - 1))));
}

export function primPipe(path: readonly Vec3[], dia: number, nAround = 6, closed = false): FormCage {
  if (path.length < 2) return newCage();
  const tangents = tangentsOf(path, closed);
  let u = squareTo(tangents[0]);
  const rings = tangents.map((t, i) => {
    // Carries the previous ring's direction on and takes out only its part along the new tangent.
    // Choosing a fresh direction at each point could twist the pipe between rings.
    u = norm(sub(u, scale(t, dot(u, t))));
    const v = cross(t, u);
    return anglesOf(nAround).map(a =>
      add(path[i], scale(add(scale(u, Math.cos(a)), scale(v, Math.sin(a))), dia / 2)),
    );
  });
  return tube(rings, true, closed ? undefined : [path[0], path.at(-1)!], closed);
}

/** Rodrigues' rotation of a vector about the unit vector `d`, by radians. */
export function rotated(w: Vec3, d: Vec3, angle: number): Vec3 {
  const cos = Math.cos(angle);
  // A quarter turn of 1,0,0 about Z leaves only the cross product, 0,1,0. The last term keeps the
  // part along `d` unchanged.
  return add(add(scale(w, cos), scale(cross(d, w), Math.sin(angle))), scale(d, dot(d, w) * (1 - cos)));
}

/** Points on the axis are welded, so the faces there are triangles. */
export function primRevolve(
  profile: readonly Vec3[],
  origin: Vec3,
  direction: Vec3,
  nAround = 8,
  closedProfile = false,
): FormCage {
  // `rotated` needs a unit vector; any other length would distort the profile.
  const d = norm(direction);
  const copies = anglesOf(nAround).map(a => profile.map(p => add(origin, rotated(sub(p, origin), d, a))));
  // Here a ring is one turned copy of the profile, so `along` closes the turn and `around` the
  // profile. Faces look away from the axis where the profile runs against `direction`. Three
  // points, two of them on the axis, in 6 copies make 18 vertices, welded to 8.
  return weldVerts(tube(copies, closedProfile, undefined, true), 1e-4);
}

export function ringsToCage(rings: readonly Vec3[][], ringClosed = true, cap = true): FormCage {
  // An open ring has no inside to close, and without rings there is no centre to take.
  const capped = cap && ringClosed && rings.length > 0;
  return tube(rings, ringClosed, capped ? [meanOf(rings[0]), meanOf(rings.at(-1)!)] : undefined);
}
