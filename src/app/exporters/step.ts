import { attempt, doubtfulInStep, isValid, writeStep } from '../../engine/kernel/occt';
import type { BodyRecord } from '../../engine/kernel/types';
import { toast } from '../../ui/messages';
import { bodyName } from '../document/names';
import { meshesOf } from './meshes';

/** The exact shapes, for other CAD programs. A solid whose faces do not close is refused, as for a mesh file. */
export async function exportSTEP2(bodies: BodyRecord[]): Promise<Uint8Array> {
  if (!bodies.length) throw new Error('Nothing to export');
  // The kernel's check alone would also refuse many imported solids that are good enough.
  const doubtful = bodies.filter(({ shape }) => !shape.faceted && !isValid(shape));
  if (doubtful.length) meshesOf(doubtful);
  const whole = attempt(() => written(bodies));
  const able = whole ? bodies : bodies.filter(body => attempt(() => written([body])));
  const missing = namesOf(bodies.filter(body => !able.includes(body)));
  if (!able.length) throw new Error(`${missing} could not be written as STEP. Export a mesh instead`);
  if (missing) toast(`${missing} could not be written as STEP and is missing in the file`, 'err');
  const misread = doubtfulInStep(able.map(body => body.shape));
  const names = namesOf(able.filter(({ shape }) => misread.includes(shape)));
  if (names) toast(`Other programs may misread the round faces of ${names}. Check them there`, 'err');
  return whole ?? written(able);
}

const namesOf = (bodies: BodyRecord[]) => bodies.map(bodyName).join(', ');

const written = (bodies: BodyRecord[]) =>
  writeStep(
    bodies.map(body => body.shape),
    bodies.map(bodyName),
  );
