// The plane that artwork or a picture is put on.
import { isOriginPlane } from '../../engine/kernel';
import { choice, field, typed } from '../../ui/form';
import { PLANE_OPTS } from '../commands/kit/shared-fields';

export const planeField = () =>
  field(
    'Plane',
    choice(
      'insert-plane',
      PLANE_OPTS().flatMap(([id, name]): [string, string][] => (id === 'face' ? [] : [[id, name]])),
    ),
  );

export function chosenPlane(): string | { ref: string } {
  const id = typed('insert-plane');
  return isOriginPlane(id) ? id : { ref: id };
}
