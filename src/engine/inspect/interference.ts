// Where bodies overlap. Their boxes are compared first: a boolean takes as long as a million of those.
import { boardUnder, hasGaps, HOW_TO_CLOSE } from '../kernel/bodies';
import { attempt, bboxOverlap, common, compound, solidsOf, volOf } from '../kernel/occt';
import type { BodyRecord, KernelShape } from '../kernel/types';

export type Pair = [BodyRecord, BodyRecord];

export interface Overlap {
  shape: KernelShape;
  volume: number;
}

/** The copper of a circuit board lies under the feet of its parts. */
function isOnOwnCopper(a: BodyRecord, b: BodyRecord): boolean {
  const board = boardUnder(a);
  return board !== undefined && b.key.startsWith(board);
}

/** Boxes that only touch hold nothing in common. */
export const pairsThatMayMeet = (bodies: BodyRecord[]): Pair[] =>
  bodies.flatMap((a, i) =>
    bodies
      .slice(i + 1)
      .filter(b => !a.surface && !b.surface && (attempt(() => bboxOverlap(a.shape, b.shape, -1e-6)) ?? true))
      .filter(b => !isOnOwnCopper(a, b) && !isOnOwnCopper(b, a))
      .map((b): Pair => [a, b]),
  );

/** A boolean with a mesh body of more triangles would take minutes. */
const MOST_FACETS = 2000;

/** Why a body cannot be compared with others, to be said after its name; undefined when it can. */
export function obstacleIn(body: BodyRecord): string | undefined {
  if (hasGaps(body)) return `has gaps — ${HOW_TO_CLOSE}`;
  const count = (body.shape.faceted?.mesh.idx.length ?? 0) / 3;
  return count > MOST_FACETS
    ? `has ${count} triangles — Reduce, in the tab MESH, can bring them to ${MOST_FACETS}`
    : undefined;
}

/** Null when they do not overlap; undefined when the kernel cannot tell. */
export function overlapOf(pair: Pair): Overlap | null | undefined {
  if (pair.some(obstacleIn)) return undefined;
  return attempt(() => {
    const solids = solidsOf(common(pair[0].shape, [pair[1].shape]));
    const volume = solids.reduce((sum, solid) => sum + volOf(solid), 0);
    if (Number.isNaN(volume)) return undefined;
    return volume > 1e-6 ? { shape: compound(solids), volume } : null;
  });
}
