// What is wrong with meshes from scanners and other programs: gaps, doubled triangles, specks,
// triangles turned over, holes.
import { PointTable } from '../../base/weld';
import { edgeMap } from './edges';
import { eraseAndFill } from './holes';
import { allTriangles, cornersOfSome, meshArea, type TriMesh, triangleOf, triNormal, turnOver } from './mesh';
import { piecesOf } from './pieces';
import { weld } from './weld';

/** "close" fills holes, "stitch" welds wider gaps and clears away rubbish, "rebuild" does both and orients. */
export function repairTriangles(mesh: TriMesh, type = 'close'): TriMesh {
  const welded = weld(mesh.pos, mesh.idx, type === 'close' ? 1e-4 : 1e-3);
  const { pos } = welded;
  let { idx } = welded;
  if (type === 'stitch' || type === 'rebuild') idx = dropSmallPieces(pos, dropDuplicates(pos, idx));
  if (type === 'rebuild') idx = orientConsistently(idx);
  return type === 'close' || type === 'rebuild' ? eraseAndFill(pos, idx, new Set()) : { pos, idx };
}

/**
 * Without triangles that have no area, and of those with the same corners all but one. Where solids lie wall on wall, both
 * walls go: one of them would be left within.
 */
function dropDuplicates(pos: Float64Array, idx: Uint32Array): Uint32Array {
  const { edgeOf, uses } = edgeMap(idx);
  const seen = new PointTable(idx.length / 3, 1);
  const firsts: number[] = [];
  const walls = new Set<number>();
  const isShared = (t: number) => [0, 1, 2].every(k => uses[edgeOf[3 * t + k]] % 2 === 0);
  const sets = Uint32Array.from(allTriangles(idx), t => {
    const set = seen.id(idx.slice(3 * t, 3 * t + 3).sort(), 0);
    const first = (firsts[set] ??= t);
    if (first !== t && runsUp(idx, first) !== runsUp(idx, t) && isShared(t)) walls.add(set);
    return set;
  });
  const kept = allTriangles(idx).filter(
    t => triNormal(pos, idx, t)[3] >= 1e-12 && firsts[sets[t]] === t && !walls.has(sets[t]),
  );
  return cornersOfSome(idx, kept);
}

/** Tells a triangle from the same one turned over. */
const runsUp = (idx: Uint32Array, t: number): boolean => {
  const [a, b, c] = idx.subarray(3 * t, 3 * t + 3);
  return Number(a < b) + Number(b < c) + Number(c < a) > 1;
};

/** Without specks: pieces of fewer than four triangles, or of a hundredth of the largest both in number and in area. */
function dropSmallPieces(pos: Float64Array, idx: Uint32Array): Uint32Array {
  const pieces = piecesOf(idx).map(piece => ({
    piece,
    area: meshArea({ pos, idx: cornersOfSome(idx, piece) }),
  }));
  const most = pieces.reduce((so, { piece }) => Math.max(so, piece.length), 0);
  const widest = pieces.reduce((so, { area }) => Math.max(so, area), 0);
  // A flat wall has few triangles, however large it is.
  const isSpeck = ({ piece, area }: (typeof pieces)[0]) =>
    piece.length < 4 || (piece.length < 0.01 * most && area < 0.01 * widest);
  const kept = pieces.filter(one => !isSpeck(one)).flatMap(({ piece }) => piece);
  return cornersOfSome(idx, Uint32Array.from(kept).sort());
}

/** Every piece takes the orientation of its first triangle. */
function orientConsistently(idx: Uint32Array): Uint32Array {
  const { edgeOf, first, next, uses } = edgeMap(idx);
  const oriented = idx.slice();
  // 1 for a triangle that stays as it is, -1 for one that is turned over, 0 until it is reached.
  const senses = new Int8Array(idx.length / 3);
  for (let seed = 0; seed < senses.length; seed++) {
    if (senses[seed]) continue;
    senses[seed] = 1;
    const stack = [seed];
    for (let t = stack.pop(); t !== undefined; t = stack.pop())
      for (let side = 3 * t; side < 3 * t + 3; side++) {
        // Where two solids touch along an edge, none of the four can tell how the others lie.
        if (uses[edgeOf[side]] === 4) continue;
        for (let other = first[edgeOf[side]]; other >= 0; other = next[other]) {
          const neighbour = triangleOf(other);
          if (senses[neighbour]) continue;
          senses[neighbour] = idx[other] === idx[side] ? -senses[t] : senses[t];
          if (senses[neighbour] < 0) turnOver(oriented, neighbour);
          stack.push(neighbour);
        }
      }
  }
  return oriented;
}
