import { dofInfo, refreshTextPaths, solve } from '../../engine/sketchcore';
import type { Sketcher2 } from './sketcher';

/** Solves the sketch and finds the curves that can still move. */
export function analyze(s: Sketcher2): void {
  try {
    s.conflict = !solve(s.ents, s.cons).ok;
    refreshTextPaths(s.ents);
    s.free = dofInfo(s.ents, s.cons).free;
  } catch (error) {
    console.warn('The sketch could not be analysed:', error);
  }
}
