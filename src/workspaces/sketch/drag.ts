// Dragging points and curves. What nothing is tied to follows the pointer itself; otherwise the solver
// moves the sketch, with the pointer as a pull that gives way to the constraints.
import type { Vec2 } from '../../base/vec';
import { add, dist, len, mul, sub } from '../../base/vec2';
import {
  type ArcEntity,
  changesSides,
  type CircleEntity,
  entPt,
  getPt,
  isRound,
  keepWidths,
  POINT_KEYS,
  pointKeys,
  refreshTextPaths,
  type SketchConstraint,
  type SketchEntity,
  solve,
  type TiedPart,
  tiedTo,
  turnedOver,
} from '../../engine/sketchcore';
import { report } from '../../ui/errlog';
import { toast } from '../../ui/messages';
import { isSized } from './constraints/add';
import { same } from './enter-exit';
import { point, ref, tie } from './shapes';
import type { EditedSketch } from './sketch-editor';
import { localAt } from './snap/hits';
import type { DragTarget, PointerLike } from './types';

type Round = CircleEntity | ArcEntity;

/** Gentle, and few steps of the solver: the next move of the pointer goes on from here. */
const PULL = { w: 0.05, steps: 30 };

export function dragTo(s: EditedSketch, drag: DragTarget, { clientX, clientY }: PointerLike): void {
  const to = localAt(s, clientX, clientY);
  if (to) dragToPoint(s, drag, to);
}

export function dragToPoint(s: EditedSketch, drag: DragTarget, to: Vec2): void {
  const e = s.E(idOf(drag));
  if (!e || e.proj) return;
  const part = partOf(s, drag);
  if (part.cons.length || !canFollow(e, drag)) {
    drag.held = !pullTo(s, drag, to);
    if (drag.held) slide(s, drag, to);
  } else follow(e, drag, to);
  refreshTextPaths([...part.ents, ...part.anchors]);
  s.render(part);
}

/** What moves with the dragged curve. The rest of the sketch costs nothing while it is dragged. */
function partOf(s: EditedSketch, drag: DragTarget): TiedPart {
  const id = idOf(drag);
  // An undo in the middle of a drag puts other records in.
  if (drag.part?.ents.includes(s.E(id)!)) return drag.part;
  drag.part = tiedTo([id], s.ents, s.cons);
  const { ents, anchors, cons } = drag.part;
  drag.cuts = keepWidths([...ents, ...anchors], cons, grabbed(s, drag));
  return drag.part;
}

/** Who drags a chamfer, or one of its ends, wants another one. */
function grabbed(s: EditedSketch, drag: DragTarget): string[] {
  if (drag.kind === 'cv') return [drag.id];
  const at = getPt(s.ents, drag.ref)!;
  return s.ents.flatMap(e => (e.t === 'line' && [e.a, e.b].some(p => dist(p, at) < 1e-6) ? [e.id] : []));
}

const idOf = (drag: DragTarget): string => (drag.kind === 'pt' ? drag.ref.e : drag.id);

/** Where the sketch would turn over on its way to the pointer it goes in strides, as far as it can. */
const STRIDE = 8; // pixels
const MOST_STRIDES = 16;

/** Moves what is tied. False when the sketch could not follow all the way. */
function pullTo(s: EditedSketch, drag: DragTarget, to: Vec2): boolean {
  // Where it was held it may not leap: farther on it would find another shape.
  if (!drag.held && pullOnce(s, drag, to)) return true;
  const from = drag.reached ?? pressed(s, drag);
  const way = sub(to, from);
  const strides = Math.min(Math.ceil(len(way) / (STRIDE * s.v.pixelSize())), MOST_STRIDES);
  for (let i = 1; i <= strides; i++) if (!pullOnce(s, drag, add(from, mul(way, i / strides)))) return false;
  return true;
}

/** Along one axis there may be room when there is none straight on. */
function slide(s: EditedSketch, drag: DragTarget, to: Vec2): void {
  const [x, y] = drag.reached ?? pressed(s, drag);
  if (!pullTo(s, drag, [to[0], y])) pullTo(s, drag, [x, to[1]]);
}

function pullOnce(s: EditedSketch, drag: DragTarget, to: Vec2): boolean {
  const part = partOf(s, drag);
  const all = [...part.ents, ...part.anchors];
  const cons = [...part.cons, ...drag.cuts!];
  const before = structuredClone(all);
  const e = s.E(idOf(drag))!;
  if (isRim(drag)) dragRim({ ents: all, cons }, e as Round, (drag.orig as Round).c, to);
  else solve(all, cons, { cons: pulls(drag, to), w: PULL.w }, PULL.steps);
  solve(all, cons); // what gave way to the pull
  // What has become smaller than a pixel could not be dragged apart again.
  if (turnedOver(before, all, cons, s.v.pixelSize()) || changesSides(before, all, cons)) {
    for (const [i, one] of part.ents.entries()) putBack(one, before[i]);
    return false;
  }
  drag.reached = to;
  return true;
}

function putBack(e: SketchEntity, was: SketchEntity): void {
  for (const key of Object.keys(e)) if (!(key in was)) delete e[key];
  Object.assign(e, was);
}

const pressed = (s: EditedSketch, drag: DragTarget): Vec2 =>
  drag.kind === 'cv' ? drag.start : getPt(s.ents, drag.ref)!;

const isRim = (drag: DragTarget): drag is DragTarget & { kind: 'cv' } =>
  drag.kind === 'cv' && isRound(drag.orig);

/** The bend of an arc and the corners of rectangles and polygons follow from other numbers. */
const canFollow = (e: SketchEntity, drag: DragTarget): boolean =>
  drag.kind === 'cv' ? e.t !== 'arc' : !/^q/.test(String(drag.ref.k));

const pull = (...args: Parameters<typeof tie>): SketchConstraint => ({ ...tie(...args), id: '' });
const hold = (e: { id: string }, k: string, at: Vec2) => pull('fix', [ref(e, k)], { at });

function pulls(drag: DragTarget, to: Vec2): SketchConstraint[] {
  if (drag.kind === 'pt') return [pull('fix', [drag.ref], { at: to })];
  const { orig, start } = drag;
  const moved = sub(to, start);
  return pointKeys(orig).map(k => hold(orig, k, add(entPt(orig, k)!, moved)));
}

/** A free circle grows about its centre; a sized one moves; an arc bends through the pointer. */
function dragRim(s: Pick<EditedSketch, 'ents' | 'cons'>, e: Round, centre: Vec2, to: Vec2): void {
  const at = point(to);
  const cons = [pull('coincident', [ref(at, 'p'), ref(e)]), hold(at, 'p', to)];
  if (e.t === 'circle' && !isSized(s, e)) cons.push(hold(e, 'c', centre));
  for (let i = 0; i < 4; i++) solve([...s.ents, at], s.cons, { cons, w: 1 });
}

/** Moves what no constraint holds. */
function follow(entity: SketchEntity, drag: DragTarget, to: Vec2): void {
  const e = entity as any;
  if (drag.kind === 'pt') {
    const key = String(drag.ref.k);
    if (POINT_KEYS.includes(key)) e[key] = to;
    else if (/^i\d+$/.test(key)) e.pts[Number(key.slice(1))] = to;
    else if (e.t === 'arc') e[key === 's' ? 'a0' : 'a1'] = Math.atan2(to[1] - e.c[1], to[0] - e.c[0]);
    return;
  }
  const orig = drag.orig as any;
  if (e.t === 'circle') {
    e.r = Math.max(dist(to, orig.c), 1e-6);
    return;
  }
  const moved = sub(to, drag.start);
  for (const key of POINT_KEYS) if (orig[key]) e[key] = add(orig[key], moved);
  // The points of a curve in space keep their height.
  if (orig.pts) e.pts = orig.pts.map((p: number[]) => [p[0] + moved[0], p[1] + moved[1], ...p.slice(2)]);
}

/** Not where it was dragged, and brought back. */
const isHeld = (s: EditedSketch, drag: DragTarget): boolean =>
  !!drag.held || (!!drag.reached && dist(drag.reached, pressed(s, drag)) > STRIDE * s.v.pixelSize());

/** Lets the constraints settle. Where they cannot, the sketch stays as it was dragged. */
export function endDrag(s: EditedSketch & { hist: string[] }, drag?: DragTarget): void {
  const dragged = structuredClone(s.ents);
  try {
    if (s.cons.length && !solve(s.ents, s.cons).ok) s.ents = dragged;
  } catch (error) {
    s.ents = dragged;
    report('sketch', error);
  }
  const begun = s.hist.at(-1);
  if (begun && same(JSON.parse(begun).e, s.ents)) {
    // What could not move needs no step back.
    s.hist.pop();
    if (drag && isHeld(s, drag)) toast('Dimensions or constraints hold that in its place');
  }
  s.analyze();
  s.render();
}
