// Whether a solid or a mesh runs through itself, told by how often its triangles close around points beside them.
import { add, dist, scale, type Vec3 } from '../../../../base/vec';
import { edgeMap, meshBounds } from '../../../meshops';
import type { KernelShape } from '../../types';
import { type Bounds, roughBounds } from '../measure';
import { lumpsOf, Skin, STRAYS, trianglesOf } from '../meshing';
import { isSeenWhole } from './star-shaped';
import { compound } from '../shape';

/**
 * Whether a solid that was drawn by an outline on its way lies twice, or inside out, in some place. Rough triangles mostly
 * tell of the wildest, on which fine ones would take seconds.
 */
export const runsThroughItself = (solid: KernelShape): boolean =>
  !isSeenWhole(solid) && (crossesItself(solid, 0.01, 1) || crossesItself(solid, 0.002, 0.4));

function crossesItself(solid: KernelShape, share: number, angular: number): boolean {
  const fine = share * dist(...roughBounds(solid));
  const skin = new Skin(trianglesOf(solid, fine, angular));
  return beside(skin, fine).some(isFolded(skin, fine));
}

/** The same beside some small faces of a large solid. */
export function foldsBeside(solid: KernelShape, faces: readonly KernelShape[], fine: number): boolean {
  const [whole, part] = [solid, compound(faces)].map(shape => new Skin(trianglesOf(shape, fine, 0.3)));
  return beside(part, fine).filter(isFolded(whole, fine)).length > STRAYS;
}

/** Whether pieces of a mesh lie in each other, or twice in the same place. */
export function overlapsItself(shape: KernelShape): boolean {
  const { mesh } = shape.faceted!;
  const boxes = lumpsOf(shape).map(lump => meshBounds(lump.faceted!.mesh));
  const isAlone = ([min, max]: Bounds, i: number) =>
    boxes.every(([low, high], k) => k <= i || min.some((v, c) => v > high[c] || low[c] > max[c]));
  // Nothing more is asked of most meshes, which may have millions of triangles.
  if (boxes.every(isAlone) && edgeMap(mesh.idx).uses.every(count => count < 3)) return false;
  const fine = 0.002 * dist(...meshBounds(mesh));
  const skin = new Skin(mesh);
  const places = beside(skin, fine);
  // Scans run through themselves in small places, which hardly count.
  return places.filter(isFolded(skin, fine)).length > 0.01 * places.length;
}

const beside = (skin: Skin, fine: number): Vec3[] =>
  skin.points(600).flatMap(({ p, n }) => [3, -3].map(side => add(p, scale(n, side * fine))));

const isFolded = (skin: Skin, fine: number) => (p: Vec3) => skin.isAskew(p) && !skin.isNear(p, 1.5 * fine);
