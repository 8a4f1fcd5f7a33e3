import { doubtfulInStep, isValid, writeStep } from '../../engine/kernel/occt';
import type { BodyRecord } from '../../engine/kernel/types';
import { toast } from '../../ui/messages';
import { bodyName } from '../document/names';
import { meshesOf } from './meshes';

/** The exact shapes, for other CAD programs. A solid whose faces do not close is refused, as for a mesh file. */
export async function exportSTEP2(bodies: BodyRecord[]): Promise<Uint8Array> {
  const shapes = bodies.map(body => body.shape);
  if (!shapes.length) throw new Error('Nothing to export');
  // The kernel's check alone would also refuse many imported solids that are good enough.
  const doubtful = bodies.filter(({ shape }) => !shape.faceted && !isValid(shape));
  if (doubtful.length) meshesOf(doubtful);
  const misread = doubtfulInStep(shapes);
  const names = bodies.filter(({ shape }) => misread.includes(shape)).map(bodyName);
  if (names.length)
    toast(`Other programs may misread the round faces of ${names.join(', ')}. Check them there`, 'err');
  return writeStep(shapes, bodies.map(bodyName));
}
