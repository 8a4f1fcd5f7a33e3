// Meshes that count as solids although they do not close: nothing can tell what is inside them.
import { calledBody, warn } from '../evaluation';
import { attempt, freeEdges } from '../occt';
import type { BodyRecord } from '../types';

/** For the end of a sentence about gaps. */
export const HOW_TO_CLOSE = 'Repair, in the tab MESH, closes them';

export function hasGaps({ shape, surface, mesh, meshBody }: BodyRecord): boolean {
  if (surface || !(mesh || meshBody)) return false;
  // Once it was cut, its facets are faces like any others.
  return shape.faceted ? !shape.faceted.closed : !!attempt(() => freeEdges(shape).length);
}

/** Of bodies that are about to be cut or joined. */
export function warnOfGaps(bodies: readonly BodyRecord[]): void {
  for (const body of bodies.filter(hasGaps))
    warn(
      `${calledBody(body)} is a mesh with gaps, so this may come out wrong — ${HOW_TO_CLOSE}, if used before this step`,
    );
}
