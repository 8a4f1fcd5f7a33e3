// Which annotation or body lies under a place on the sheet.
import { boxOf } from '../../base/box2';
import { inSteps } from '../../base/numbers';
import { dot, type Vec2 } from '../../base/vec';
import { add, crs, dist, segDist, sub } from '../../base/vec2';
import { toView } from '../hlr';
import { dimensionPrims } from './compose/dimensions';
import { notePrims } from './compose/notes';
import { onText, Pen } from './compose/pen';
import type { ViewBody } from './lines/engine';
import { type Sheet, verticesOf } from './sheet';
import type { DrawingDimension, DrawingMark, DrawingNote, DrawingView, SheetPrimitive } from './types';

function drawn(draw: (pen: Pen) => void): SheetPrimitive[] {
  const pen = new Pen([], '', 'Text');
  draw(pen);
  return pen.prims;
}

const onAText = (prims: SheetPrimitive[], q: Vec2, margin: number) =>
  prims.some(prim => prim.t === 'text' && onText(prim, q, margin));

/** By its text; right on one text counts before being near another. */
export function dimAt(sheet: Sheet, q: Vec2): DrawingDimension | undefined {
  const all = sheet.d.dims.map(dim => {
    const v = sheet.view(dim.view);
    return v ? drawn(pen => dimensionPrims(sheet, v, dim, pen)) : [];
  });
  const within = (margin: number) => sheet.d.dims.find((_, i) => onAText(all[i], q, margin));
  return within(0.5) ?? within(2.5);
}

export function markAt(sheet: Sheet, q: Vec2): DrawingMark | undefined {
  return sheet.d.marks.find(mark => {
    const v = sheet.view(mark.view);
    if (!v) return false;
    const from = (p: Vec2) => dist(q, sheet.toSheet(v, p));
    const near = (a: Vec2, b: Vec2) => segDist(q, sheet.toSheet(v, a), sheet.toSheet(v, b)) < 2;
    if (mark.kind === 'mark') return from(mark.c) < Math.max(2, (mark.r * sheet.viewScale(v)) / 2);
    if (mark.kind === 'centerline') return near(mark.a, mark.b);
    if (mark.kind === 'edgeext') return near(mark.a, mark.x) || near(mark.b, mark.x);
    const { cs, row, bolt } = mark;
    const onCircle = bolt && Math.abs(from(bolt.c) - bolt.R * sheet.viewScale(v)) < 2;
    return cs.some(c => from(c) < 2) || (row && near(...row)) || onCircle;
  });
}

export function noteAt(sheet: Sheet, q: Vec2): DrawingNote | undefined {
  return sheet.d.notes.find(note => {
    const [x, y] = [q[0] - note.x, q[1] - note.y];
    if (note.kind === 'image') return x >= 0 && x <= note.w && y >= 0 && y <= note.h;
    if (Math.abs(y) < 3 && x >= -3 && x <= 8) return true;
    return onAText(
      drawn(pen => notePrims(sheet, note, pen, pen)),
      q,
      2,
    );
  });
}

/** How near to the viewer the triangles come over a point; -Infinity beside them. */
export function heightOver(p: Vec2, triangles: ArrayLike<number>, seen: Vec2[], heights: number[]): number {
  let most = -Infinity;
  for (let t = 0; t < triangles.length; t += 3) {
    const corners = [triangles[t], triangles[t + 1], triangles[t + 2]];
    const [a, b, c] = corners.map(i => sub(seen[i], p));
    const parts = [crs(b, c), crs(c, a), crs(a, b)];
    const area = parts[0] + parts[1] + parts[2];
    if (Math.abs(area) > 1e-9 && parts.every(part => part * area >= 0))
      most = Math.max(most, corners.reduce((sum, i, k) => sum + parts[k] * heights[i], 0) / area);
  }
  return most;
}

/** Millimetres on the sheet: a click on an outline may fall just beside it. */
const BESIDE = 0.5;
const AROUND: Vec2[] = [
  [0, 0],
  ...inSteps(8)
    .slice(1)
    .map((t): Vec2 => [BESIDE * Math.cos(2 * Math.PI * t), BESIDE * Math.sin(2 * Math.PI * t)]),
];

/** How near to the viewer a body comes at a point of the sheet and around it; null where it is out of reach. */
function reachAt(sheet: Sheet, v: DrawingView, body: ViewBody, q: Vec2) {
  const frame = sheet.frame(v);
  const points = AROUND.map(step => sheet.fromSheet(v, add(q, step)));
  const [x, y] = points[0];
  const vertices = verticesOf(body);
  const seen = vertices.map(p => toView(frame, p));
  const margin = BESIDE / sheet.viewScale(v);
  const [x0, y0, x1, y1] = boxOf(seen, margin);
  if (x < x0 || x > x1 || y < y0 || y > y1) return null;
  const heights = vertices.map(p => dot(p, frame.dir));
  const over = points.map(p => heightOver(p, body.meshData.triangles, seen, heights));
  return { body, area: (x1 - x0 - 2 * margin) * (y1 - y0 - 2 * margin), over };
}

export const liesOn = (sheet: Sheet, v: DrawingView, q: Vec2, key: string): boolean =>
  sheet
    .bodies(v)
    .some(body => body.key === key && reachAt(sheet, v, body, q)?.over.some(height => height > -Infinity));

/** The smallest of the bodies that are seen there, and of equal ones that in front; where hidden lines are drawn, that is all that lie there. */
export function bodyAt(sheet: Sheet, v: DrawingView, q: Vec2): ViewBody | undefined {
  const near = sheet.bodies(v).flatMap(body => reachAt(sheet, v, body, q) ?? []);
  const seeThrough = v.style !== 'visible';
  const shows = (height: number, i: number) =>
    height > -Infinity && (seeThrough || near.every(({ over }) => over[i] < height + 1e-3));
  const size = ({ area }: (typeof near)[0]) => Math.round(1000 * Math.log(Math.max(area, 1e-9)));
  near.sort((a, b) => size(a) - size(b) || Math.max(...b.over) - Math.max(...a.over));
  return (near.find(({ over }) => over.some(shows)) ?? near[0])?.body;
}
