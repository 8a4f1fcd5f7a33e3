// Where a bend begins inside the edge of its sheet, its end lies against what is beside it there: the bend
// round the corner, or the rest of the sheet. Laid flat the two would hang together, and nobody could fold
// the blank. So the bend is notched at that end; the wall behind it keeps its width.
import { roundTo } from '../../base/numbers';
import { dot } from '../../base/vec';
import { warn } from '../kernel/evaluation';
import { bboxOverlap, common, distanceTo, isFlatFace, volOf } from '../kernel/occt';
import { facesNear } from '../kernel/picks';
import type { KernelShape } from '../kernel/types';
import { localBox, wallSolids } from './bend-solids';
import { rangeAlong } from './extent';
import { inFrame, ofFrame } from './fold-maps';
import type { BendRecord } from './types';

/** Beside the end of a bend; a neighbouring one has not yet left the plane of the sheet there. */
const BESIDE = 0.005;
const ON_SKIN = 0.002;
/** What is cut from a wall that would just touch the neighbouring strip. */
const KERF = 0.1;

const isSheet = (sheet: KernelShape, bend: BendRecord, x: number, s: number): boolean =>
  !facesNear(sheet, inFrame(bend, [x, 0, s]), ON_SKIN).next().done;

const shares = (a: KernelShape, b: KernelShape): boolean =>
  bboxOverlap(a, b, -1e-3) && volOf(common(a, [b])) > 1e-3;

/** The flat face that a bend stands on. */
export const standsOn = (bend: BendRecord, sheet: KernelShape): KernelShape[] =>
  [...facesNear(sheet, inFrame(bend, [-0.01, 0, (bend.a + bend.b) / 2]), 1e-3)].filter(face =>
    isFlatFace(face),
  );

/** What of these walls reaches into a part of the sheet that is to be cut away for a bend. */
export const wallsInTheWay = (others: BendRecord[], room: KernelShape): KernelShape[] =>
  others.flatMap(wallSolids).filter(wall => shares(wall, room));

/** The bends on the same flat part of a sheet, as they lie beside this one on the blank. */
export const besideOnBlank = (bend: BendRecord, others: BendRecord[]): BendRecord[] =>
  others
    .filter(({ body, BA, n, origin }) => {
      const y = ofFrame(bend, origin)[1];
      const isLevel =
        Math.abs(dot(n, bend.n)) > 1 - 1e-9 && Math.min(Math.abs(y), Math.abs(y + bend.t)) < 1e-3;
      return body === bend.body && BA > 0 && isLevel;
    })
    .map(other => ({ ...other, flat: true }));

/** The bend with the notches that it needs on a sheet, which does not have it yet. */
export function notched(
  bend: BendRecord,
  sheet: KernelShape,
  others: BendRecord[],
  width: number,
): BendRecord {
  const { a, b, edge = b, xc, BA, u } = bend;
  if (xc > -1e-6) return bend;
  const isHeld = (s: number) => [0.05, 0.35, 0.65, 0.95].some(share => isSheet(sheet, bend, xc * share, s));
  /** How far something reaches over either end; less than nothing where the end is free. */
  const reach = {
    a: a < 1e-6 && isHeld(-BESIDE) ? 0 : -1,
    b: b > edge - 1e-6 && isHeld(edge + BESIDE) ? 0 : -1,
  };
  const strip = localBox(bend, xc, 0, a, b);
  for (const wall of besideOnBlank(bend, others).flatMap(wallSolids)) {
    if (!shares(wall, strip)) continue;
    const [low, high] = rangeAlong(common(strip, [wall]), u).map(s => s - dot(bend.origin, u));
    if (low + high < a + b) reach.a = Math.max(reach.a, high - a);
    else reach.b = Math.max(reach.b, b - low);
  }
  if (reach.a < 0 && reach.b < 0) return bend;
  const cutAt = (end: number) => (end < 0 ? 0 : end + width);
  const notch = { a: cutAt(reach.a), b: cutAt(reach.b), length: -xc > BA - 1e-6 ? KERF - xc : BA };
  if (width > 1e-6 && b - a - notch.a - notch.b > width / 2) return { ...bend, notch };
  const why = width > 1e-6 ? `reliefs ${roundTo(width, 2)} mm wide do not fit` : 'its relief has no width';
  warn(`The blank hangs together beside this bend and cannot be folded there: ${why}`);
  return bend;
}

/** In an inner corner the blank has no room between a wall and the edge that goes on beside it. */
export function sayIfInCorner(bend: BendRecord, sheet: KernelShape): void {
  const { a, b, edge = b, BA, leg } = bend;
  const faces = standsOn(bend, sheet);
  const isBeside = (s: number) =>
    [BA / 2, BA + leg / 2].some(x =>
      faces.some(face => distanceTo(face, inFrame(bend, [x, 0, s])) < ON_SKIN),
    );
  if ((a < 1e-6 && isBeside(-BESIDE)) || (b > edge - 1e-6 && isBeside(edge + BESIDE)))
    warn(
      'The blank hangs together in the inner corner and cannot be folded there — leave room with Width Extents: Offset',
    );
}

/** A bend that begins farther inside its edge than the sheet reaches hangs on nothing. */
export function sayIfInTheAir(bend: BendRecord, sheet: KernelShape): void {
  const { a, b, xc } = bend;
  const isHeld = [0.5, 0.1, 0.9, 0.3, 0.7].some(k => isSheet(sheet, bend, xc - 0.02, a + (b - a) * k));
  if (xc < -1e-6 && !isHeld)
    warn(
      `The sheet ends before the bend, which begins ${roundTo(-xc, 2)} mm inside its edge — choose another Bend Position or a smaller radius`,
    );
}
