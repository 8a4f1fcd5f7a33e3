// Two walls in one place cannot be made, neither of the folded sheet nor of its blank.
import { warn } from '../../kernel/evaluation';
import { area, attempt, bboxOverlap, common, solidsOf, volOf } from '../../kernel/occt';
import type { KernelShape } from '../../kernel/types';
import { localBox, wallSolids } from '../bend-solids';
import { besideOnBlank, standsOn } from '../corner-notch';
import { inFrame, ofFrame } from '../fold-maps';
import { volumeOfAll } from './removed';
import type { BendRecord } from '../types';

const LIES_IN = 'Lies in ';
export const tellsWhatItLiesIn = (text: string): boolean => text.startsWith(LIES_IN);

/** `other` is missing where it is the sheet itself. */
function say(wall: BendRecord, other: BendRecord | undefined, onBlank: boolean): void {
  const what = !other
    ? 'the sheet'
    : other.id === wall.id
      ? 'the wall beside it'
      : (other.name ?? 'another wall');
  warn(
    onBlank
      ? `${LIES_IN}${what} on the blank, which cannot be cut like that — make one of them shorter or narrower`
      : `${LIES_IN}${what} — make one of them shorter, or leave room at its end with Width Extents: Offset`,
  );
}

/** Cubic millimetres. Volumes of sheets with free forms are sure to some millionths only. */
const ANY = 1e-3;
const sure = (sheet: KernelShape) => 0.02 + 4e-6 * volOf(sheet);

/** `united` is the sheet with the new wall: what is lost lay in both. */
export function sayWhatItLiesIn(
  sheet: KernelShape,
  wall: BendRecord,
  united: KernelShape,
  others: BendRecord[],
) {
  const solids = wallSolids(wall);
  const lost = solids.reduce((sum, solid) => sum + volOf(solid), volOf(sheet)) - volOf(united);
  const joined = wall.flat ? joinedOnBlank(sheet, wall, others) : [];
  if (!(lost > ANY) && !joined.length) return;
  const shared = [
    ...joined,
    ...solids.flatMap(solid => attempt(() => solidsOf(common(sheet, [solid]))) ?? []),
  ];
  if (!(lost > sure(united)) && volumeOfAll(shared) < ANY) return;
  const holds = (other: BendRecord) =>
    shared.some(piece => volOf(common(piece, wallSolids(other))) > 0.5 * volOf(piece));
  const found = others.find(other => other.body === wall.body && other.BA > 0 && attempt(() => holds(other)));
  say(wall, found, !!wall.flat);
}

/** What a flat wall shares with those beside it, however little: strips that touch are cut as one. */
function joinedOnBlank(sheet: KernelShape, wall: BendRecord, others: BendRecord[]): readonly KernelShape[] {
  const [TOUCH, MARGIN] = [0.01, 0.05];
  const { a, b, xc, BA, leg } = wall;
  const [x0, x1] = [xc + MARGIN, xc + BA + leg + TOUCH];
  const isNear = (other: BendRecord) => {
    const ends = [other.xc, other.xc + other.BA + other.leg];
    const corners = ends.flatMap(x => [other.a, other.b].map(s => ofFrame(wall, inFrame(other, [x, 0, s]))));
    const [xs, , ss] = [0, 1, 2].map(axis => corners.map(corner => corner[axis]));
    return (
      Math.min(...xs) < x1 &&
      Math.max(...xs) > x0 &&
      Math.min(...ss) < b + TOUCH &&
      Math.max(...ss) > a - TOUCH
    );
  };
  if (!besideOnBlank(wall, others).some(isNear)) return [];
  const wide = { ...wall, a: a - TOUCH, b: b + TOUCH, leg: leg + TOUCH };
  const strips = wallSolids(wide).map(solid => common(solid, [localBox(wide, x0, x1, wide.a, wide.b)]));
  return strips
    .flatMap(strip => attempt(() => solidsOf(common(sheet, [strip]))) ?? [])
    .filter(piece => volOf(piece) > ANY);
}

/** Of a wall that is still to be made on a folded sheet: what it would lie in once both are flat. */
export function sayWhatItLiesInOnBlank(sheet: KernelShape, wall: BendRecord, others: BendRecord[]): void {
  const strips = wallSolids({ ...wall, flat: true });
  const isIn = (one: KernelShape) =>
    strips.some(strip => bboxOverlap(strip, one, -1e-3) && volOf(common(strip, [one])) > 0.01);
  const found = besideOnBlank(wall, others).find(other => wallSolids(other).some(isIn));
  if (found || reachesOver(sheet, wall)) say(wall, found, true);
}

/** Whether the flat part that a wall stands on goes on across a gap, within the reach of the wall. */
function reachesOver(sheet: KernelShape, wall: BendRecord): boolean {
  const { a, b, xc, BA, leg } = wall;
  const [MARGIN, end] = [0.05, xc + BA + leg];
  if (end < MARGIN) return false;
  const strip = localBox(wall, MARGIN, end, a + MARGIN, b - MARGIN);
  return standsOn(wall, sheet).some(
    face => bboxOverlap(face, strip, -1e-3) && area(common(face, [strip])) > 0.01,
  );
}
