// Faces tilted about a neutral plane.
import type { Vec3 } from '../../../../base/vec';
import { kinOf } from '../../bodies';
import { warn } from '../../evaluation';
import { notThere } from '../../missing';
import { attempt, draft, orElse } from '../../occt';
import { bodyWithFaces, pickFaces } from '../../picks';
import type { PlaneRef } from '../../references';
import { onItsFace } from '../picked';
import { describeFeature, feature } from '../registry';
import { changeAll } from './change-all';

declare module '../../types' {
  interface FeatureFields {
    draft: { faces?: Vec3[]; plane?: PlaneRef; onFaces?: boolean; angle: number; flip?: boolean };
  }
}

describeFeature('draft', { wholeFaces: true });
feature('draft', (f, bodies, _sketches, _ctx, resolve) => {
  const faces = f.faces ?? [];
  const body = bodyWithFaces(bodies, faces, f.body);
  if (!body) throw notThere(f.body, 'No body');
  const angle = Number(f.angle) || 0;
  if (!angle) throw new Error('Angle is zero');
  const onFace = { field: 'plane', isPick: f.onFaces };
  const neutral = onItsFace(resolve.planeOf(f.plane ?? 'XY'), f, onFace, bodies, 'plane');
  if (!faces.length) warn('No face is picked — nothing was tilted');
  else
    changeAll(bodies, pickFaces(faces, body, kinOf(bodies, body)), ({ shape }, tilted) => {
      const by = (share: number) => draft(shape, tilted, share * (f.flip ? -angle : angle), neutral);
      return orElse(
        () => by(1),
        () => {
          throw new Error(reasonFor(share => !!attempt(() => by(share))));
        },
      );
    });
});

/** Why faces cannot be tilted by an angle, told by whether they can by a share of it. */
function reasonFor(fits: (share: number) => boolean): string {
  const share = SHARES.find(([share]) => fits(share));
  if (share)
    return `The faces do not fit with so much draft — try a smaller angle, such as ${share[1]} of it`;
  return fits(0.01)
    ? 'The faces do not fit with so much draft — try a much smaller angle'
    : 'These faces cannot be tilted — pick those that run along the pull direction, each with the rounds beside it';
}
const SHARES: [number, string][] = [[0.75, 'three quarters'], [0.5, 'half'], [0.25, 'a quarter']]; // biome-ignore format: pairs
