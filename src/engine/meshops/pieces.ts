// The pieces that a mesh falls into, which of them are closed, and which are hollows of others.
import { addTo } from '../../base/maps';
import { Sets } from '../../base/sets';
import type { Vec3 } from '../../base/vec';
import { type EdgeMap, edgeMap } from './edges';
import { cornersOf, flipped, meshVolume, type TriMesh, triangleOf } from './mesh';

/** The triangles that hang together by their edges, piece by piece. */
export function piecesOf(idx: Uint32Array, { edgeOf, first }: EdgeMap = edgeMap(idx)): number[][] {
  const count = idx.length / 3;
  const joined = new Sets(count);
  for (let side = 0; side < idx.length; side++)
    joined.join(triangleOf(side), triangleOf(first[edgeOf[side]]));
  const pieces = new Map<number, number[]>();
  for (let t = 0; t < count; t++) addTo(pieces, joined.root(t), t);
  return [...pieces.values()];
}

/** An outer skin with the skins of its hollows, or an open sheet alone. */
export interface MeshLump {
  shells: number[][];
  closed: boolean;
}

/** The lumps of a welded mesh, and the mesh with those turned over that were inside out. */
export function sortLumps(mesh: TriMesh): { mesh: TriMesh; lumps: MeshLump[] } {
  const edges = edgeMap(mesh.idx);
  const isOpen = (side: number) => edges.uses[edges.edgeOf[side]] % 2 === 1;
  const all = piecesOf(mesh.idx, edges).map(piece => ({
    shells: [piece],
    closed: !piece.some(t => isOpen(3 * t) || isOpen(3 * t + 1) || isOpen(3 * t + 2)),
    volume: meshVolume(mesh, piece),
  }));
  const solid = all.filter(lump => lump.closed && lump.volume > 0).sort((p, q) => p.volume - q.volume);
  const lumps = all.filter(({ shells: [piece], closed, volume }) => {
    if (!closed || volume >= 0) return true;
    const [corner] = cornersOf(mesh, piece[0]);
    const around = solid.find(lump => lump.volume > -volume && isWithin(mesh, corner, lump.shells[0]));
    around?.shells.push(piece);
    return !around;
  });
  const insideOut = lumps.flatMap(lump => (lump.closed && lump.volume < 0 ? lump.shells[0] : []));
  return { mesh: insideOut.length ? flipped(mesh, insideOut) : mesh, lumps };
}

/** Counts how often a ray from the point goes through the piece. */
function isWithin({ pos, idx }: TriMesh, [x, y, z]: Vec3, piece: readonly number[]): boolean {
  // The ray leans, so that it does not run along the walls of upright parts.
  const height = (v: number) => pos[3 * v + 2] - z;
  const across = (v: number) => pos[3 * v] - x - 0.1234567 * height(v);
  const along = (v: number) => pos[3 * v + 1] - y - 0.0765432 * height(v);
  let inside = false;
  for (const t of piece) {
    let cut: number[] | undefined;
    for (let k = 0; k < 3; k++) {
      const a = idx[3 * t + k];
      const b = idx[3 * t + ((k + 1) % 3)];
      if (along(a) > 0 === along(b) > 0) continue;
      const f = along(a) / (along(a) - along(b));
      (cut ??= []).push(across(a) + f * (across(b) - across(a)), height(a) + f * (height(b) - height(a)));
    }
    if (!cut) continue;
    // The triangle is cut at the ray's level from one side to the other.
    const [x0, z0, x1, z1] = cut;
    if (x0 > 0 !== x1 > 0 && z0 - (x0 * (z1 - z0)) / (x1 - x0) > 0) inside = !inside;
  }
  return inside;
}
