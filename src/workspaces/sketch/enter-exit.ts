// Into the sketch and out of it. The editor works on copies; only finishing writes to the design.
import { freeFeatureName } from '../../app/document/names';
import { Box3, Vector3 } from 'three';
import { workDistance } from '../../app/display/first-part';
import { endsMarked } from '../../app/display/loose-ends';
import { rebuild } from '../../app/document/rebuild';
import { evaluateParams } from '../../app/params/propagate';
import { insertFeature } from '../../app/document/timeline';
import { snapshot } from '../../app/document/undo';
import { closingSketch } from '../../app/document/design-file/unsaved';
import { updateSelInfo } from '../../app/shell/info';
import { markTool, setTabs } from '../../app/shell/toolbar/toolbar';
import { untoast } from '../../ui/messages';
import { planeY, toWorld } from '../../engine/kernel/planes';
import { resolvePlane } from '../../engine/kernel/resolve';
import type { PlaneFrame, SketchFeature, SketchPlaneRef } from '../../engine/kernel/types';
import { nid } from '../../engine/sketchcore';
import { faceInSight } from './in-sight';
import { hideInline, takeTyped } from './live';
import { clearDrawing } from './display/drawing';
import { clearLabels } from './labels';
import { hidePalette, showPalette } from './palette';
import { dropClicks } from './new-shape';
import type { SketchEditor } from './sketch-editor';
import { sampled } from './snap/hits';
import { setSlice } from './slice';
import { HOW_TO_FINISH, setTool } from './set-tool';
import { TOOLS } from './tools/table';

export function enter(s: SketchEditor, plane: SketchPlaneRef, feature: SketchFeature | null = null): void {
  const { A, v } = s;
  A.mode = 'sketch';
  A.selection = [];
  A.hover = null;
  updateSelInfo();
  takeCopies(s, plane, feature);
  setTabs('sketch');
  showPalette(s);
  if (v.grid) v.grid.visible = false;
  v.openSketch = () => reach(s);
  rebuild();
  turnToPlane(s);
  s.analyze();
  noteEntered(s);
  setTool(s, feature ? 'select' : 'line');
}

function takeCopies(s: SketchEditor, plane: SketchPlaneRef, feature: SketchFeature | null): void {
  s.plane = currentPlane(s, plane, feature);
  s.editF = feature;
  s.ents = structuredClone(feature?.entities ?? []);
  s.cons = structuredClone(feature?.constraints ?? []);
  s.drawn = structuredClone(feature?.drawn);
  for (const e of s.ents) e.id ||= nid();
  s.marksEnds = !!feature && endsMarked.has(feature.id);
  noteEntered(s);
  s.hist = [];
  s.fut = [];
  s.sel.clear();
  s.hoverKey = null;
  dropClicks(s);
  s.inferPts = [];
  s.cur = s.cursor = s.down = s.newId = null;
}

/** What counts as changed is told from here on; entering already asks for it. */
function noteEntered(s: SketchEditor): void {
  s.entered = { ents: structuredClone(s.ents), cons: structuredClone(s.cons) };
}

function turnToPlane(s: SketchEditor): void {
  const { A, v } = s;
  if (A.autoLook === 'Always Orthographic') {
    s._prevProj = v.projection;
    v.setProjection('orthographic');
  }
  s.cameFrom = null;
  if (A.autoLook === 'Never') return;
  const from = v.seenFrom();
  lookAt(s, !s.editF);
  s.cameFrom = { ...from, turnedTo: v.seenFrom().target };
}

/** Where the plane is now: what it was picked on may have moved since. */
function currentPlane({ A }: SketchEditor, ref: SketchPlaneRef, feature: SketchFeature | null): PlaneFrame {
  const { planes, sketches } = A.result;
  const { o, x, n } = resolvePlane(ref, planes);
  if (typeof ref === 'string') return structuredClone({ o, x, n });
  const built = feature && ref.face && sketches[feature.id];
  return structuredClone({ ...ref, x, n, o: built ? built.plane.o : o });
}

export function exit(s: SketchEditor, commit: boolean): void {
  const { A, v } = s;
  document.body.classList.remove('skplace');
  if (A.mode !== 'sketch') return;
  untoast(HOW_TO_FINISH);
  if (s.opt.slice) setSlice(s, false);
  if (commit) {
    takeTyped();
    s.skDialog?.finish();
  }
  hideInline(s);
  s.skDialog?.cancel();
  if (commit) TOOLS.get(s.tool)?.finish?.(s); // a spline that waits for more points
  closingSketch(commit, () => {
    if (commit) write(s);
    A.mode = 'model';
  });
  if (commit) evaluateParams(); // the new sizes may leave room for what was refused
  clearDrawing(s);
  clearLabels();
  hidePalette();
  document.getElementById('view')?.classList.remove('drawing');
  if (v.grid) v.grid.visible = true;
  v.openSketch = null;
  if (s._prevProj) v.setProjection(s._prevProj);
  s._prevProj = null;
  lookBack(s);
  markTool(''); // the buttons go on as those of other commands
  setTabs('model');
  rebuild();
}

function write(s: SketchEditor): void {
  const made = sketchNow(s);
  if (!made) return;
  snapshot();
  const { id, entities, constraints, drawn } = made;
  if (s.marksEnds) endsMarked.add(id);
  // An undone step of the timeline puts other records in its place.
  const feature = s.A.features.find(f => f.id === id);
  if (feature) Object.assign(feature, { entities, constraints, drawn });
  else insertFeature(made);
}

/** The open sketch as a feature; null when it has nothing new to keep. */
export function sketchNow(s: SketchEditor): SketchFeature | null {
  const { A, editF, ents: entities, cons: constraints, drawn } = s;
  if (A.mode !== 'sketch') return null;
  if (editF) return isChanged(s) ? { ...editF, entities, constraints, drawn } : null;
  if (!entities.length) return null;
  const name = freeFeatureName('Sketch', 'sketch');
  s.newId ||= A.nid('sk');
  return { id: s.newId, type: 'sketch', name, plane: s.plane!, entities, constraints, drawn };
}

/** Solving moves the last digits of a sketch that nobody touched; this much is no change. */
const SAME = 1e-6;

/** Parameters may have driven the stored sketch and the open one alike. */
const isChanged = ({ entered, editF, ents, cons }: SketchEditor): boolean =>
  !(same(entered!.ents, ents) && same(entered!.cons, cons)) &&
  !(same(editF!.entities, ents) && same(editF!.constraints ?? [], cons));

export function same(a: any, b: any): boolean {
  if (typeof a === 'number' && typeof b === 'number') return Math.abs(a - b) < SAME || a === b;
  if (!a || !b || typeof a !== 'object' || typeof b !== 'object') return a === b;
  const keys = new Set([...Object.keys(a), ...Object.keys(b)]);
  return [...keys].every(key => same(a[key], b[key]));
}

function reach({ ents, plane }: SketchEditor): Box3 {
  const box = new Box3();
  for (const e of ents) for (const p of sampled(e)) box.expandByPoint(new Vector3(...toWorld(plane!, p)));
  return box;
}

/** Turns the view square onto the plane; `centre` leads to an empty sketch's origin. */
export function lookAt(s: SketchEditor, centre = false): void {
  const { plane, v } = s;
  if (!plane) return;
  const box = reach(s);
  const start = centre ? faceInSight(s, plane, workDistance()) : undefined;
  const target = box.isEmpty() ? start?.target : box.getCenter(new Vector3());
  v.animateTo(plane.n, planeY(plane), target, start?.distance);
}

/** What comes next is seen best from where the sketch was begun, unless the user has turned the view or moved it. */
function lookBack(s: SketchEditor): void {
  const { cameFrom, plane, v } = s;
  s.cameFrom = null;
  if (!cameFrom || !plane) return;
  const { dir, target } = v.seenFrom();
  const normal = new Vector3(...plane.n);
  if (dir.angleTo(normal) >= 0.01) return;
  const moved = target.distanceTo(cameFrom.turnedTo) > 1e-6;
  // Zooming over high and low faces has moved the target to and fro along the line of sight.
  const depth = target
    .clone()
    .sub(new Vector3(...plane.o))
    .dot(normal);
  const on = moved ? target.addScaledVector(normal, -depth) : cameFrom.target;
  v.animateTo(cameFrom.dir, cameFrom.up, on);
}
