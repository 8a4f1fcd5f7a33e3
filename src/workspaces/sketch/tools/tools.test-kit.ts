// Clicks and typed values for the tests of the create tools.
import type { Vec2 } from '../../../base/vec';
import type { SketchEntity } from '../../../engine/sketchcore';
import { openSketch } from '../open-sketch.test-kit';
import type { Sketcher2 } from '../sketcher';
import type { SnapResult } from '../types';
import '.';

export const at = (p: Vec2, more: Partial<SnapResult> = {}): SnapResult => ({ p, kind: 'grid', ...more });
export const start = (tool: string, ents: SketchEntity[] = []): Sketcher2 =>
  Object.assign(openSketch(ents), { tool });

/** Null for a field that nobody typed into. */
export function type(s: Sketcher2, ...values: (number | null)[]): void {
  s.making.typed.splice(
    0,
    9,
    ...values.map(value => (value === null ? undefined : { value, text: `${value}` })),
  );
}

export const kinds = (s: Sketcher2) => s.cons.map(c => (c.v ? `${c.t} ${c.v}` : c.t)).join(', ');
