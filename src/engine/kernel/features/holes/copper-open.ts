// Copper lies on the face of its board. What lies on a face is left alone by a hole that begins there, but whoever
// drills a board drills its copper with it.
import { scale, type Vec3 } from '../../../../base/vec';
import { boardUnder, restsOn } from '../../bodies';
import { bboxOverlap, cut, facesOf, translated } from '../../occt';
import type { BodyRecord, KernelShape } from '../../types';
import { COPPER } from '../inserted/copper';

export interface Drilled {
  tool: KernelShape;
  /** Where it enters the face, and which way it goes. */
  p: Vec3;
  into: Vec3;
}

export function openCopper(bodies: BodyRecord[], drilled: readonly Drilled[]): void {
  for (const body of bodies.filter(boardUnder)) {
    const over = drilled.filter(
      ({ tool, p, into }) => bboxOverlap(body.shape, tool) && restsOn(body, p, into),
    );
    if (!over.length) continue;
    const open = cut(
      body.shape,
      over.map(({ tool, into }) => translated(tool, scale(into, -COPPER))),
    );
    if (facesOf(open).length) body.shape = open;
    else bodies.splice(bodies.indexOf(body), 1);
  }
}
