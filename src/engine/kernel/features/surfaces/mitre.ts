// A sheet beside another one with free-form faces, which meet in sharp corners: the kernel finds no way around those.
// The faces are fitted anew through points of their offsets, up to the line where two of them cross.
import { inSteps } from '../../../../base/numbers';
import { add, cross, dist, dot, len, mid, scale, sub, type Vec3 } from '../../../../base/vec';
import {
  distanceTo,
  edgesOf,
  faceThroughGrid,
  facesByEdge,
  facesOf,
  KernelFailure,
  normalAt,
  parameterRange,
  pointsOnEdge,
  sew,
  simpleOffset,
  tangentAt,
  tangentPlane,
} from '../../occt';
import type { KernelShape } from '../../types';

const ALONG = inSteps(20);

interface Place {
  o: Vec3;
  n: Vec3;
}
/** A place on a face, 0 to 1 across it between two opposite sides and 0 to 1 along these. */
type Spot = readonly [across: number, along: number];
type Patch = (spot: Spot) => Place;

/** Two twisted faces may run into each other smoothly in one place only. */
export const isSharp = (edge: KernelShape, [a, b]: readonly KernelShape[]): boolean =>
  !!b && pointsOnEdge(edge, [0.05, 0.5, 0.95]).some(p => dot(normalAt(a, p), normalAt(b, p)) < 0.9999);

/** `t` is the distance along the normal, negative for the other side. */
export function mitredSheet(sheet: KernelShape, t: number): KernelShape {
  const corners = [...facesByEdge(sheet)].filter(([edge, faces]) => isSharp(edge, faces));
  const patches = new Map<KernelShape, Patch>();
  for (const face of facesOf(sheet)) {
    const own = corners.filter(([, faces]) => faces.includes(face)).map(([edge]) => edge);
    if (own.length) patches.set(face, patchBetween(face, own));
  }
  const ridges = new Map(corners.map(([edge, [a, b]]) => [edge, ridgeAt(edge, patches.get(a)!, patches.get(b)!, t)])); // biome-ignore format: one line
  const moved = facesOf(sheet).map(face => {
    const patch = patches.get(face);
    if (!patch) return simpleOffset(face, t);
    const sides = [0, 1].map(across => {
      const edge = edgesOf(face).find(one => ridges.has(one) && liesOn(one, patch, across));
      const ridge = edge && ridges.get(edge)!;
      const [start] = ridge ? pointsOnEdge(edge, [0]) : [];
      const runsBack = start && dist(start, patch([across, 0]).o) > dist(start, patch([across, 1]).o);
      return runsBack ? ridge!.toReversed() : ridge;
    });
    return faceThroughGrid(gridBetween(patch, sides, t));
  });
  return sew(moved, 5e-3);
}

const liesOn = (edge: KernelShape, patch: Patch, across: number): boolean =>
  [0.2, 0.5, 0.8].every(along => distanceTo(edge, patch([across, along]).o) < 1e-3);

/** Only for a face that is all of its surface, with corners at no more than two opposite sides. */
function patchBetween(face: KernelShape, corners: readonly KernelShape[]): Patch {
  const { u, v } = parameterRange(face);
  const at = ([from, to]: [number, number], t: number) => from + (to - from) * t;
  const ways: Patch[] = [
    ([across, along]) => tangentPlane(face, at(u, across), at(v, along)),
    ([across, along]) => tangentPlane(face, at(u, along), at(v, across)),
  ];
  const patch = ways.find(
    way =>
      corners.every(edge => [0, 1].some(across => liesOn(edge, way, across))) &&
      [0, 1].every(side =>
        [0.3, 0.7].every(t => isRim(face, way([side, t]).o) && isRim(face, way([t, side]).o)),
      ),
  );
  if (!patch) throw new KernelFailure('the corners of this face are too many');
  return patch;
}

const isRim = (face: KernelShape, p: Vec3): boolean => edgesOf(face).some(edge => distanceTo(edge, p) < 1e-4);

const clamped = ([a, b]: Spot): Spot => [Math.min(1, Math.max(0, a)), Math.min(1, Math.max(0, b))];
const STEP = 1e-3;

/** The offset of a patch and its two directions. It goes on straight beyond the sides. */
function beside(patch: Patch, spot: Spot, t: number): { o: Vec3; n: Vec3; ways: [Vec3, Vec3] } {
  const on = clamped(spot);
  const place = ([a, b]: Spot) => {
    const { o, n } = patch([a, b]);
    return add(o, scale(n, t));
  };
  const [a, b] = on;
  const here = place(on);
  const [da, db] = [a > 0.5 ? -STEP : STEP, b > 0.5 ? -STEP : STEP];
  const ways: [Vec3, Vec3] = [
    scale(sub(place([a + da, b]), here), 1 / da),
    scale(sub(place([a, b + db]), here), 1 / db),
  ];
  const o = add(here, add(scale(ways[0], spot[0] - a), scale(ways[1], spot[1] - b)));
  return { o, n: patch(on).n, ways };
}

/** Where the offset of a patch comes nearest to a point. */
function footOn(patch: Patch, p: Vec3, t: number, from: Spot): Spot {
  let spot = from;
  for (let i = 0; i < 4; i++) {
    const { o, ways } = beside(patch, spot, t);
    const [a, b] = ways;
    const gap = sub(p, o);
    const [aa, ab, bb, ga, gb] = [dot(a, a), dot(a, b), dot(b, b), dot(gap, a), dot(gap, b)];
    const whole = aa * bb - ab * ab;
    spot = [spot[0] + (ga * bb - gb * ab) / whole, spot[1] + (gb * aa - ga * ab) / whole];
  }
  return spot;
}

/** Points on both offsets, each square to the edge. */
function ridgeAt(edge: KernelShape, one: Patch, other: Patch, t: number): Vec3[] {
  const spots = [one, other].map(
    patch => ([0, 1].find(across => liesOn(edge, patch, across)) ?? 0) as number,
  );
  return pointsOnEdge(edge, ALONG).map((e, i) => {
    const along = tangentAt(edge, ALONG[i]);
    const feet = [one, other].map((patch, k) => footOn(patch, e, 0, [spots[k], 0.5]));
    let p = e;
    for (let n = 0; n < 5; n++) {
      const planes = [one, other].map((patch, k) => {
        if (n) feet[k] = footOn(patch, p, t, feet[k]);
        return beside(patch, feet[k], t);
      });
      const [a, b] = planes;
      // Where the faces run into each other smoothly, their offsets do too.
      const isSmooth = len(cross(a.n, b.n)) < 0.02;
      p = isSmooth ? mid(a.o, b.o) : meeting([a, b, { o: e, n: along }]);
    }
    return p;
  });
}

/** The point in three planes. */
function meeting([a, b, c]: Place[]): Vec3 {
  const whole = dot(a.n, cross(b.n, c.n));
  const parts = [scale(cross(b.n, c.n), dot(a.o, a.n)), scale(cross(c.n, a.n), dot(b.o, b.n)), scale(cross(a.n, b.n), dot(c.o, c.n))]; // biome-ignore format: one line
  return scale(parts.reduce(add), 1 / whole);
}

/** From one side to the other, each a ridge or the offset of the side itself. */
function gridBetween(patch: Patch, sides: (Vec3[] | undefined)[], t: number): Vec3[][] {
  const ends = sides.map((ridge, across) =>
    ALONG.map((along, i): Spot => (ridge ? footOn(patch, ridge[i], t, [across, along]) : [across, along])),
  );
  if (ends[0].some(([across], i) => across >= ends[1][i][0] - 0.01))
    throw new KernelFailure('the wall leaves nothing of a face');
  return ALONG.map((_, i) =>
    ALONG.map((s, k) => {
      const side = [0, 20].indexOf(k);
      const ridge = sides[side];
      if (ridge) return ridge[i];
      const [a, b] = [ends[0][i], ends[1][i]];
      return beside(patch, [a[0] + s * (b[0] - a[0]), a[1] + s * (b[1] - a[1])], t).o;
    }),
  );
}
