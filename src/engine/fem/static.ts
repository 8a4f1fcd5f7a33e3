// Linear elastic displacements under forces, prescribed displacements and heat.
import { addStressForces, cellVolume, type Elastic, gradients, lame } from './element';
import { type StructuralMaterial, USUAL_ALPHA } from './materials';
import type { VoxelMesh } from './mesh/voxelize';
import type { Convergence, SolveOptions } from './solver/multigrid';
import { type StiffnessSystem, system } from './solver/system';
import { addScaled } from './solver/vectors';
import { elementStrains, hooke, nodalFromElements, type StressField } from './stress';

/** DOF and displacement in mm. Only fixed DOFs count. */
export type Prescribed = Iterable<[dof: number, mm: number]>;

export interface StaticOptions extends Omit<SolveOptions, 'op'> {
  /** A stiffness factor for each element. */
  scale?: ArrayLike<number>;
  prescribed?: Prescribed;
  x0?: Float64Array;
}

export interface StaticSolution extends Convergence {
  u: Float64Array;
  floating: number;
  sys: StiffnessSystem;
}

export function prescribedVector(fixed: Uint8Array, prescribed: Prescribed = []): Float64Array {
  const moved = new Float64Array(fixed.length);
  for (const [dof, mm] of prescribed) if (fixed[dof]) moved[dof] = mm;
  return moved;
}

/** `F` in N, three a node. A residual above the tolerance means that `u` is no answer. */
export function solveStatic(
  mesh: VoxelMesh,
  mat: Elastic,
  fixedDofs: Iterable<number>,
  F: Float64Array,
  { scale, prescribed, x0, tol = 1e-6, ...options }: StaticOptions = {},
): StaticSolution {
  const sys = system(mesh, mat, fixedDofs, scale);
  const moved = prescribedVector(sys.fixed, prescribed);
  const b = new Float64Array(sys.n);
  sys.K(moved, b, true);
  for (let i = 0; i < b.length; i++) b[i] = F[i] - b[i];
  const u = x0?.slice() ?? new Float64Array(sys.n);
  const convergence = sys.solve(b, u, { ...options, tol });
  addScaled(u, 1, moved);
  return { u, ...convergence, floating: sys.floating, sys };
}

/** The part is free of stress at `Tref`. Only the strain beyond its own expansion stresses it. */
export function solveThermalStress(
  mesh: VoxelMesh,
  mat: Elastic & Pick<StructuralMaterial, 'alpha'>,
  fixedDofs: Iterable<number>,
  F: Float64Array,
  T: Float64Array,
  Tref = 20,
  options: StaticOptions = {},
): Omit<StaticSolution, 'sys'> & StressField {
  const { elems, nel } = mesh;
  const expansion = new Float64Array(nel);
  for (let at = 0; at < elems.length; at++)
    expansion[at >> 3] += ((mat.alpha ?? USUAL_ALPHA) * (T[elems[at]] - Tref)) / 8;
  // An even stress is integrated exactly at the centre.
  const [centre, even] = [gradients(mesh), Float64Array.of(1, 1, 1, 0, 0, 0)];
  const push = 3 * lame(mat).bulk * cellVolume(mesh);
  const load = F.slice();
  for (let e = 0; e < nel; e++) addStressForces(elems, load, e, centre, even, push * expansion[e]);
  const { u, iterations, residual, floating } = solveStatic(mesh, mat, fixedDofs, load, {
    tol: 1e-7,
    ...options,
  });
  const strain = elementStrains(mesh, u);
  for (let e = 0; e < nel; e++) for (let q = 0; q < 3; q++) strain[6 * e + q] -= expansion[e];
  return { u, iterations, residual, floating, ...nodalFromElements(mesh, hooke(mat, strain), u) };
}
