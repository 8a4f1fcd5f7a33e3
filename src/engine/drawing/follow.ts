// Keeps annotations on their edges. A new one takes hold of the edges under its points; when the model has
// changed, the points go where those edges went, and one whose edge is gone is marked as lost.
import type { Vec2 } from '../../base/vec';
import { add, dist, sub } from '../../base/vec2';
import { type Anchor, anchorAt, anchorsOf, findAgain, SAME } from './anchors';
import { angleBetween, edgeExtension, patternOf } from './constructions';
import type { Sheet } from './sheet';
import type { Annotation, DrawingView } from './types';

/** What its view showed when each was last looked after. */
const settled = new WeakMap<Annotation, string>();

/** They are changed in place. */
function pointsOf(a: Annotation): Vec2[] {
  switch (a.kind) {
    case 'linear':
    case 'aligned':
      return [a.p1, a.p2];
    case 'radius':
    case 'diameter':
    case 'mark':
      return [a.c];
    case 'ordinate':
      return [a.o, a.p];
    case 'angular':
    case 'edgeext':
      return a.arms ?? [];
    case 'centerline':
      return [a.a, a.b];
    case 'pattern':
      return a.cs;
    default:
      return a.at && !(a.kind === 'balloon' && a.body) ? [a.at] : [];
  }
}

const isRound = (a: Annotation): a is Annotation & { r: number } =>
  ['radius', 'diameter', 'mark', 'pattern'].includes(a.kind);

const isCorner = (sheet: Sheet, v: DrawingView, p: Vec2) => !!sheet.snapAt(sheet.toSheet(v, p), SAME, [v]);

export function followModel(sheet: Sheet): void {
  const { views, dims, marks, notes } = sheet.d;
  for (const v of views) {
    if (!v.detail) v.origin ??= sheet.view(v.parent)?.origin ?? sheet.centreOf(v);
    const sig = sheet.engine.sig(sheet.sight(v));
    const due = [...dims, ...marks, ...notes].filter(a => a.view === v.id && settled.get(a) !== sig);
    const anchors = due.length ? anchorsOf(sheet.bodies(v), sheet.frame(v)) : [];
    for (const a of due) {
      if (a.refs) follow(sheet, v, a, anchors);
      else takeHold(sheet, v, a, anchors);
      settled.set(a, sig);
    }
  }
}

/** A note may point anywhere on a face, and goes with the nearest edge. */
function takeHold(sheet: Sheet, v: DrawingView, a: Annotation, anchors: Anchor[]): void {
  a.refs = pointsOf(a).map(p => {
    const exact = anchorAt(anchors, p, isRound(a) ? a.r : undefined);
    if (exact) return structuredClone(exact.ref);
    if (!('at' in a) || !anchors.length) return isCorner(sheet, v, p) ? 'corner' : null;
    const nearest = anchors.reduce((best, one) => (dist(one.seen, p) < dist(best.seen, p) ? one : best));
    return { ...structuredClone(nearest.ref), off: sub(p, nearest.seen) };
  });
}

function follow(sheet: Sheet, v: DrawingView, a: Annotation, anchors: Anchor[]): void {
  const frame = sheet.frame(v);
  const points = pointsOf(a);
  const before = points.map(p => sheet.upright(v, p));
  delete a.lost;
  points.forEach((p, i) => {
    const ref = a.refs![i];
    if (!ref) return;
    const found = ref !== 'corner' && findAgain(anchors, ref, frame, isRound(a));
    if (found) {
      a.refs![i] = { ...structuredClone(found.ref), off: ref.off };
      Object.assign(p, add(found.seen, ref.off ?? [0, 0]));
      if (isRound(a)) a.r = found.ref.r!;
    } else if (ref !== 'corner' || !isCorner(sheet, v, p)) a.lost = true;
  });
  const after = points.map(p => sheet.upright(v, p));
  if (after.some((p, i) => dist(p, before[i]) > 1e-9)) carryAlong(sheet, v, a, before, after);
}

/** Lines and symbols keep their distance from the points, and what was worked out from those is so again. */
function carryAlong(sheet: Sheet, v: DrawingView, a: Annotation, before: Vec2[], after: Vec2[]): void {
  const shifted = (line: number, k: number) => {
    const outermost = line > before[0][k] ? Math.max : Math.min;
    return line + outermost(...after.map(p => p[k])) - outermost(...before.map(p => p[k]));
  };
  if (a.kind === 'linear') {
    if (a.offX != null) a.offX = shifted(a.offX, 0);
    if (a.offY != null) a.offY = shifted(a.offY, 1);
  } else if (a.kind === 'ordinate') {
    // The ordinates of one run end on one line, so all go with their origin.
    const [dx, dy] = sub(after[0], before[0]);
    if (a.offX != null) a.offX += dx;
    if (a.offY != null) a.offY += dy;
  } else if (a.kind === 'angular') Object.assign(a, angleBetween(a.arms!) ?? { lost: true });
  else if (a.kind === 'edgeext') Object.assign(a, edgeExtension(a.arms!) ?? { lost: true });
  else if (a.kind === 'pattern') Object.assign(a, patternOf(a.cs, a.r));
  else if ('at' in a) [a.x, a.y] = add([a.x, a.y], sub(sheet.turn(v, after[0]), sheet.turn(v, before[0])));
}
