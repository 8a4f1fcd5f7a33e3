// A sheet between two open profiles: a strip of straight rulings, developed triangle by triangle.
import { crossesItself } from '../../base/polygon';
import { add, cross, dist, dot, len, norm, scale, sub, type Vec2, type Vec3 } from '../../base/vec';
import * as V2 from '../../base/vec2';
import { sketchOf } from '../kernel/features/sketched/sketch-based';
import { attempt, extrude, loft, mergeFaces, polygonFace, polylineWire, volOf } from '../kernel/occt';
import { toLocal, toWorld } from '../kernel/planes';
import { chainPoints } from '../kernel/profiles';
import type { BodyRecord, BuiltSketch, KernelShape, PlaneFrame, RegenContext } from '../kernel/types';
import { isBuiltFlat, ruleOf, thicknessOf } from './context';
import { openChain } from './contour-flange';
import type { LoftedFlangeFields, Named } from './records';
import { addSheet } from './sheets';

export function makeLoftedFlange(
  f: Named & LoftedFlangeFields,
  bodies: BodyRecord[],
  sketches: Record<string, BuiltSketch>,
  ctx: RegenContext,
): void {
  const [first, second] = [f.sketch, f.sketch2].map(id =>
    sketchOf(sketches, id, 'Pick two profiles, each in its own sketch'),
  );
  if (first === second)
    throw new Error('The two profiles have to be in different sketches, on different planes');
  const from = chainPoints(first, openChain(first, f.entity));
  const to = chainPoints(second, openChain(second, f.entity2));
  const ends = (P: Vec3[]) => dist(from[0], P[0]) + dist(from[from.length - 1], P[P.length - 1]);
  const [A, B] = matchProfiles(from, ends(to) > ends(to.toReversed()) ? to.toReversed() : to);
  if (A.every((p, i) => dist(p, B[i]) < 1e-3)) throw new Error('The two profiles sit on top of each other');

  const t = thicknessOf(f, ruleOf(f, ctx));
  const width = f.flip ? -t : t;
  const shape = isBuiltFlat(f, ctx)
    ? extrude(blank(A, B, first.plane), scale(first.plane.n, width))
    : ruledSheet(A, B, first.plane, second.plane, width);
  addSheet(f, shape, t, bodies, ctx);
}

/** Two lists of one length. Unlike profiles are paired by how far along each a point lies, and keep every corner. */
function matchProfiles(A: Vec3[], B: Vec3[]): [Vec3[], Vec3[]] {
  if (A.length === B.length) return [A, B];
  const SAME = 1e-4;
  const [alongA, alongB] = [A, B].map(P => {
    let sum = 0;
    const lengths = P.map((p, i) => (sum += i ? dist(p, P[i - 1]) : 0));
    return lengths.map(length => length / sum);
  });
  const shares = [...alongA, ...alongB.filter(s => alongA.every(a => Math.abs(a - s) >= SAME))];
  shares.sort((a, b) => a - b);
  const sampled = (P: Vec3[], along: number[]) =>
    shares.map(share => {
      const i = along.findIndex(a => a > share - SAME);
      if (along[i] < share + SAME) return P[i];
      return add(P[i - 1], scale(sub(P[i], P[i - 1]), (share - along[i - 1]) / (along[i] - along[i - 1])));
    });
  return [sampled(A, alongA), sampled(B, alongB)];
}

/** The strip between two profiles laid out in the plane, with every edge as long as it was. */
function developStrip(A: Vec3[], B: Vec3[]): [Vec2[], Vec2[]] {
  const a: Vec2[] = [[0, 0]];
  const b: Vec2[] = [[dist(A[0], B[0]), 0]];
  for (let i = 1; i < A.length; i++) {
    const [stepA, stepB] = [dist(A[i], A[i - 1]), dist(B[i], B[i - 1])];
    a.push(stepA < 1e-9 ? a[i - 1] : apex(a[i - 1], b[i - 1], stepA, dist(A[i], B[i - 1])));
    b.push(stepB < 1e-9 ? b[i - 1] : apex(a[i], b[i - 1], dist(B[i], A[i]), stepB));
  }
  return [a, b];
}

/** The point at two distances from `p` and `q`, to the left of the way from one to the other. */
function apex(p: Vec2, q: Vec2, fromP: number, fromQ: number): Vec2 {
  const base = V2.dist(p, q);
  // Where the profiles begin in one point, any direction will do.
  if (base < 1e-9) return V2.add(p, [0, fromP]);
  const along = (fromP ** 2 - fromQ ** 2 + base ** 2) / (2 * base);
  const height = Math.sqrt(Math.max(0, fromP ** 2 - along ** 2));
  const d = V2.unit(V2.sub(q, p));
  return V2.add(p, V2.add(V2.mul(d, along), V2.mul(V2.perp(d), height)));
}

/** The developed strip in a plane, its first edge on the first stretch of `A`. */
function blank(A: Vec3[], B: Vec3[], plane: PlaneFrame): KernelShape {
  const [a, b] = developStrip(A, B);
  const start = toLocal(plane, A[0]);
  const was = V2.unit(a.find(p => V2.len(p) > 1e-6) ?? [0, 1]);
  const will = V2.unit(V2.sub(toLocal(plane, A[1]), start));
  const placed = [...a, ...b.toReversed()].map(p =>
    toWorld(
      plane,
      V2.add(start, V2.add(V2.mul(will, V2.dot(was, p)), V2.mul(V2.perp(will), V2.crs(was, p)))),
    ),
  );
  return mergeFaces(polygonFace(placed.filter((p, i) => dist(p, placed.at(i - 1)!) > 1e-6)));
}

function ruledSheet(
  A: Vec3[],
  B: Vec3[],
  planeA: PlaneFrame,
  planeB: PlaneFrame,
  width: number,
): KernelShape {
  const rulings = A.slice(1).map((p, j) => add(sub(B[j], A[j]), sub(B[j + 1], p)));
  const sections = [
    sectionOf(A, offsetProfile(A, rulings, planeA, width), planeA),
    sectionOf(B, offsetProfile(B, rulings, planeB, width), planeB),
  ];
  const solid = attempt(() => loft(sections.map(polylineWire), { ruled: true, matched: true }));
  if (!solid || !(volOf(solid) > 0)) throw new Error('Could not build the sheet between those two profiles');
  return solid;
}

function sectionOf(P: Vec3[], other: Vec3[], plane: PlaneFrame): Vec3[] {
  const outline = [...P, ...other.toReversed()];
  // Within a bend that is tighter than the sheet is thick, the other face runs backwards.
  const turnsBack = P.some((p, i) => i > 0 && dot(sub(p, P[i - 1]), sub(other[i], other[i - 1])) < -1e-9);
  if (turnsBack || crossesItself(outline.map(p => toLocal(plane, p))))
    throw new Error(
      'The sheet would run through itself — make it thinner, or lead the profile farther apart and with wider bends',
    );
  return [...outline, P[0]];
}

/** The other face of the sheet in the plane of a profile: farther off where the sheet leans. */
function offsetProfile(P: Vec3[], rulings: Vec3[], plane: PlaneFrame, width: number): Vec3[] {
  const lines = rulings.map((ruling, j) => {
    const d = norm(sub(P[j + 1], P[j]));
    const normal = norm(len(cross(d, ruling)) < 1e-9 ? cross(d, plane.n) : cross(d, ruling));
    const inPlane = sub(normal, scale(plane.n, dot(normal, plane.n)));
    if (len(inPlane) < 1e-6)
      throw new Error('The sheet would lie flat in the sketch plane here — move the profiles apart');
    return { d, by: scale(norm(inPlane), width / Math.max(0.2, len(inPlane))) };
  });
  return P.map((p, i) => {
    const [before, after] = [lines[i - 1] ?? lines[i], lines[i] ?? lines[i - 1]];
    const sine = dot(cross(before.d, after.d), plane.n);
    if (Math.abs(sine) < 1e-6) return add(p, scale(add(before.by, after.by), 0.5));
    const along = dot(cross(sub(after.by, before.by), after.d), plane.n) / sine;
    return add(add(p, before.by), scale(before.d, along));
  });
}
