// The small changes that all tools are made of. None records an undo step; their callers do.
import { random36 } from '../../base/ids';
import type { Vec2 } from '../../base/vec';
import {
  nid,
  paramSlots,
  type SketchConstraint,
  type SketchEntity,
  type SketchPointRef,
} from '../../engine/sketchcore';
import { withoutCurves } from './constraints/left-over';
import type { Sketch, SketchEditor } from './sketch-editor';

export const cid = (): string => `k${random36(7)}`;

/** The selected curves, and the points that stand alone: they can only be selected by their point. */
export function selEnts(s: Pick<SketchEditor, 'sel' | 'E'>): string[] {
  const ids = [...s.sel].flatMap(key => {
    const [id, point] = key.split('|');
    return key.startsWith('C:') || (point && s.E(id)?.t !== 'point') ? [] : [id];
  });
  return [...new Set(ids)];
}

export function addEnt(s: Pick<Sketch, 'ents'>, e: SketchEntity): string {
  e.id ||= nid();
  s.ents.push(e);
  return e.id;
}

export const addLine = (s: Pick<Sketch, 'ents'>, a: Vec2, b: Vec2, more?: object): string =>
  addEnt(s, { id: nid(), t: 'line', a: [...a], b: [...b], ...more });

export function addCons(
  s: Pick<Sketch, 'cons'>,
  t: SketchConstraint['t'],
  refs: SketchPointRef[],
  more?: Partial<SketchConstraint>,
): SketchConstraint {
  const made = { id: cid(), t, refs, ...more };
  s.cons.push(made);
  return made;
}

/** Takes curves out with everything that refers to them, and puts others in. */
export function replace(s: Sketch & Pick<SketchEditor, 'sel'>, ids: string[], ents: SketchEntity[]): void {
  const gone = new Set(ids);
  s.ents = [...s.ents.filter(e => !gone.has(e.id)), ...ents];
  s.cons = withoutCurves(s.cons, gone);
  for (const key of s.sel) if (gone.has(key.split('|')[0])) s.sel.delete(key);
}

/** The numbers that a fixed curve is held at. */
export const paramVals = (e: SketchEntity): number[] => paramSlots(e).map(({ o, k }) => o[k] ?? 0);

/** The end of a line that lies farther from `p`. */
export const farEnd = (line: { a: Vec2; b: Vec2 }, p: Vec2): Vec2 =>
  Math.hypot(line.a[0] - p[0], line.a[1] - p[1]) > Math.hypot(line.b[0] - p[0], line.b[1] - p[1])
    ? line.a
    : line.b;
