// Chamfers that are in the model: faces that slope all over as a pointed tool cuts them.
import { addTo } from '../../../base/maps';
import { coverOf, triangleNormal } from '../geometry/outlines';
import { unite } from '../geometry/regions';
import { Zone } from '../geometry/zone';
import type { CamBody, CamFace, Region } from '../types';

export interface Chamfer {
  /** Its lower and its upper edge. */
  low: number;
  high: number;
  /** Seen from above. */
  band: Zone;
}

/** About 1.5°, as the triangles of a cone lean a little. */
const SAME_SLOPE = 0.02;

/** `half` is the angle between the tool's axis and its edge, in radians. */
export function modelledChamfers(bodies: CamBody[], half: number): Chamfer[] {
  const slopes = ({ mesh }: CamBody, face: CamFace) =>
    face.triangles.every(t => Math.abs(triangleNormal(mesh, t)[2] - Math.sin(half)) < SAME_SLOPE);
  const levels = new Map<string, Region[]>();
  for (const body of bodies)
    for (const face of body.faces)
      if (slopes(body, face)) {
        const level = [face.box.min[2], face.box.max[2]].map(z => z.toFixed(2)).join();
        addTo(levels, level, coverOf(body.mesh, face.triangles)(-Infinity));
      }
  return [...levels].map(([level, covers]) => {
    const [low, high] = level.split(',').map(Number);
    return { low, high, band: new Zone(unite(...covers)) };
  });
}
