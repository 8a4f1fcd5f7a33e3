// Faces tilted about a neutral plane.
import type { Vec3 } from '../../../../base/vec';
import { kinOf } from '../../bodies';
import { warn } from '../../evaluation';
import { notThere } from '../../missing';
import { draft } from '../../occt';
import { bodyWithFaces, pickFaces } from '../../picks';
import type { PlaneRef } from '../../references';
import { onItsFace } from '../picked';
import { describeFeature, feature } from '../registry';
import { changeAll } from './change-all';

declare module '../../types' {
  interface FeatureFields {
    /**
     * The angle is in degrees. A negative one has the same effect as a positive one with flip,
     * since flip does no more than change the sign.
     */
    draft: { faces?: Vec3[]; plane?: PlaneRef; onFaces?: boolean; angle: number; flip?: boolean };
  }
}

describeFeature('draft', { wholeFaces: true });
feature('draft', (f, bodies, _sketches, _ctx, resolve) => {
  const faces = f.faces ?? [];
  const body = bodyWithFaces(bodies, faces, f.body);
  if (!body) throw notThere(f.body, 'No body');
  // A missing angle or one that is no number becomes 0 here, so all of these end in the same error
  // below.
  const angle = Number(f.angle) || 0;
  if (!angle) throw new Error('Angle is zero');
  const onFace = { field: 'plane', isPick: f.onFaces };
  const neutral = onItsFace(resolve.planeOf(f.plane ?? 'XY'), f, onFace, bodies, 'plane');
  // Having no faces is no error: the bodies stay as they are. The angle is checked before, so a
  // zero angle throws even when nothing is picked.
  if (!faces.length) warn('No face is picked — nothing was tilted');
  else
    changeAll(bodies, pickFaces(faces, body, kinOf(bodies, body)), ({ shape }, tilted) =>
      draft(shape, tilted, f.flip ? -angle : angle, neutral),
    );
});
