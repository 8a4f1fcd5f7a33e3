// An open sketch without a page, for tests.
import { A } from '../../app/state';
import type { SketchConstraint, SketchEntity } from '../../engine/sketchcore';
import { Sketcher2 } from './sketcher';

export function openSketch(ents: SketchEntity[] = [], cons: SketchConstraint[] = []): Sketcher2 {
  const s = new Sketcher2(A, { world: { add: () => undefined }, pixelSize: () => 0.1 } as any);
  A.sketcher = s;
  s.ents = ents;
  s.cons = cons;
  return s;
}
