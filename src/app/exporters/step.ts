import { writeStep } from '../../engine/kernel/occt';
import type { BodyRecord } from '../../engine/kernel/types';
import { bodyName } from '../document/names';

/** The exact shapes, for other CAD programs. */
export async function exportSTEP2(bodies: BodyRecord[]): Promise<Uint8Array> {
  const shapes = bodies.map(body => body.shape);
  if (!shapes.length) throw new Error('Nothing to export');
  return writeStep(shapes, bodies.map(bodyName));
}
