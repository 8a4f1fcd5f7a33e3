// Shows a body away from its true place. Its triangles stay as they are, so this is cheap enough for every frame.
import { Matrix4, type Object3D } from 'three';
import { isIdentity, type Mat4, m4I, m4Mul } from '../base/vec';
import { matrixOf } from './matrix';
import type { DisplayedBody } from './types';

/** Without a matrix, that cause no longer moves the body. */
export function placeBody(body: DisplayedBody, cause: 'drive' | 'pose', m?: Mat4): void {
  if (!m && !body.places?.[cause]) return;
  body.places = { ...body.places, [cause]: m };
  const away = m4Mul(body.places.pose ?? m4I(), body.places.drive ?? m4I());
  body.away = isIdentity(away) ? undefined : away;
  for (const object of [body.mesh, body.lines]) put(object, seenAt(body));
  for (const object of body.riders ?? []) put(object, away);
}

/** From the body's triangles to where it is seen; before a storyboard moves it, if that is asked for. */
export const seenAt = ({ places, xfM }: Pick<DisplayedBody, 'places' | 'xfM'>, posed = true): Mat4 =>
  [xfM, places?.drive, posed && places?.pose].reduce<Mat4>((done, m) => (m ? m4Mul(m, done) : done), m4I());

const HOME = new Matrix4();

/** Where riders lie in the design. */
const homes = new WeakMap<Object3D, Matrix4>();

/** What lies on a body goes where that is shown; without one it stays where it lies in the design. */
export function ride(body: DisplayedBody | undefined, object: Object3D): void {
  if (!homes.has(object)) homes.set(object, object.matrix.clone());
  if (body) (body.riders ??= []).push(object);
  put(object, body?.away ?? m4I());
}

export function put(object: Object3D, m: Mat4): void {
  object.matrixAutoUpdate = false;
  object.matrix.copy(matrixOf(m)).multiply(homes.get(object) ?? HOME);
  object.updateMatrixWorld(true);
}
