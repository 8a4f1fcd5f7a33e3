// Where a sketch lies once the features before it are built, and the areas that its curves enclose.
import { dot, scale, add, sub } from '../../../base/vec';
import { arrange } from '../../arrange';
import { warn } from '../evaluation';
import { normalAt, surfaceType } from '../occt';
import { findFaceAt } from '../picks';
import { resolvePlane } from '../resolve';
import type { BodyRecord, PlaneFrame, SketchFeature } from '../types';
import { feature } from './registry';

feature('sketch', (f, bodies, sketches, ctx) => {
  const record = f as SketchFeature;
  const plane = onItsFace({ ...resolvePlane(record.plane, ctx.planes) }, bodies);
  const arr = arrange(record.entities ?? []);
  sketches[f.id] = { feature: record, plane, regions: arr.regions, arr };
});

/** A sketch drawn on a face goes with it along its normal, but does not tilt with it. */
function onItsFace(plane: PlaneFrame, bodies: BodyRecord[]): PlaneFrame {
  if (!plane.face?.p) return plane;
  const found = findFaceAt(bodies, plane.face.p);
  if (!found) {
    warn('The face under this sketch is no longer there — the sketch stays where it was');
    return plane;
  }
  const { face, point } = found;
  if (surfaceType(face) !== 'PLANE' || dot(normalAt(face, point), plane.n) <= 0.999) return plane;
  const off = dot(sub(point, plane.o), plane.n);
  return Math.abs(off) > 1e-9 ? { ...plane, o: add(plane.o, scale(plane.n, off)) } : plane;
}
