// Nodal fields at any point of the model, and the outline of the mesh.
import { clamp } from '../../../base/numbers';
import type { Vec3 } from '../../../base/vec';
import type { VoxelMesh } from './voxelize';

/** The cells within two of a cell, nearest first. */
const AROUND = Array.from(
  { length: 125 },
  (_, n): Vec3 => [(n % 5) - 2, (Math.floor(n / 5) % 5) - 2, Math.floor(n / 25) - 2],
).sort((a, b) => Math.hypot(...a) - Math.hypot(...b));

/** So many of them touch it, or are it. */
const BESIDE = 27;

export const isFilled = ({ nx, ny, nz, cell }: VoxelMesh, i: number, j: number, k: number): boolean =>
  i >= 0 && j >= 0 && k >= 0 && i < nx && j < ny && k < nz && cell[(k * ny + j) * nx + i] === 1;

/** Reads fields at one point after another. A point beside the mesh takes the nearest filled cell's face. */
export class Sampler {
  readonly nodes = new Int32Array(8);
  readonly weights = new Float64Array(8);
  /** Where the point lies along each side of its cell; below 0 and above 1 beside the material. */
  readonly within = new Float64Array(3);

  /** How many cells the point lay beside the material. */
  outside = 0;
  /** The cell that was read. */
  cell = 0;

  private readonly between = { nodes: new Int32Array(8), weights: new Float64Array(8) };

  constructor(private readonly mesh: VoxelMesh) {}

  /** False, and every value 0, more than two cells from the material. */
  moveTo(x: number, y: number, z: number): boolean {
    const { mesh, nodes, weights } = this;
    const { nx, ny, nz, axes } = mesh;
    if (axes) [x, y, z] = axes.map(([a, b, c]) => a * x + b * y + c * z);
    // biome-ignore format: the point in cells, and its cell
    const u = (x - mesh.x0) / mesh.hx, v = (y - mesh.y0) / mesh.hy, w = (z - mesh.z0) / mesh.hz,
      i0 = clamp(Math.floor(u), 0, nx - 1), j0 = clamp(Math.floor(v), 0, ny - 1), k0 = clamp(Math.floor(w), 0, nz - 1);
    let nearest = Infinity;
    for (let n = 0; n < AROUND.length; n++) {
      // All the others are at least a cell away.
      if (n === BESIDE && nearest <= 1) return true;
      const offset = AROUND[n];
      // biome-ignore format: a cell
      const i = i0 + offset[0], j = j0 + offset[1], k = k0 + offset[2];
      if (!isFilled(mesh, i, j, k)) continue;
      // biome-ignore format: the point within it
      const du = u - i, dv = v - j, dw = w - k,
        fx = clamp(du, 0, 1), fy = clamp(dv, 0, 1), fz = clamp(dw, 0, 1),
        away = (du - fx) ** 2 + (dv - fy) ** 2 + (dw - fz) ** 2;
      // Of cells on two sides, the first would be another one on the other half of a symmetric part.
      if (away >= nearest) continue;
      nearest = away;
      this.outside = Math.abs(du - fx) + Math.abs(dv - fy) + Math.abs(dw - fz);
      this.cell = (k * ny + j) * nx + i;
      this.within[0] = du;
      this.within[1] = dv;
      this.within[2] = dw;
      for (let a = 0; a < 8; a++) {
        nodes[a] = mesh.nodeId[((k + (a >> 2)) * (ny + 1) + j + ((a >> 1) & 1)) * (nx + 1) + i + (a & 1)];
        weights[a] = (a & 1 ? fx : 1 - fx) * (a & 2 ? fy : 1 - fy) * (a & 4 ? fz : 1 - fz);
      }
      if (!away) return true;
    }
    if (nearest < Infinity) return true;
    weights.fill(0);
    return false;
  }

  /** Component `q` of a field with `comps` values a node. */
  read(field: ArrayLike<number>, comps = 1, q = 0): number {
    const { nodes, weights } = field.length > comps * this.mesh.nnode ? this.nearest() : this;
    let sum = 0;
    for (let a = 0; a < 8; a++) sum += weights[a] * field[comps * nodes[a] + q];
    return sum;
  }

  /** How many times finer than its cells the mesh knows the stress at a point. */
  splitAt(x: number, y: number, z: number): number {
    const { finer } = this.mesh;
    return (finer?.cells.size && this.moveTo(x, y, z) && finer.cells.get(this.cell)?.split) || 1;
  }

  /** The points round the last one, and their weights, in a field that goes on behind the nodes. */
  nearest(): Pick<Sampler, 'nodes' | 'weights'> {
    const own = this.mesh.finer?.cells.get(this.cell);
    if (!own) return this;
    const { split, from } = own;
    const [x, y, z] = this.within;
    const { nodes, weights } = this.between;
    // biome-ignore format: the point in parts of the cell
    const u = split * clamp(x, 0, 1), v = split * clamp(y, 0, 1), w = split * clamp(z, 0, 1),
      i = Math.min(split - 1, Math.floor(u)), j = Math.min(split - 1, Math.floor(v)), k = Math.min(split - 1, Math.floor(w));
    for (let a = 0; a < 8; a++) {
      nodes[a] =
        this.mesh.nnode +
        from +
        ((k + (a >> 2)) * (split + 1) + j + ((a >> 1) & 1)) * (split + 1) +
        i +
        (a & 1);
      weights[a] = (a & 1 ? u - i : 1 - u + i) * (a & 2 ? v - j : 1 - v + j) * (a & 4 ? w - k : 1 - w + k);
    }
    return this.between;
  }
}

/** Reads one value at a point, or a list of them where the field has several `comps` a node. */
export function sampler(mesh: VoxelMesh) {
  const at = new Sampler(mesh);
  function read(x: number, y: number, z: number, field: ArrayLike<number>): number;
  function read(x: number, y: number, z: number, field: ArrayLike<number>, comps: number): number[];
  function read(x: number, y: number, z: number, field: ArrayLike<number>, comps = 1): number | number[] {
    at.moveTo(x, y, z);
    if (comps === 1) return at.read(field);
    return Array.from({ length: comps }, (_, q) => at.read(field, comps, q));
  }
  return read;
}

/**
 * Towards each neighbour of a cell, and the corners of the face between them, counter-clockwise from outside.
 * The diagonal from the first corner runs the same way on opposite faces.
 */
// biome-ignore format: a table
const FACES: [Vec3, number[]][] = [
  [[-1, 0, 0], [0, 4, 7, 3]], [[1, 0, 0], [1, 2, 6, 5]], [[0, -1, 0], [0, 1, 5, 4]],
  [[0, 1, 0], [3, 7, 6, 2]], [[0, 0, -1], [0, 3, 2, 1]], [[0, 0, 1], [4, 5, 6, 7]],
];

/** Hands over each cell face that has no cell beyond it: its four nodes, and which way it looks. */
export function eachOuterFace(mesh: VoxelMesh, see: (nodes: number[], outwards: Vec3) => void): void {
  for (let k = 0, c = 0, at = 0; k < mesh.nz; k++)
    for (let j = 0; j < mesh.ny; j++)
      for (let i = 0; i < mesh.nx; i++, c++) {
        if (!mesh.cell[c]) continue;
        for (const [to, corners] of FACES)
          if (!isFilled(mesh, i + to[0], j + to[1], k + to[2]))
            see(
              corners.map(a => mesh.elems[at + a]),
              to,
            );
        at += 8;
      }
}

/** The two ends of each side of each outer cell face, three coordinates each, moved by `k` times `u`. */
export function boundaryEdges(mesh: VoxelMesh, u?: ArrayLike<number> | null, k = 0): number[] {
  const ends: number[] = [];
  eachOuterFace(mesh, ([a, b, c, d]) => {
    for (const node of [a, b, b, c, c, d, d, a])
      for (let at = 3 * node; at < 3 * node + 3; at++) ends.push(mesh.nodes[at] + (u ? k * u[at] : 0));
  });
  return ends;
}
