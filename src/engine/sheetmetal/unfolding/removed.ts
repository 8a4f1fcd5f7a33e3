// What a feature cut out of a sheet, as solids.
import type { Vec3 } from '../../../base/vec';
import {
  attempt,
  bounds,
  boxBetween,
  common,
  cut,
  facesOf,
  solidsOf,
  surfaceKey,
  volOf,
} from '../../kernel/occt';
import type { BodyRecord, KernelShape } from '../../kernel/types';
import type { Step } from '../types';

/** By the key of the body. */
export type Removed = Map<string, readonly KernelShape[]>;
const known = new WeakMap<Step, Removed | undefined>();

/** What a feature cut away, when it cut into a sheet and did nothing but cut. */
export function removedBy(step: Step): Removed | undefined {
  if (!known.has(step))
    known.set(
      step,
      attempt(() => findRemoved(step)),
    );
  return known.get(step);
}

function findRemoved({ before, after }: Step): Removed | undefined {
  const was = (body: BodyRecord) => before.find(other => other.key === body.key)?.shape;
  const changed = after.filter(body => body.shape !== was(body));
  if (before.length !== after.length || !changed.some(body => body.sm)) return undefined;
  const removed: Removed = new Map();
  for (const body of changed) {
    const whole = was(body);
    const solids = whole && differenceOf(whole, body.shape);
    if (!solids) return undefined;
    removed.set(body.key, solids);
  }
  return removed;
}

export const volumeOfAll = (solids: readonly KernelShape[]) =>
  solids.reduce((sum, solid) => sum + volOf(solid), 0);

function differenceOf(whole: KernelShape, rest: KernelShape): readonly KernelShape[] | undefined {
  const loss = volOf(whole) - volOf(rest);
  if (!(loss > 1e-6)) return undefined;
  const ways = [() => cut(whole, [rest]), () => cutNearby(whole, rest)];
  for (const way of ways) {
    const solids = attempt(() => solidsOf(way())) ?? [];
    // Volumes of whole sheets are sure to some millionths only.
    if (Math.abs(volumeOfAll(solids) - loss) < 0.01 * loss + 1e-7 * volOf(whole)) return solids;
  }
  return undefined;
}

/** Of two large solids that share most of their skin the kernel may find no difference: here they share little. */
function cutNearby(whole: KernelShape, rest: KernelShape): KernelShape {
  const skin = new Set(facesOf(whole).map(surfaceKey));
  const boxes = facesOf(rest)
    .filter(face => !skin.has(surfaceKey(face)))
    .map(bounds);
  const corner = (i: 0 | 1, margin: number) =>
    [0, 1, 2].map(axis => {
      const ends = boxes.map(box => box[i][axis]);
      return (i ? Math.max(...ends) : Math.min(...ends)) + margin;
    }) as Vec3;
  const box = boxBetween(corner(0, -0.1), corner(1, 0.1));
  return cut(common(whole, [box]), [common(rest, [box])]);
}
