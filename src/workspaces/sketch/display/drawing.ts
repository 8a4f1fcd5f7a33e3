// The picture of the sketch being edited, in layers that change at different times: a pointer move
// redraws the pointer's marks alone, a hover only changes materials.
import { clearGroup } from '../../../app/display/groups';
import { displaySketches } from '../../../app/display/sketches';
import { markTool } from '../../../app/shell/toolbar/toolbar';
import type { Vec2 } from '../../../base/vec';
import { mul } from '../../../base/vec2';
import { arrange } from '../../../engine/arrange';
import type { SketchEntity } from '../../../engine/sketchcore';
import { isDimension } from '../dimensions/kinds';
import { gridTick } from '../grid';
import { updateLive } from '../live';
import type { SketchEditor } from '../sketch-editor';
import { allPoints, planeMatrix } from '../snap/hits';
import { C, CONFLICT } from '../colours';
import { dimGeom } from './dim-geometry';
import { dots } from '../../../app/display/dots';
import { casing, fat, fatLine, fatLines, mat, scaleDashes } from './lines';
import { fills } from './object';
import { drawPointer } from './pointer';

/** What the areas may take of a frame while something is dragged. */
const AREAS_MS = 6;

export function render(s: SketchEditor): void {
  const placing = s.A.mode === 'sketch' && s.tool === 'dimension' && s.pick.length > 0;
  globalThis.document?.body.classList.toggle('skplace', placing);
  if (s.A.mode !== 'sketch' || !s.plane) return;
  const { drawing } = s;
  for (const layer of drawing.layers) {
    layer.matrixAutoUpdate = false;
    layer.matrix.copy(planeMatrix(s.plane));
    if (!layer.parent) s.root.add(layer);
  }
  const shapes = drawing.store.update(s.ents);
  drawAreas(s, shapes);
  drawCurves(s);
  drawPoints(s);
  drawHover(s);
  drawDims(s);
  drawPointer(s);
  gridTick(s, true);
  if (globalThis.document) markTool(s.tool);
}

export function clearDrawing(s: SketchEditor): void {
  clearGroup(s.root);
  for (const layer of s.drawing.layers) clearGroup(layer);
  s.drawing.store.clear();
  s.drawing.areasOf = '';
}

function drawAreas(s: SketchEditor, shapes: string): void {
  const { areas } = s.drawing;
  const from = shapes + C.profile;
  const fresh = from === s.drawing.areasOf;
  // The areas of a large sketch would hold up a drag; they come back at its end.
  const late = !fresh && !!s.down?.drag && s.drawing.areasMs > AREAS_MS;
  areas.visible = s.opt.profile && !late;
  if (!areas.visible || fresh) return;
  s.drawing.areasOf = from;
  const begun = performance.now();
  clearGroup(areas);
  try {
    for (const area of fills(arrange(s.ents).regions, 'editing', () => 0.22)) areas.add(area);
  } catch (error) {
    console.warn('The areas of the sketch are not shown:', error);
  }
  s.drawing.areasMs = performance.now() - begun;
}

/** Millimetres along an axis. In one piece it would show gaps when it ends far behind the camera. */
const STOPS = Array.from({ length: 24 }, (_, i) => 10_000 * 0.7 ** i);
const AXIS = [...STOPS.map(d => -d), ...STOPS.toReversed()];

function drawCurves(s: SketchEditor): void {
  const { curves, store } = s.drawing;
  clearGroup(curves);
  const axis = (along: Vec2) => AXIS.map(d => mul(along, d));
  curves.add(fat(s, axis([1, 0]), C.axisX, 1.2), fat(s, axis([0, 1]), C.axisY, 1.2));
  for (const e of s.ents) {
    const { lines, frame } = store.get(e.id);
    for (const geometry of lines) {
      const line = fatLine(geometry, lookOf(s, e));
      Object.assign(line.userData, { ent: e.id, sk: 'editing', sharedGeo: true });
      curves.add(line);
      if (s.A.result.bodies.length) curves.add(casing(s, geometry));
    }
    if (!frame) continue;
    const line = fatLine(frame, mat(s, C.cons, 0.9, true));
    line.userData.sharedGeo = true;
    curves.add(line);
  }
}

function lookOf(s: SketchEditor, e: SketchEntity) {
  const lit = s.sel.has(e.id) ? C.sel : s.hoverKey === e.id ? C.hover : null;
  const own = e.cons ? C.cons : e.proj ? C.proj : !s.free || s.free.has(e.id) ? C.line : C.fixed;
  return mat(s, lit ?? own, lit ? 2.4 : s.A.result.bodies.length ? 2 : 1.5, !!e.cons);
}

function drawPoints(s: SketchEditor): void {
  const { points } = s.drawing;
  clearGroup(points);
  const [, ...own] = allPoints(s);
  if (s.opt.points) points.add(dots(own, C.casing, 8, 6), dots(own, C.point, 5, 7));
}

/** Shows what is selected or picked, and what lies under the pointer. */
export function drawHover(s: SketchEditor): void {
  const { curves, marked } = s.drawing;
  const ents = new Map(s.ents.map(e => [e.id, e]));
  for (const line of curves.children as any[]) {
    const e = ents.get(line.userData.ent);
    if (e) line.material = lookOf(s, e);
  }
  clearGroup(marked);
  const picked = s.pick.flatMap(({ pt }) => (pt ? `${pt.e}|${pt.k}` : []));
  const keys = [...s.sel, ...picked, s.hoverKey].filter(key => key?.includes('|'));
  if (s.opt.points && keys.length) {
    const lit = allPoints(s).filter(({ ref }) => keys.includes(`${ref.e}|${ref.k}`));
    marked.add(dots(lit, C.sel, 7, 9));
  }
  s.drawing.version++;
}

function drawDims(s: SketchEditor): void {
  const { dims, labels } = s.drawing;
  clearGroup(dims);
  labels.clear();
  s.drawing.px = s.v.pixelSize();
  if (!s.opt.dims) return;
  const lines: Vec2[][] = [];
  for (const dim of s.cons) {
    const shape = isDimension(dim) && dimGeom(dim, s.ents, s.drawing.px);
    if (!shape) continue;
    lines.push(...shape.lines);
    labels.set(dim.id, shape.label);
  }
  if (lines.length) dims.add(fatLines(s, lines, s.conflict ? CONFLICT : C.dim, 1));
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
    drawDims(s);
    drawPointer(s);
    updateLive(s);
  } else if (A.skView.dims?.length && Math.abs(Math.log(px / drawing.px)) > 0.2) {
    drawing.px = px;
    displaySketches(); // anew as a whole, so only now and then
  }
}
