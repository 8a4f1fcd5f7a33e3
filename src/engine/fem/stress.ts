// From displacements to the fields that are shown. The strain of each element is carried on to its corners, where
// it is highest; a node has the mean of its elements, by how much of each is material.
import { clamp } from '../../base/numbers';
import type { Vec3 } from '../../base/vec';
import {
  type CellSize,
  cellMaps,
  type Elastic,
  elemStrain,
  GAUSS,
  gradients,
  hexStiffness,
  lame,
  SGN,
} from './element';
import type { VoxelMesh } from './mesh/voxelize';
import { type Operator, stiffnessOperator } from './solver/multigrid';
import { addScaled, largest, lengths } from './solver/vectors';

export interface StressField {
  vmElem: Float64Array;
  vmNode: Float64Array;
  /** Six components a node. */
  sNode: Float64Array;
  p1: Float64Array;
  p3: Float64Array;
  disp: Float64Array;
  maxVM: number;
  maxDisp: number;
}

export interface StrainField {
  eNode: Float64Array;
  eq: Float64Array;
  maxEq: number;
}

export interface ReactionField {
  /** N on each DOF. */
  R: Float64Array;
  mag: Float64Array;
}

export const vonMises = (s: ArrayLike<number>, at = 0): number =>
  Math.sqrt(
    ((s[at] - s[at + 1]) ** 2 + (s[at + 1] - s[at + 2]) ** 2 + (s[at + 2] - s[at]) ** 2) / 2 +
      3 * (s[at + 3] ** 2 + s[at + 4] ** 2 + s[at + 5] ** 2),
  );

/** The eigenvalues of the rows (a, b, c), (b, d, e), (c, e, f), largest first. */
export function eig3(a: number, b: number, c: number, d: number, e: number, f: number): Vec3 {
  const off = b * b + c * c + e * e;
  if (off < 1e-18) return [a, d, f].sort((x, y) => y - x) as Vec3;
  const q = (a + d + f) / 3;
  const [x, y, z] = [a - q, d - q, f - q];
  const p = Math.sqrt((x * x + y * y + z * z + 2 * off) / 6);
  const det = x * (y * z - e * e) - b * (b * z - e * c) + c * (b * e - y * c);
  const angle = Math.acos(clamp(det / (2 * p ** 3), -1, 1)) / 3;
  const [first, last] = [q + 2 * p * Math.cos(angle), q + 2 * p * Math.cos(angle + (2 * Math.PI) / 3)];
  return [first, 3 * q - first - last, last];
}

/** Of values with `comps` numbers an element. */
export function nodalMeans(mesh: VoxelMesh, values: ArrayLike<number>, comps = 1): Float64Array {
  return cornerMeans(mesh, comps, (e, own) => {
    for (let at = 0; at < own.length; at++) own[at] = values[comps * e + (at % comps)];
  });
}

/** `write` tells the values of an element at its eight corners, one corner after the other. */
export function cornerMeans(
  { elems, nnode, nel, share }: VoxelMesh,
  comps: number,
  write: (element: number, own: Float64Array) => void,
): Float64Array {
  const [sums, weights, own] = [comps * nnode, nnode, 8 * comps].map(length => new Float64Array(length));
  for (let e = 0; e < nel; e++) {
    write(e, own);
    const weight = share ? share[e] : 1;
    for (let a = 0, at = 0; a < 8; a++) {
      const node = elems[8 * e + a];
      weights[node] += weight;
      for (let to = comps * node; to < comps * node + comps; to++) sums[to] += weight * own[at++];
    }
  }
  for (let n = 0, at = 0; n < nnode; n++) for (let q = 0; q < comps; q++) sums[at++] /= weights[n];
  return sums;
}

/** What a corner has of each Gauss point's value, in a straight line through them. */
const OUTWARDS = SGN.map(corner =>
  GAUSS.map(point => corner.reduce((product, side, q) => (product * (1 + 3 * side * point[q])) / 2, 1)),
);

/** Six rows for each corner, from such rows for each Gauss point. */
const atCorners = (points: Float64Array[]): Float64Array =>
  Float64Array.from({ length: 8 * points[0].length }, (_, at) => {
    const shares = OUTWARDS[Math.floor(at / points[0].length)];
    return points.reduce((sum, rows, p) => sum + shares[p] * rows[at % rows.length], 0);
  });

/** Writes the six strains at each corner of a cell from its displacements and, where it is heated, from its growth. */
export function cornerStrains(size: CellSize, mat: Elastic) {
  const { strain, swelling } = cellMaps(size, mat);
  const [fromMoves, fromHeat] = [atCorners(strain), atCorners(swelling)];
  return (moves: Float64Array, own: Float64Array, growth?: Float64Array): void => {
    for (let row = 0, at = 0, warm = 0; row < 48; row++) {
      let sum = 0;
      for (let i = 0; i < 24; i++) sum += fromMoves[at++] * moves[i];
      if (growth) for (let a = 0; a < 8; a++) sum += fromHeat[warm++] * growth[a];
      own[row] = sum;
    }
  };
}

/** Six a node. `expansion` is the share by which each node swells, where the part is not of one temperature. */
export function nodalStrains(
  mesh: VoxelMesh,
  mat: Elastic,
  u: Float64Array,
  expansion?: Float64Array,
): Float64Array {
  const strain = cornerStrains(mesh, mat);
  const [moves, growth] = [new Float64Array(24), expansion && new Float64Array(8)];
  return cornerMeans(mesh, 6, (e, own) => {
    ownValues(mesh, e, u, moves);
    if (growth) for (let a = 0; a < 8; a++) growth[a] = expansion![mesh.elems[8 * e + a]];
    strain(moves, own, growth);
  });
}

/** The displacements of an element's corners. */
export function ownValues({ elems }: VoxelMesh, e: number, u: Float64Array, to: Float64Array): void {
  for (let a = 0, at = 0; a < 8; a++)
    for (let from = 3 * elems[8 * e + a], end = from + 3; from < end; from++) to[at++] = u[from];
}

export function elementStrains(mesh: VoxelMesh, u: Float64Array, out = new Float64Array(6 * mesh.nel)) {
  const centre = gradients(mesh);
  const strain = new Float64Array(6);
  for (let e = 0; e < mesh.nel; e++) {
    elemStrain(mesh.elems, u, e, centre, strain);
    for (let q = 0; q < 6; q++) out[6 * e + q] = strain[q];
  }
  return out;
}

/** Turns strains into stresses, in place. */
export function hooke(mat: Elastic, s: Float64Array): Float64Array {
  const { lambda, G } = lame(mat);
  for (let at = 0; at < s.length; at += 6) {
    const swelling = lambda * (s[at] + s[at + 1] + s[at + 2]);
    for (let q = at; q < at + 3; q++) {
      s[q] = swelling + 2 * G * s[q];
      s[q + 3] *= G;
    }
  }
  return s;
}

/** From six stresses a node, and for each point behind the nodes. */
export function stressField(mesh: VoxelMesh, s: Float64Array, u: Float64Array | null): StressField {
  const [vmNode, p1, p3] = [0, 1, 2].map(() => new Float64Array(s.length / 6));
  for (let n = 0, at = 0; at < s.length; n++, at += 6) {
    vmNode[n] = vonMises(s, at);
    const principal = eig3(s[at], s[at + 3], s[at + 5], s[at + 1], s[at + 4], s[at + 2]);
    p1[n] = principal[0];
    p3[n] = principal[2];
  }
  const vmElem = new Float64Array(mesh.nel);
  for (let at = 0; at < mesh.elems.length; at++) vmElem[at >> 3] += vmNode[mesh.elems[at]] / 8;
  const disp = u ? lengths(u) : new Float64Array(mesh.nnode);
  return { vmElem, vmNode, sNode: s, p1, p3, disp, maxVM: largest(vmNode), maxDisp: largest(disp) };
}

/** Six a node. Only the strain beyond its own `expansion` stresses a part. */
export function nodalStresses(
  mesh: VoxelMesh,
  mat: Elastic,
  u: Float64Array,
  expansion?: Float64Array,
): Float64Array {
  const strain = nodalStrains(mesh, mat, u, expansion);
  if (expansion)
    for (let n = 0, at = 0; n < mesh.nnode; n++, at += 6)
      for (let q = at; q < at + 3; q++) strain[q] -= expansion[n];
  return hooke(mat, strain);
}

export const stresses = (mesh: VoxelMesh, mat: Elastic, u: Float64Array): StressField =>
  stressField(mesh, nodalStresses(mesh, mat, u), u);

export const strains = (mesh: VoxelMesh, mat: Elastic, u: Float64Array): StrainField =>
  strainField(nodalStrains(mesh, mat, u));

/** The elastic strains that belong to stresses. */
export function strainsUnder({ E, nu }: Elastic, s: Float64Array): StrainField {
  const e = s.map((own, at) => {
    if (at % 6 > 2) return (2 * (1 + nu) * own) / E;
    const first = at - (at % 6);
    return ((1 + nu) * own - nu * (s[first] + s[first + 1] + s[first + 2])) / E;
  });
  return strainField(e);
}

/** From six strains a node. */
function strainField(e: Float64Array): StrainField {
  const eq = new Float64Array(e.length / 6);
  for (let n = 0, at = 0; n < eq.length; n++, at += 6) {
    const normal = (e[at] - e[at + 1]) ** 2 + (e[at + 1] - e[at + 2]) ** 2 + (e[at + 2] - e[at]) ** 2;
    eq[n] = Math.sqrt((2 / 9) * normal + (e[at + 3] ** 2 + e[at + 4] ** 2 + e[at + 5] ** 2) / 3);
  }
  return { eNode: e, eq, maxEq: largest(eq) };
}

export const stiffnessOf = (mesh: VoxelMesh, { E, nu }: Elastic): Operator =>
  stiffnessOperator(mesh, hexStiffness(mesh, E, nu));

/** K u, with one matrix for all elements and nothing held. */
export function applyK(
  mesh: VoxelMesh,
  Ke: Float64Array,
  u: Float64Array,
  out = new Float64Array(u.length),
): Float64Array {
  stiffnessOperator(mesh, Ke)(u, out);
  return out;
}

export function reactions(mesh: VoxelMesh, mat: Elastic, u: Float64Array, F: Float64Array) {
  const R = applyK(mesh, hexStiffness(mesh, mat.E, mat.nu), u);
  addScaled(R, -1, F);
  return {
    R,
    mag: lengths(R),
    /** The resultant at some nodes. */
    sumAt: (nodes: number[]): Vec3 =>
      sumAt(
        R,
        nodes.flatMap(node => [3 * node, 3 * node + 1, 3 * node + 2]),
      ),
  };
}

/** The resultant of the forces on some DOFs. */
export function sumAt(R: Float64Array, dofs: Iterable<number>): Vec3 {
  const sum: Vec3 = [0, 0, 0];
  for (const dof of dofs) sum[dof % 3] += R[dof];
  return sum;
}
