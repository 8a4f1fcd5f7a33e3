// The picture of the sketch being edited, in layers that change at different times: a pointer move
// redraws the pointer's marks alone, a step of a drag what moves.
import { clearGroup } from '../../../app/display/groups';
import { displaySketches } from '../../../app/display/sketches';
import { markTool } from '../../../app/shell/toolbar/toolbar';
import { groupBy } from '../../../base/maps';
import type { Vec2 } from '../../../base/vec';
import { mul } from '../../../base/vec2';
import { endsToMark } from '../../../app/display/loose-ends';
import { arrange } from '../../../engine/arrange';
import type { SketchEntity, TiedPart } from '../../../engine/sketchcore';
import { isDimension } from '../dimensions/kinds';
import { gridTick } from '../grid';
import { updateLive } from '../live';
import type { SketchEditor } from '../sketch-editor';
import { allPoints, planeMatrix } from '../snap/hits';
import { C, CONFLICT } from '../colours';
import { dimGeom } from './dim-geometry';
import { dots } from '../../../app/display/dots';
import { coarser } from './curves';
import type { Sheet } from './layers';
import { casing, fat, fatLines, joined, mat, scaleDashes } from './lines';
import { fills, looseMarks } from './object';
import { drawPointer } from './pointer';

/** What the areas may take of a frame while something is dragged. */
const AREAS_MS = 6;

/** With `moving`, nothing else has changed since the last picture. */
export function render(s: SketchEditor, moving: TiedPart | null = null): void {
  const placing = s.A.mode === 'sketch' && s.tool === 'dimension' && s.pick.length > 0;
  globalThis.document?.body.classList.toggle('skplace', placing);
  if (s.A.mode !== 'sketch' || !s.plane) return;
  const { drawing } = s;
  if (moving && moving === drawing.moving) {
    drawStep(s, moving);
    return;
  }
  for (const layer of drawing.layers) {
    layer.matrixAutoUpdate = false;
    layer.matrix.copy(planeMatrix(s.plane));
    if (!layer.parent) s.root.add(layer);
  }
  drawing.moving = moving;
  drawAreas(s, drawing.store.update(s.ents));
  drawSheets(s);
  drawHover(s);
  drawPointer(s);
  gridTick(s, true);
  if (globalThis.document) markTool(s.tool);
}

/** A step of a drag. */
function drawStep(s: SketchEditor, moving: TiedPart): void {
  const { drawing } = s;
  if (s.opt.profile && drawing.areasMs <= AREAS_MS) drawAreas(s, drawing.store.update(s.ents));
  else {
    drawing.areas.visible = false;
    drawing.store.renew(moving.ents);
  }
  drawSheet(s, drawing.moved);
  drawHover(s);
  drawing.steps++;
}

export function clearDrawing(s: SketchEditor): void {
  clearGroup(s.root);
  for (const layer of s.drawing.layers) clearGroup(layer);
  s.drawing.store.clear();
  s.drawing.areasOf = '';
  s.drawing.moving = null;
  for (const sheet of [s.drawing.still, s.drawing.moved]) sheet.part = { ents: [], cons: [] };
}

function drawAreas(s: SketchEditor, shapes: string): void {
  const { areas } = s.drawing;
  const from = shapes + C.profile + s.marksEnds;
  const fresh = from === s.drawing.areasOf;
  // The areas of a large sketch would hold up a drag; they come back at its end.
  const late = !fresh && !!s.drawing.moving && s.drawing.areasMs > AREAS_MS;
  areas.visible = s.opt.profile && !late;
  if (!areas.visible || fresh) return;
  s.drawing.areasOf = from;
  const begun = performance.now();
  clearGroup(areas);
  try {
    const found = arrange(s.ents);
    for (const area of fills(found.regions, () => 0.22)) areas.add(area);
    if (s.marksEnds) areas.add(looseMarks(endsToMark(found, s.ents, s.editF?.id, s.cons)));
  } catch (error) {
    console.warn('The areas of the sketch are not shown:', error);
  }
  s.drawing.areasMs = performance.now() - begun;
}

/** Millimetres along an axis. In one piece it would show gaps when it ends far behind the camera. */
const STOPS = Array.from({ length: 24 }, (_, i) => 10_000 * 0.7 ** i);
const AXIS = [...STOPS.map(d => -d), ...STOPS.toReversed()];

function drawSheets(s: SketchEditor): void {
  const { still, moved, moving, labels } = s.drawing;
  const [ents, cons] = [new Set(moving?.ents), new Set(moving?.cons)];
  moved.part = moving ?? { ents: [], cons: [] };
  still.part = { ents: s.ents.filter(e => !ents.has(e)), cons: s.cons.filter(c => !cons.has(c)) };
  s.drawing.curvesPx = s.v.pixelSize();
  labels.clear();
  const axis = (along: Vec2) => AXIS.map(d => mul(along, d));
  // What is made first lies at the bottom.
  const axes = [fat(s, axis([1, 0]), C.axisX, 1.2), fat(s, axis([0, 1]), C.axisY, 1.2)];
  for (const sheet of [still, moved]) drawSheet(s, sheet);
  still.curves.add(...axes);
}

function drawSheet(s: SketchEditor, sheet: Sheet): void {
  drawCurves(s, sheet);
  drawPoints(s, sheet);
  drawDims(s, sheet);
}

/** Pixels. Shorter steps of a curve are put together: small circles of 72 would keep a computer without a graphics card busy. */
const FINE = 2.5;

/** What a curve is drawn with; nothing for one that came after the last picture. */
const linesOf = ({ drawing: { store, curvesPx } }: SketchEditor, e: SketchEntity): Vec2[][] =>
  store.get(e.id)?.lines.map(pts => coarser(pts, FINE * curvesPx)) ?? [];

function drawCurves(s: SketchEditor, { curves, part }: Sheet): void {
  clearGroup(curves);
  const looks = groupBy(part.ents, e => lookOf(s, e));
  const drawn = [...looks].map(([look, ents]) => ({ look, lines: ents.flatMap(e => linesOf(s, e)) }));
  if (s.A.result.bodies.length)
    curves.add(
      casing(
        s,
        drawn.flatMap(({ lines }) => lines),
      ),
    );
  for (const { look, lines } of drawn) curves.add(joined(lines, look));
  const frames = part.ents.flatMap(e => s.drawing.store.get(e.id)?.frame ?? []);
  curves.add(joined(frames, mat(s, C.cons, 0.9, true)));
}

function lookOf(s: SketchEditor, e: SketchEntity, lit = s.sel.has(e.id) ? C.sel : null) {
  const own = e.cons ? C.cons : e.proj ? C.proj : !s.free || s.free.has(e.id) ? C.line : C.fixed;
  return mat(s, lit ?? own, lit ? 2.4 : s.A.result.bodies.length ? 2 : 1.5, !!e.cons);
}

function drawPoints(s: SketchEditor, { points, part }: Sheet): void {
  clearGroup(points);
  const [, ...own] = allPoints(part);
  if (s.opt.points && own.length) points.add(dots(own, C.casing, 8, 6), dots(own, C.point, 5, 7));
}

/** Shows what lies under the pointer, and the points that are selected or picked. */
export function drawHover(s: SketchEditor): void {
  const { marked } = s.drawing;
  clearGroup(marked);
  const under = s.hoverKey && !s.sel.has(s.hoverKey) && s.E(s.hoverKey);
  if (under) marked.add(joined(linesOf(s, under), lookOf(s, under, C.hover)));
  const picked = s.pick.flatMap(({ pt }) => (pt ? `${pt.e}|${pt.k}` : []));
  const keys = [...s.sel, ...picked, s.hoverKey].filter(key => key?.includes('|'));
  if (!s.opt.points || !keys.length) return;
  const owners = new Set(keys.map(key => key!.split('|')[0]));
  const lit = allPoints({ ents: s.ents.filter(e => owners.has(e.id)) });
  marked.add(
    dots(
      lit.filter(({ ref }) => keys.includes(`${ref.e}|${ref.k}`)),
      C.sel,
      7,
      9,
    ),
  );
}

function drawDims(s: SketchEditor, { dims, part: { ents, cons } }: Sheet): void {
  const { labels } = s.drawing;
  clearGroup(dims);
  s.drawing.px = s.v.pixelSize();
  if (!s.opt.dims) return;
  const byId = new Map(ents.map(e => [e.id, e]));
  const lines: Vec2[][] = [];
  for (const dim of cons) {
    const measured = isDimension(dim) && dim.refs.flatMap(({ e }) => byId.get(e) ?? s.E(e) ?? []);
    const shape = measured && dimGeom(dim, measured, s.drawing.px);
    labels.delete(dim.id);
    if (!shape) continue;
    lines.push(...shape.lines);
    labels.set(dim.id, shape.label);
  }
  dims.add(fatLines(s, lines, s.conflict ? CONFLICT : C.dim, 1));
}

/** After a zoom: arrows, marks and dashes go back to their size on the screen. */
export function followZoom(s: SketchEditor): void {
  const { A, v, drawing } = s;
  const px = v.pixelSize();
  if (px !== drawing.dashPx) {
    drawing.dashPx = px;
    scaleDashes(s);
    v.requestRender();
  }
  if (A.mode === 'sketch' && px !== drawing.px) {
    // Curves that are drawn for another size are too coarse, or finer than can be seen.
    if (Math.abs(Math.log(px / drawing.curvesPx)) > 0.4) drawSheets(s);
    else for (const sheet of [drawing.still, drawing.moved]) drawDims(s, sheet);
    drawPointer(s);
    updateLive(s);
  } else if (A.skView.dims?.length && Math.abs(Math.log(px / drawing.px)) > 0.2) {
    drawing.px = px;
    displaySketches(); // anew as a whole, so only now and then
  }
}
