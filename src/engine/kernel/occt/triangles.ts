// Bodies made of triangles.
import { addTo } from '../../../base/maps';
import { Sets } from '../../../base/sets';
import type { KernelShape } from '../types';
import { KernelFailure } from './errors';
import { sortHollows } from './hollows';
import { oc, type R } from './kernel';
import { scoped } from './scope';
import { isClosed, shellOf, solidOf } from './sewing';
import { compound, wrap } from './topology';

/** Corners as x, y, z, one after another, and three of them for each triangle. */
export interface Triangles {
  pos: Float64Array;
  idx: Uint32Array;
}

/** `tolerance` in millimetres, `angular` in radians. */
export function trianglesOf(shape: KernelShape, tolerance = 0.05, angular = 0.2): Triangles {
  const solid = shape as any as InstanceType<typeof R.Solid>;
  const { vertices, triangles } = solid.mesh({ tolerance, angularTolerance: angular });
  return { pos: Float64Array.from(vertices), idx: Uint32Array.from(triangles) };
}

/** One solid for each closed piece of the mesh, less its hollows; open pieces stay sheets. */
export function shapeFromTriangles(pos: ArrayLike<number>, idx: ArrayLike<number>): KernelShape {
  const pieces = sortHollows({ pos, idx }, piecesOf(pos, idx)).flatMap(({ piece, hollows }) => {
    const shells = [piece, ...hollows].map(triangles => shellOf([readFaces(stl(pos, idx, triangles))]));
    if (shells.every(isClosed)) return solidOf(shells);
    return shells.map(shell => (isClosed(shell) ? solidOf([shell]) : shell));
  });
  if (!pieces.length) throw new KernelFailure('there are no triangles');
  return pieces.length > 1 ? compound(pieces) : pieces[0];
}

/** The triangles of each piece that hangs together. */
function piecesOf(pos: ArrayLike<number>, idx: ArrayLike<number>): number[][] {
  const joined = new Sets(idx.length);
  const corners = new Map<string, number>();
  const cornerOf = (v: number): number => {
    const key = [0, 1, 2].map(i => Math.round(pos[3 * v + i] * 1e5)).join();
    let corner = corners.get(key);
    if (corner === undefined) {
      corner = corners.size;
      corners.set(key, corner);
    }
    return corner;
  };
  const first: number[] = [];
  for (let t = 0; t < idx.length / 3; t++) {
    const [a, b, c] = [0, 1, 2].map(i => cornerOf(idx[3 * t + i]));
    first.push(a);
    joined.join(b, a);
    joined.join(c, a);
  }
  const pieces = new Map<number, number[]>();
  for (const [t, corner] of first.entries()) addTo(pieces, joined.root(corner), t);
  return [...pieces.values()];
}

/** A binary STL file of some of the triangles. */
function stl(pos: ArrayLike<number>, idx: ArrayLike<number>, triangles: readonly number[]): Uint8Array {
  const bytes = new Uint8Array(84 + 50 * triangles.length);
  // The kernel takes a file without such bytes near its start for text.
  bytes.fill(0xff, 0, 80);
  const view = new DataView(bytes.buffer);
  view.setUint32(80, triangles.length, true);
  triangles.forEach((t, n) => {
    for (let c = 0; c < 3; c++)
      for (let i = 0; i < 3; i++)
        view.setFloat32(84 + 50 * n + 12 * (c + 1) + 4 * i, pos[3 * idx[3 * t + c] + i], true);
  });
  return bytes;
}

const readFaces = (file: Uint8Array): KernelShape =>
  scoped(keep => {
    const k = oc();
    const name = 'triangles.stl';
    k.FS.writeFile(name, file);
    try {
      const shape = new k.TopoDS_Shape();
      if (!keep(new k.StlAPI_Reader()).Read(shape, name))
        throw new KernelFailure('Could not rebuild the mesh');
      return wrap(shape);
    } finally {
      k.FS.unlink(name);
    }
  });
