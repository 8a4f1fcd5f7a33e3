// For tests: folds a blank by its bend lines alone, as the workshop does, and compares it with the model.
import { roundTo, toDegrees } from '../../../base/numbers';
import {
  add,
  cross,
  type Mat4,
  m4I,
  m4Move,
  m4Mul,
  m4Rot,
  mid,
  norm,
  scale,
  sub,
  type Vec3,
} from '../../../base/vec';
import {
  bboxOverlap,
  common,
  cut,
  distanceTo,
  extrude,
  moved,
  polygonFace,
  solidsOf,
  volume,
} from '../../kernel/occt';
import type { KernelShape, RegenResult } from '../../kernel/types';

/** A bend line, and what is written beside it. */
interface Fold {
  a: Vec3;
  b: Vec3;
  /** To the side that it is bent to. */
  up: Vec3;
  /** Along the sheet, square to the line. */
  across: Vec3;
  degrees: number;
  R: number;
  /** How long the bend is in the flat. */
  BA: number;
}

function foldsOf({ bends, bendLines }: RegenResult, key: string): Fold[] {
  const own = bends.filter(({ body, BA }) => body === key && BA > 0);
  return bendLines
    .filter(({ body }) => body === key)
    .map(({ a, b }, i) => {
      const { n: up, theta, R, BA } = own[i];
      return { a, b, up, across: norm(cross(up, sub(b, a))), degrees: toDegrees(theta), R, BA };
    });
}

/** The part of the blank that is bent. */
function zoneOf({ a, b, up, across, BA }: Fold, t: number): KernelShape {
  const OVER = 0.01;
  const half = scale(across, BA / 2);
  const corners = [add(a, half), add(b, half), sub(b, half), sub(a, half)];
  return extrude(polygonFace(corners.map(p => add(p, scale(up, OVER)))), scale(up, -t - 2 * OVER));
}

/** The motion of what lies behind a bend line, to one side of it. */
function motionBehind({ a, b, up, across, degrees, R, BA }: Fold, side: number): Mat4 {
  const w = scale(across, side);
  const centre = add(sub(mid(a, b), scale(w, BA / 2)), scale(up, R));
  return m4Mul(m4Rot(degrees, centre, cross(w, up)), m4Move(scale(w, -BA)));
}

/** The pieces between the bends where folding takes them; null where a piece hangs on no bend line. */
function folded(pieces: readonly KernelShape[], folds: Fold[], t: number, first: KernelShape) {
  const beside = ({ a, b, up, across, BA }: Fold, side: number) => {
    const off = sub(scale(across, side * (BA / 2 + 0.02)), scale(up, t / 2));
    const points = [0.5, 0.1, 0.9, 0.3, 0.7].map(k => add(add(scale(a, 1 - k), scale(b, k)), off));
    return pieces.find(piece => points.some(p => distanceTo(piece, p) < 1e-6));
  };
  const ways = folds.flatMap(fold =>
    [1, -1].map(side => ({ fold, side, from: beside(fold, -side), to: beside(fold, side) })),
  );
  const places = new Map([[first, m4I()]]);
  for (const [piece, place] of places)
    for (const { fold, side, from, to } of ways)
      if (from === piece && to && !places.has(to)) places.set(to, m4Mul(place, motionBehind(fold, side)));
  return places.size === pieces.length ? pieces.map(piece => moved(piece, places.get(piece)!)) : null;
}

/** Why the blank of the first body does not fold to the model; nothing when it does, give or take some mm³. */
export function blankFault(model: RegenResult, blank: RegenResult, tolerance = 0.1): string | undefined {
  const [{ shape }, { shape: sheet, sm, key }] = [model.bodies[0], blank.bodies[0]];
  const folds = foldsOf(blank, key);
  if (!folds.length) return undefined;
  const zones = folds.map(fold => zoneOf(fold, sm!.t));
  const share = (a: KernelShape, b: KernelShape) => bboxOverlap(a, b) && volume(common(a, [b])) > tolerance;
  if (zones.some((one, i) => zones.slice(i + 1).some(other => share(one, other))))
    return 'bends in one place';
  const pieces = solidsOf(cut(sheet, zones));
  if (pieces.length !== folds.length + 1) return `${pieces.length} pieces for ${folds.length} bends`;

  const inModel = (piece: KernelShape) => volume(common(piece, [shape]));
  const stays = pieces.reduce((most, piece) => (inModel(piece) > inModel(most) + 1e-6 ? piece : most));
  const standing = folded(pieces, folds, sm!.t, stays);
  if (!standing) return 'a piece hangs on no bend line';

  const whole = volume(shape);
  const rest = volume(cut(shape, standing));
  const straight = pieces.reduce((sum, piece) => sum + volume(piece), 0);
  const bent = folds.reduce((sum, { degrees, R, BA }, i) => {
    const longer = (((degrees * Math.PI) / 180) * (R + sm!.t / 2)) / BA;
    return sum + volume(common(sheet, [zones[i]])) * longer;
  }, 0);
  const [beside, other] = [straight - (whole - rest), bent - rest].map(v => roundTo(v, 3));
  return Math.abs(beside) + Math.abs(other) > tolerance + 1e-7 * whole
    ? `${beside} mm³ of its walls and ${other} mm³ of its bends are not in the model`
    : undefined;
}
