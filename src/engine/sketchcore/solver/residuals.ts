import type { Vec2 } from '../../../base/vec';
import type { SketchConstraint, SketchEntity } from '../types';
import { Equations } from './equations';

/** What every active constraint is off by. */
export function residuals(ents: SketchEntity[], cons: SketchConstraint[]): number[] {
  const equations = new Equations(ents);
  equations.add(cons.filter(c => !c.off));
  equations.seal();
  return equations.list.map(eq => equations.evaluate(eq));
}

/** What a point is off a curve by. */
export function curveRes(p: Vec2, e: SketchEntity): number[] {
  const point: SketchEntity = { id: 'point', t: 'point', p };
  const refs = [{ e: 'point', k: 'p' }, { e: 'curve' }];
  return residuals([point, { ...e, id: 'curve' }], [{ id: '', t: 'coincident', refs }]);
}
