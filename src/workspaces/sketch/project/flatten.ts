// Curves from the model go into the sketch.
import type { SketchEntity } from '../../../engine/sketchcore';
import type { EditedSketch } from '../sketch-editor';

export const SAME = 1e-6; // millimetres

/** Puts curves into the sketch as one undo step. They take the places of those with their names. */
export function addCurves(s: EditedSketch, ents: SketchEntity[]): void {
  if (!ents.length) return;
  s.push();
  s.ents = [...s.ents.filter(({ id }) => !ents.some(e => e.id === id)), ...ents];
  s.analyze();
  s.render();
}
