// The judge of walls that hollow a solid out, or stand on it: by points on both sides of its skin. Two kinds are judged
// apart on purpose: walls on sheets (`faultsOf` in `kinds/sheets`), which have two sides and end at rims, and those of
// wares (`walled` in `kinds/wares`), which are told from sizes alone, without asking the kernel.
import { add, dot, scale, sub, type Vec3 } from '../../../../base/vec';
import { attempt, closedMesh, compound, distanceTo, edgesOf, facesOf, isFlatFace, nearestTo, planeOfFace, trianglesOf } from '../../occt'; // biome-ignore format: one line
import { Skin } from '../../occt/meshing/membership';
import { pointsWithin } from '../../occt/meshing/within';
import { heightOver, spikesOf } from '../../occt/offsets/proof/skin-corners';
import type { KernelShape } from '../../types';

export interface Wall {
  thickness: number;
  direction: 'inside' | 'outside' | 'center';
  /** Faces of the solid. */
  open: KernelShape[];
}

/** The feature `s` that makes it. */
export const shellOf = (body: string, { thickness, direction, open }: Wall) => ({
  id: 's',
  type: 'shell',
  body,
  thickness,
  direction,
  faces: open.map(face => pointsWithin(face)[0]),
});

/** How far it reaches inwards and outwards. */
export const reachOf = ({ thickness, direction }: Wall): number[] =>
  ({ inside: [1, 0], outside: [0, 1], center: [0.5, 0.5] })[direction].map(share => share * thickness);

/** What is wrong with the wall that a solid became, if anything. Of all points, a share `most` may be wrong. */
export function faultInWall(
  solid: KernelShape,
  wall: Wall,
  result: KernelShape,
  most = 0,
): string | undefined {
  const { missing, surplus, points } = judged(solid, wall, result);
  if (missing + surplus > most * points) return `${missing} missing and ${surplus} too many of ${points}`;
  if (!attempt(() => closedMesh(result))) return 'does not close';
}

/** At how many points material is missing, or too much. */
export function judged(solid: KernelShape, wall: Wall, result: KernelShape) {
  const { thickness, open } = wall;
  const kept = facesOf(solid).filter(face => !open.includes(face));
  const fine = 0.01 * thickness + 0.005;
  const skinOf = (shape: KernelShape) => new Skin(trianglesOf(shape, fine, 0.1));
  const [whole, skin, mouth, made] = [solid, compound(kept), compound(open), result].map(skinOf);
  const [inwards, outwards] = reachOf(wall);
  let [missing, surplus, points] = [0, 0, 0];
  const off = Math.max(0.05 * thickness, 0.03);
  const [sheet, edges] = [compound(kept), compound(edgesOf(solid))];
  // A wall ends in the plane of its opening, also where it leans over it.
  const planes = open.filter(isFlatFace).map(planeOfFace);
  const isBeyondRim = (p: Vec3) => !whole.has(p) && planes.some(({ o, n }) => dot(sub(p, o), n) > -1e-6) && mouth.isNear(p, 5 * thickness); // biome-ignore format: one test
  const spikes = [true, false].map(inwards => spikesOf(solid, kept, inwards, p => whole.has(p), 4 * fine));
  // A corner may be sharp. Another face may lie nearer to it than its edge.
  const isInCorner = (p: Vec3, wall: number) => {
    const { distance, a } = nearestTo(sheet, p);
    return (
      distance < wall + off ||
      (distance < 5 * wall && distanceTo(edges, a) < 1e-3) ||
      spikes[whole.has(p) ? 0 : 1].some(
        ([edge, sides]) =>
          sides.every(face => heightOver(face, p) < wall + off) && distanceTo(edge, p) < 5 * wall,
      )
    );
  };
  for (const { p: foot, n } of skin.points(250))
    for (const depth of [
      -1.7 * outwards - 0.3,
      -0.5 * outwards,
      0.5 * inwards,
      0.9 * inwards,
      1.2 * inwards,
      2.5 * inwards,
    ]) {
      const p = add(foot, scale(n, -depth));
      const wall = whole.has(p) ? inwards : outwards;
      if (skin.isNear(p, off) || mouth.isNear(p, 1.6 * thickness) || isBeyondRim(p)) continue;
      points++;
      // Triangles may miss a piece of a face, or cut it short. The kernel itself knows better where a point lies.
      const has = () => distanceTo(result, p) < 1e-9;
      if (made.has(p)) {
        if (!skin.isNear(p, wall + off) && !isInCorner(p, wall) && has()) surplus++;
      } else if (skin.isNear(p, wall - off) && distanceTo(sheet, p) < wall - off && !has()) missing++;
    }
  return { missing, surplus, points };
}
