// Bodies made larger or smaller.
import { mid, type Vec3 } from '../../../base/vec';
import { existingBody } from '../bodies';
import { bounds, scaled, shapeFromTriangles, trianglesOf } from '../occt';
import type { KernelShape } from '../types';
import { feature } from './registry';

feature('scale', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  const isPoint = Array.isArray(f.center) && f.center.length === 3;
  const centre: Vec3 = f.center === 'origin' ? [0, 0, 0] : isPoint ? f.center : mid(...bounds(body.shape));
  if (!f.kxyz) {
    body.shape = scaled(body.shape, Number(f.factor) || 1, centre);
    return;
  }
  if (!body.mesh && !body.meshBody)
    throw new Error(
      'Non-uniform scale works on mesh bodies (STL, OBJ, 3MF). Convert a solid with Mesh › Tessellate first, or use Uniform.',
    );
  body.shape = stretched(body.shape, centre, f.kxyz);
  body.mesh = true;
});

function stretched(shape: KernelShape, centre: Vec3, factors: unknown[]): KernelShape {
  const { pos, idx } = trianglesOf(shape, 0.01, 0.2);
  const moved = pos.map((v, i) => centre[i % 3] + (v - centre[i % 3]) * (Number(factors[i % 3]) || 1));
  return shapeFromTriangles(moved, idx);
}
