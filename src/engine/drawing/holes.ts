// The round holes along Z, as the hole table lists them.
import { camBody } from '../cam/bodies';
import { makeContext } from '../cam/context';
import { newSetup } from '../cam/records';
import type { RecognizedHole } from '../cam/types';
import { Zone } from '../cam/geometry/zone';
import type { KernelShape } from '../kernel/types';

type Body = { key: string; shape: KernelShape };

const known = new WeakMap<KernelShape, RecognizedHole[]>();

export function holesOf(body: Body): RecognizedHole[] {
  if (!known.has(body.shape)) known.set(body.shape, findHoles(body));
  return known.get(body.shape)!;
}

/** For milling, a hole goes through when it reaches the table; here, when it is open at both ends. */
function findHoles(body: Body): RecognizedHole[] {
  const part = makeContext(newSetup(), [camBody(body)], []);
  const slices = new Map<number, Zone>();
  return part.holes().map(hole => {
    const { x, y, dia, top, bottom } = hole;
    const clear = (z: number) => {
      if (!slices.has(z)) slices.set(z, new Zone(part.slice(z)));
      return !slices.get(z)!.has([x, y]) && slices.get(z)!.distance([x, y]) > dia / 2 - 0.02;
    };
    // A flat floor shows at once, a rounded or pointed one a little farther on.
    return {
      ...hole,
      through: [0.02, dia / 4].every(beyond => clear(bottom - beyond) && clear(top + beyond)),
    };
  });
}
