// Dragging points and curves. What nothing is tied to follows the pointer itself; otherwise the solver
// moves the sketch, with the pointer as a pull that gives way to the constraints.
import type { Vec2 } from '../../base/vec';
import { add, len, sub } from '../../base/vec2';
import {
  type ArcEntity,
  type CircleEntity,
  entPt,
  pointKeys,
  type SketchConstraint,
  type SketchEntity,
  solve,
} from '../../engine/sketchcore';
import { report } from '../../ui/errlog';
import { isSized } from './constraints/add';
import { point, ref, tie } from './shapes';
import type { Sketcher2 } from './sketcher';
import { localAt } from './snap/hits';
import type { DragTarget, PointerLike } from './types';

/** Gentle, and few steps of the solver: the next move of the pointer goes on from here. */
const PULL = { w: 0.05, steps: 30 };

export function dragTo(s: Sketcher2, drag: DragTarget, { clientX, clientY }: PointerLike): void {
  const to = localAt(s, clientX, clientY);
  if (to) dragToPoint(s, drag, to);
}

export function dragToPoint(s: Sketcher2, drag: DragTarget, to: Vec2): void {
  const e = s.E(drag.kind === 'pt' ? drag.ref.e : drag.id);
  if (!e || e.proj) return;
  if (drag.kind === 'cv' && (e.t === 'circle' || e.t === 'arc')) {
    dragRim(s, e, drag.orig as CircleEntity | ArcEntity, to);
    s.analyze();
  } else if (isTied(s, e)) solve(s.ents, s.cons, { cons: pulls(drag, to), w: PULL.w }, PULL.steps);
  else follow(e, drag, to);
  s.render();
}

const isTied = (s: Sketcher2, e: SketchEntity): boolean => s.cons.some(c => c.refs.some(r => r.e === e.id));

const pull = (...args: Parameters<typeof tie>): SketchConstraint => ({ ...tie(...args), id: '' });
const hold = (e: { id: string }, k: string, at: Vec2) => pull('fix', [ref(e, k)], { at });

function pulls(drag: DragTarget, to: Vec2): SketchConstraint[] {
  if (drag.kind === 'pt') return [pull('fix', [drag.ref], { at: to })];
  const { orig, start } = drag;
  const moved = sub(to, start);
  return pointKeys(orig).map(k => hold(orig, k, add(entPt(orig, k)!, moved)));
}

/** A free circle grows about its centre; a sized one moves; an arc bends through the pointer. */
function dragRim(s: Sketcher2, e: CircleEntity | ArcEntity, orig: CircleEntity | ArcEntity, to: Vec2): void {
  const grows = e.t === 'circle' && !isSized(s, e);
  if (grows && !isTied(s, e)) {
    e.r = Math.max(len(sub(to, orig.c)), 1e-6);
    return;
  }
  const at = point(to);
  const cons = [pull('coincident', [ref(at, 'p'), ref(e)]), hold(at, 'p', to)];
  if (grows) cons.push(hold(e, 'c', orig.c));
  for (let i = 0; i < 4; i++) solve([...s.ents, at], s.cons, { cons, w: 1 });
}

const POINTS = ['a', 'b', 'c', 'p', 'apex'];

/** Moves what no constraint holds. */
function follow(entity: SketchEntity, drag: DragTarget, to: Vec2): void {
  const e = entity as any;
  if (drag.kind === 'pt') {
    const key = String(drag.ref.k);
    if (POINTS.includes(key)) e[key] = to;
    else if (/^i\d+$/.test(key)) e.pts[Number(key.slice(1))] = to;
    else if (e.t === 'arc') e[key === 's' ? 'a0' : 'a1'] = Math.atan2(to[1] - e.c[1], to[0] - e.c[0]);
    return;
  }
  const orig = drag.orig as any;
  const moved = sub(to, drag.start);
  for (const key of POINTS) if (orig[key]) e[key] = add(orig[key], moved);
  // The points of a curve in space keep their height.
  if (orig.pts) e.pts = orig.pts.map((p: number[]) => [p[0] + moved[0], p[1] + moved[1], ...p.slice(2)]);
}

/** Lets the constraints settle. Where they cannot, the sketch stays as it was dragged. */
export function endDrag(s: Sketcher2): void {
  const dragged = structuredClone(s.ents);
  try {
    if (s.cons.length && !solve(s.ents, s.cons).ok) s.ents = dragged;
  } catch (error) {
    s.ents = dragged;
    report('sketch', error);
  }
  s.analyze();
  s.render();
}
