// Shows a body away from its true place. Its triangles stay as they are, so this is cheap enough for every frame.
import { isIdentity, type Mat4, m4I, m4Mul } from '../base/vec';
import { matrixOf } from './geometry';
import type { DisplayedBody } from './types';

/** Without a matrix, that cause no longer moves the body. */
export function placeBody(body: DisplayedBody, cause: 'drive' | 'pose', m?: Mat4): void {
  if (!m && !body.places?.[cause]) return;
  body.places = { ...body.places, [cause]: m };
  const away = m4Mul(body.places.pose ?? m4I(), body.places.drive ?? m4I());
  body.away = isIdentity(away) ? undefined : away;
  const matrix = matrixOf(body.xfM ? m4Mul(away, body.xfM) : away);
  for (const object of [body.mesh, body.lines]) {
    object.matrixAutoUpdate = false;
    object.matrix.copy(matrix);
    object.updateMatrixWorld(true);
  }
}
