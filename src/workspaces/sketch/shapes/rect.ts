import type { Vec2 } from '../../../base/vec';
import { type LineEntity, rectCorners } from '../../../engine/sketchcore';
import { joined, ref, type Shape, sidesOf, tie } from './shape';

/** An upright rectangle between opposite corners; the first side runs from `a` along x. */
export function makeRect(a: Vec2, b: Vec2): Shape & { sides: LineEntity[] } {
  const sides = sidesOf(rectCorners({ a, b }));
  const level = [0, 2].map(i => tie('horizontal', [ref(sides[i])]));
  const upright = [1, 3].map(i => tie('vertical', [ref(sides[i])]));
  return { sides, ents: sides, cons: [...joined(sides), ...level, ...upright] };
}
