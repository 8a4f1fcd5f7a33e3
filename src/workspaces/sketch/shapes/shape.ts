// A compound curve before it is in the sketch: its entities in order, and the constraints that keep
// it what it is. Whoever adds it gives the constraints their ids.
import type { Vec2 } from '../../../base/vec';
import {
  type ArcEntity,
  type CircleEntity,
  type ConstraintKind,
  type LineEntity,
  nid,
  type PointEntity,
  type SketchConstraint,
  type SketchEntity,
  type SketchPointRef,
} from '../../../engine/sketchcore';
import type { SnapResult } from '../types';

export type NewConstraint = Partial<SketchConstraint> & Pick<SketchConstraint, 't' | 'refs'>;

export interface Shape {
  ents: SketchEntity[];
  cons: NewConstraint[];
}

const copy = ([x, y]: Vec2): Vec2 => [x, y];

export const line = (a: Vec2, b: Vec2): LineEntity => ({ id: nid(), t: 'line', a: copy(a), b: copy(b) });
export const circle = (c: Vec2, r: number): CircleEntity => ({ id: nid(), t: 'circle', c: copy(c), r });
export const arc = (c: Vec2, r: number, a0: number, a1: number): ArcEntity => ({
  id: nid(),
  t: 'arc',
  c: copy(c),
  r,
  a0,
  a1,
});
export const point = (p: Vec2): PointEntity => ({ id: nid(), t: 'point', p: copy(p) });

/** Marks construction geometry. */
export const construction = <T extends SketchEntity>(e: T): T => ({ ...e, cons: true });

/** One point of a curve, or without a key the curve itself. */
export const ref = (e: { id: string }, k?: string): SketchPointRef =>
  k === undefined ? { e: e.id } : { e: e.id, k };

export const tie = (
  t: ConstraintKind,
  refs: SketchPointRef[],
  more?: Partial<SketchConstraint>,
): NewConstraint => ({
  t,
  refs,
  ...more,
});

/** Lines from corner to corner and back to the first. */
export const sidesOf = (corners: Vec2[]): LineEntity[] =>
  corners.map((corner, i) => line(corner, corners[(i + 1) % corners.length]));

/** Each side's end on the next one's start. */
export const joined = (sides: LineEntity[]): NewConstraint[] =>
  sides.map((side, i) => tie('coincident', [ref(side, 'b'), ref(sides[(i + 1) % sides.length], 'a')]));

/** What a click says about the point that it made: it lies on that other point, curve or middle. */
export function snapTies({ ref: other, on, mid }: SnapResult, at: SketchPointRef): NewConstraint[] {
  if (other) return [tie('coincident', [at, other])];
  if (on) return [tie('coincident', [at, { e: on }])];
  return mid ? [tie('midpoint', [at, { e: mid }])] : [];
}
