// Bodies made larger or smaller.
import { sizeOr } from '../../evaluation';
import { m4I, mid, type Vec3 } from '../../../../base/vec';
import { transformed } from '../../../meshops';
import { asAtFirst, scaleSheet } from '../../../sheetmetal/context';
import { existingBody } from '../../bodies';
import { bounds, scaled, shapeFromTriangles, trianglesOf } from '../../occt';
import type { KernelShape } from '../../types';
import { feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    /** `center` is "origin", a point, or else the middle of the body. */
    scale: { factor?: number; center?: string | Vec3; kxyz?: Vec3 };
  }
}

feature('scale', (f, bodies, _sketches, ctx, resolve) => {
  const body = existingBody(bodies, f.body);
  const given =
    Array.isArray(f.center) && f.center.length === 3
      ? resolve.pointOf(f.center, 'center', { first: [body] })
      : null;
  const centre: Vec3 = f.center === 'origin' ? [0, 0, 0] : (given ?? mid(...bounds(asAtFirst(f, body, ctx))));
  if (!f.kxyz) {
    const factor = sizeOr(f.factor, 1, 'factor');
    body.shape = scaled(body.shape, factor, centre);
    scaleSheet(ctx, body, factor, centre);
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
  const m = m4I();
  for (let k = 0; k < 3; k++) {
    m[5 * k] = sizeOr(factors[k], 1, `factor along ${'xyz'[k]}`);
    m[4 * k + 3] = centre[k] * (1 - m[5 * k]);
  }
  const { pos, idx } = transformed(trianglesOf(shape, 0.01, 0.2), m);
  return shapeFromTriangles(pos, idx);
}
