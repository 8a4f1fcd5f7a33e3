// Bodies made of triangles. The kernel takes seconds to make faces of a hundred thousand, so such a
// shape stays a mesh, is measured, shown and moved as one, and goes into the kernel only when an
// operation on solids asks for it.
import type { TopoDS_Shape } from 'replicad-opencascadejs';
import type { Mat4 } from '../../../../base/vec';
import {
  cornersOfSome,
  flipped,
  type MeshLump,
  sortLumps,
  stlBytes,
  stlText,
  subMesh,
  type TriMesh,
  transformed,
  triangleCount,
  weld,
  withoutCaps,
} from '../../../meshops';
import type { Faceted, KernelShape } from '../../types';
import { oc, scoped } from '../runtime';
import { isClosed, shellOf, solidOf } from '../build';
import { compound, goThrough, wrap } from '../shape';

const DENSE = 20_000; // triangles
/** With more, the kernel takes many minutes. Of 150,000 faces it can make a solid, and then has no memory left to show it. */
const MOST_FACES = 120_000;
const NO_MESH = 'Could not rebuild the mesh';

/** One solid for each closed piece of the mesh, less its hollows; open pieces stay sheets. */
export function shapeFromTriangles(pos: ArrayLike<number>, idx: ArrayLike<number>): KernelShape {
  const { mesh, lumps } = sortLumps(weld(pos, idx));
  if (!lumps.length) throw new Error(NO_MESH);
  return new MeshShape(mesh, lumps);
}

/** The lumps of a shape made of triangles, each as a shape of its own. */
export const lumpsOf = (shape: KernelShape): KernelShape[] => (shape as MeshShape).lumpShapes();

/** A solid of the same triangles, whose corners are as exact as those of the mesh: else they are rounded to single precision. */
export const exactSolid = (shape: KernelShape, mesh: TriMesh): KernelShape =>
  inKernel(mesh, (shape as MeshShape).lumps, stlText);

/** A shape made of triangles, with all of them turned over. */
export const turnedOver = (shape: KernelShape): KernelShape => (shape as MeshShape).with(flipped(shape.mesh));

let made = 0;

class MeshShape implements KernelShape, Faceted {
  readonly [opaque: string]: any;
  /** The kernel's own are positive. */
  readonly hashCode = -++made;
  #solid?: KernelShape;

  constructor(
    readonly mesh: TriMesh,
    readonly lumps: readonly MeshLump[],
  ) {}

  get faceted(): Faceted {
    return this;
  }
  get dense(): boolean {
    return triangleCount(this.mesh) > DENSE;
  }
  get closed(): boolean {
    return this.lumps.every(lump => lump.closed);
  }
  get wrapped(): TopoDS_Shape {
    if (!this.#solid) goThrough(this);
    return (this.#solid ??= inKernel(this.mesh, this.lumps)).wrapped;
  }

  with = (mesh: TriMesh) => new MeshShape(mesh, this.lumps);
  transformed = (m: Mat4) => this.with(transformed(this.mesh, m));
  solids = () => this.lumpShapes().filter(shape => shape.closed);
  /** Nothing ever uses it up. */
  clone = () => this;
  serialize = (): string => (this.#solid ??= inKernel(this.mesh, this.lumps)).serialize();

  lumpShapes(): MeshShape[] {
    if (this.lumps.length === 1) return [this];
    return this.lumps.map(({ shells, closed }) => {
      let t = 0;
      const own = { shells: shells.map(shell => shell.map(() => t++)), closed };
      return new MeshShape(subMesh(this.mesh, shells.flat()), [own]);
    });
  }
}

type WriteStl = (pos: Float64Array, idx: Uint32Array) => Uint8Array | string;

function inKernel(mesh: TriMesh, lumps: readonly MeshLump[], write: WriteStl = binaryForKernel): KernelShape {
  const count = triangleCount(mesh);
  if (count > MOST_FACES)
    throw new Error(`A mesh of ${count} triangles is too fine to work on as a solid — reduce it first`);
  const { pos, idx } = withoutCaps(mesh);
  const pieces = lumps.flatMap(lump => {
    const shells = lump.shells.map(shell => shellOf([readFaces(write(pos, cornersOfSome(idx, shell)))]));
    if (shells.every(isClosed)) return solidOf(shells);
    return shells.map(shell => (isClosed(shell) ? solidOf([shell]) : shell));
  });
  return pieces.length > 1 ? compound(pieces) : pieces[0];
}

/** The kernel takes a file without such bytes near its start for text. */
const binaryForKernel: WriteStl = (pos, idx) => stlBytes(pos, idx).fill(0xff, 0, 80);

const readFaces = (file: Uint8Array | string): KernelShape =>
  scoped(keep => {
    const k = oc();
    const name = 'triangles.stl';
    k.FS.writeFile(name, file);
    try {
      const shape = new k.TopoDS_Shape();
      if (!keep(new k.StlAPI_Reader()).Read(shape, name)) throw new Error(NO_MESH);
      return wrap(shape);
    } finally {
      k.FS.unlink(name);
    }
  });
