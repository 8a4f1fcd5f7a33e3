// One shape, not several. The optimiser leaves a pad alone that carries little, and each piece that hangs on a
// support of its own would pass for part of the shape.
import type { Vec3 } from '../../base/vec';
import { centreOf, type Neighbours, neighboursOf } from '../fem/mesh/neighbours';
import { flood } from '../fem/mesh/pieces';
import type { VoxelMesh } from '../fem/mesh/voxelize';

const indicesOf = (mask: Uint8Array): number[] => [...mask.keys()].filter(e => mask[e]);

/** The pieces of the shape that hold preserve elements, the one with most of them first. */
function piecesWithPads(neighbours: Neighbours, keep: Uint8Array, solid: Uint8Array): number[][] {
  const open = solid.slice();
  const pieces: { elements: number[]; kept: number }[] = [];
  for (const seed of indicesOf(keep)) {
    const elements = flood(neighbours, open, [seed]);
    if (elements.length) pieces.push({ elements, kept: elements.filter(e => keep[e]).length });
  }
  return pieces
    .sort((a, b) => b.kept - a.kept || b.elements.length - a.elements.length)
    .map(one => one.elements);
}

/** The middles of pads that hang on none of the others. */
export function padsApart(mesh: VoxelMesh, keep: Uint8Array, solid: Uint8Array): Vec3[] {
  return piecesWithPads(neighboursOf(mesh), keep, solid)
    .slice(1)
    .map(piece => {
      const centres = piece.filter(e => keep[e]).map(e => centreOf(mesh, e));
      return [0, 1, 2].map(q => centres.reduce((sum, at) => sum + at[q], 0) / centres.length) as Vec3;
    });
}

/** Ties every pad to the rest, each by a strut where the shape was densest. */
export function joined(
  mesh: VoxelMesh,
  keep: Uint8Array,
  density: Float64Array,
  solid: Uint8Array,
): Uint8Array {
  const neighbours = neighboursOf(mesh);
  const shape = solid.slice();
  for (let pieces = piecesWithPads(neighbours, keep, shape); pieces.length > 1; ) {
    const way = cheapestWay(neighbours, density, shape, pieces[1], pieces[0]);
    if (!way) break;
    for (const e of way) {
      shape[e] = 1;
      // Two cells thick, so that it bends as a strut does.
      for (const side of [1, 3, 5]) {
        const beside = neighbours.beside[6 * e + side];
        if (beside < mesh.nel) shape[beside] = 1;
      }
    }
    pieces = piecesWithPads(neighbours, keep, shape);
  }
  return shape;
}

/** From one piece to another through elements that are dear where they are thin. */
function cheapestWay(
  { beside, count }: Neighbours,
  density: Float64Array,
  solid: Uint8Array,
  from: number[],
  to: number[],
): number[] | null {
  const [cost, before] = [new Float64Array(count).fill(Infinity), new Int32Array(count).fill(-1)];
  const goal = new Uint8Array(count);
  for (const e of to) goal[e] = 1;
  for (const e of from) cost[e] = 0;
  let [front, best] = [from, -1];
  while (front.length) {
    const next = new Set<number>();
    for (const e of front)
      for (let side = 6 * e; side < 6 * e + 6; side++) {
        const other = beside[side];
        if (other >= count) continue;
        const price = cost[e] + (solid[other] ? 0.01 : 1.1 - density[other]);
        if (price >= cost[other] - 1e-9 || (best >= 0 && price >= cost[best])) continue;
        cost[other] = price;
        before[other] = e;
        if (goal[other]) best = other;
        else next.add(other);
      }
    front = [...next];
  }
  if (best < 0) return null;
  const way: number[] = [];
  for (let e = before[best]; e >= 0 && before[e] >= 0; e = before[e]) way.push(e);
  return way;
}
