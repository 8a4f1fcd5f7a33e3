// A flat seat on a sloped or curved part: cleared above a sketch, and filled in below it.
import { scale } from '../../../../base/vec';
import { profileRegions } from '../../../arrange';
import type { ProfilePick } from '../../../sketchcore/types';
import { lengthThrough } from '../../bodies';
import { bboxOverlap, cut, extrude, fuse, tidied, roughBounds } from '../../occt';
import { onPlane, regionDrawing, unite } from '../../profiles';
import { describeFeature, feature } from '../registry';
import { sketchOf } from '../sketched/sketch-based';

declare module '../../types' {
  interface FeatureFields {
    rest: ProfilePick & { sketch: string; depth: number; flip?: boolean };
  }
}

describeFeature('rest', { fromAreas: true });
feature('rest', (f, bodies, sketches) => {
  const sketch = sketchOf(sketches, f.sketch);
  const faces = profileRegions(sketch, f).map(region => onPlane(regionDrawing(region), sketch.plane));
  if (!faces.length) throw new Error('Pick the closed sketch shape of the rest');
  const depth = Math.abs(Number(f.depth));
  if (!(depth > 0)) throw new Error('The depth has to be more than zero');
  const up = scale(sketch.plane.n, f.flip ? -1 : 1);
  const [fill, clearing] = [-depth, lengthThrough(bodies, ...faces.flatMap(face => roughBounds(face)))].map(
    h => unite(faces.map(face => extrude(face, scale(up, h)))),
  );
  const [body] = [fill, clearing].flatMap(solid =>
    bodies.filter(b => !b.fastener && bboxOverlap(b.shape, solid)),
  );
  if (!body)
    throw new Error('The rest does not touch any body. Sketch it on a plane that passes through the part');
  const seated = cut(fuse([body.shape, fill]), [clearing]);
  body.shape = tidied(seated);
});
