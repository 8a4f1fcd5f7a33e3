// From displacements to the fields that are shown. Each element has one strain, taken at its centre; a node
// has the mean of its elements.
import { clamp } from '../../base/numbers';
import type { Vec3 } from '../../base/vec';
import { type Elastic, elemStrain, gradients, hexStiffness, lame } from './element';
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
export function nodalMeans({ elems, nnode }: VoxelMesh, values: ArrayLike<number>, comps = 1): Float64Array {
  const sums = new Float64Array(comps * nnode);
  const count = new Uint8Array(nnode);
  for (let at = 0; at < elems.length; at++) {
    count[elems[at]]++;
    for (let q = 0; q < comps; q++) sums[comps * elems[at] + q] += values[comps * (at >> 3) + q];
  }
  for (let n = 0; n < nnode; n++) for (let q = 0; q < comps; q++) sums[comps * n + q] /= count[n];
  return sums;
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

export function nodalFromElements(mesh: VoxelMesh, sElem: Float64Array, u: Float64Array | null): StressField {
  const vmElem = new Float64Array(mesh.nel).map((_, e) => vonMises(sElem, 6 * e));
  const [vmNode, s] = [nodalMeans(mesh, vmElem), nodalMeans(mesh, sElem, 6)];
  const [p1, p3] = [new Float64Array(mesh.nnode), new Float64Array(mesh.nnode)];
  for (let n = 0, at = 0; n < mesh.nnode; n++, at += 6) {
    const principal = eig3(s[at], s[at + 3], s[at + 5], s[at + 1], s[at + 4], s[at + 2]);
    p1[n] = principal[0];
    p3[n] = principal[2];
  }
  const disp = u ? lengths(u) : new Float64Array(mesh.nnode);
  return { vmElem, vmNode, sNode: s, p1, p3, disp, maxVM: largest(vmNode), maxDisp: largest(disp) };
}

export const stresses = (mesh: VoxelMesh, mat: Elastic, u: Float64Array): StressField =>
  nodalFromElements(mesh, hooke(mat, elementStrains(mesh, u)), u);

export function strains(mesh: VoxelMesh, u: Float64Array): StrainField {
  const e = nodalMeans(mesh, elementStrains(mesh, u), 6);
  const eq = new Float64Array(mesh.nnode);
  for (let n = 0, at = 0; n < eq.length; n++, at += 6) {
    const normal = (e[at] - e[at + 1]) ** 2 + (e[at + 1] - e[at + 2]) ** 2 + (e[at + 2] - e[at]) ** 2;
    eq[n] = Math.sqrt((2 / 9) * normal + (e[at + 3] ** 2 + e[at + 4] ** 2 + e[at + 5] ** 2) / 3);
  }
  return { eNode: e, eq, maxEq: largest(eq) };
}

export const stiffnessOf = (mesh: VoxelMesh, { E, nu }: Elastic): Operator =>
  stiffnessOperator(mesh, hexStiffness(mesh, E, nu));

export function reactions(mesh: VoxelMesh, mat: Elastic, u: Float64Array, F: Float64Array): ReactionField {
  const R = new Float64Array(u.length);
  stiffnessOf(mesh, mat)(u, R);
  addScaled(R, -1, F);
  return { R, mag: lengths(R) };
}

/** The resultant of the forces on some DOFs. */
export function sumAt(R: Float64Array, dofs: Iterable<number>): Vec3 {
  const sum: Vec3 = [0, 0, 0];
  for (const dof of dofs) sum[dof % 3] += R[dof];
  return sum;
}
