// Chamfers that are in the model: faces that slope all over as a pointed tool cuts them.
import { addTo, groupBy } from '../../../base/maps';
import type { Vec2 } from '../../../base/vec';
import { dist, dot, onSegment, sub, unit } from '../../../base/vec2';
import { coverOf, rimOf, triangleNormal } from '../geometry/outlines';
import { unite } from '../geometry/regions';
import { Zone } from '../geometry/zone';
import type { CamBody, CamFace } from '../types';

export interface Chamfer {
  /** Its lower and its upper edge. */
  low: number;
  high: number;
  /** Seen from above. */
  band: Zone;
  /** Whether a point stands beside the lower edge, no further away than that: not past its ends. */
  isBeside: (point: Vec2, within: number) => boolean;
}

/** About 1.5°, as the triangles of a cone lean a little. */
const SAME_SLOPE = 0.02;
/** Heights nearer than this are one. */
const LEVEL = 0.01;
/** What lies this little past an end is at it. */
const AT_END = 0.01;

type Side = [from: Vec2, to: Vec2];

/** The sides of a face at its lower edge. */
function lowerEdge({ mesh }: CamBody, { triangles, box }: CamFace): Side[] {
  const { pos } = mesh;
  const isLow = (corner: number) => pos[3 * corner + 2] < box.min[2] + LEVEL;
  const at = (corner: number): Vec2 => [pos[3 * corner], pos[3 * corner + 1]];
  return rimOf(mesh, triangles).flatMap(([a, b]): Side[] => (isLow(a) && isLow(b) ? [[at(a), at(b)]] : []));
}

function besideOf(edge: Side[]): Chamfer['isBeside'] {
  const corners = edge.flatMap(([a, b]) => [
    { at: a, out: unit(sub(a, b)) },
    { at: b, out: unit(sub(b, a)) },
  ]);
  const met = groupBy(corners, ({ at }) => at.map(value => value.toFixed(3)).join());
  const ends = [...met.values()].filter(({ length }) => length === 1).flat();
  return (point, within) => {
    let [far, foot] = [Infinity, point];
    for (const [a, b] of edge) {
      const near = onSegment(point, a, b);
      if (dist(point, near) < far) [far, foot] = [dist(point, near), near];
    }
    return (
      far <= within && !ends.some(({ at, out }) => dist(at, foot) < 1e-6 && dot(sub(point, at), out) > AT_END)
    );
  };
}

/** `half` is the angle between the tool's axis and its edge, in radians. */
export function modelledChamfers(bodies: CamBody[], half: number): Chamfer[] {
  const slopes = ({ mesh }: CamBody, face: CamFace) =>
    face.triangles.every(t => Math.abs(triangleNormal(mesh, t)[2] - Math.sin(half)) < SAME_SLOPE);
  const levels = new Map<string, { body: CamBody; face: CamFace }[]>();
  for (const body of bodies)
    for (const face of body.faces)
      if (slopes(body, face))
        addTo(levels, [face.box.min[2], face.box.max[2]].map(z => z.toFixed(2)).join(), { body, face });
  return [...levels].map(([level, faces]) => {
    const [low, high] = level.split(',').map(Number);
    const covers = faces.map(({ body, face }) => coverOf(body.mesh, face.triangles)(-Infinity));
    return {
      low,
      high,
      band: new Zone(unite(...covers)),
      isBeside: besideOf(faces.flatMap(({ body, face }) => lowerEdge(body, face))),
    };
  });
}
