// Linear elastic displacements under forces, prescribed displacements and heat.
import { cellMaps, cellVolume, type Elastic, GAUSS, lame, shapesAt } from './element';
import { type StructuralMaterial, USUAL_ALPHA } from './materials';
import type { VoxelMesh } from './mesh/voxelize';
import type { Convergence, SolveOptions } from './solver/multigrid';
import { type StiffnessSystem, system } from './solver/system';
import { addScaled } from './solver/vectors';
import { nodalStresses, type StressField, stressField } from './stress';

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
  { scale, prescribed, x0, tol = 1e-6, every = 1, ...options }: StaticOptions = {},
): StaticSolution {
  const sys = system(mesh, mat, fixedDofs, scale);
  const moved = prescribedVector(sys.fixed, prescribed);
  const b = new Float64Array(sys.n);
  sys.K(moved, b, true);
  for (let i = 0; i < b.length; i++) b[i] = F[i] - b[i];
  const u = x0?.slice() ?? new Float64Array(sys.n);
  const convergence = sys.solve(b, u, { ...options, tol, every });
  addScaled(u, 1, moved);
  return { u, ...convergence, floating: sys.floating, sys };
}

export interface ThermalStressOptions extends StaticOptions {
  /** Answers better stresses, perhaps at more points; `expansion` is the share by which each node has grown. */
  look?: (u: Float64Array, stress: Float64Array, expansion: Float64Array) => Float64Array;
}

/** The part is free of stress at `Tref`. Only the strain beyond its own expansion stresses it. */
export function solveThermalStress(
  mesh: VoxelMesh,
  mat: Elastic & Pick<StructuralMaterial, 'alpha'>,
  fixedDofs: Iterable<number>,
  F: Float64Array,
  T: Float64Array,
  Tref = 20,
  { look, ...options }: ThermalStressOptions = {},
): Omit<StaticSolution, 'sys'> & StressField {
  const expansion = expansionOf(mat, T, Tref);
  const load = F.slice();
  addSwelling(mesh, mat, expansion, load);
  const { u, iterations, residual, floating } = solveStatic(mesh, mat, fixedDofs, load, {
    tol: 1e-7,
    ...options,
  });
  const own = nodalStresses(mesh, mat, u, expansion);
  const stress = look?.(u, own, expansion) ?? own;
  return { u, iterations, residual, floating, ...stressField(mesh, stress, u) };
}

/** The share by which each node grows. */
const expansionOf = (
  { alpha = USUAL_ALPHA }: Pick<StructuralMaterial, 'alpha'>,
  T: Float64Array,
  Tref: number,
) => T.map(at => alpha * (at - Tref));

/** The forces with which a part that is held pushes as it swells. */
export function addSwelling(mesh: VoxelMesh, mat: Elastic, expansion: Float64Array, F: Float64Array): void {
  const push = new Float64Array(192);
  const pressure = (3 * lame(mat).bulk * cellVolume(mesh)) / 8;
  for (const [p, B] of cellMaps(mesh, mat).strain.entries()) {
    const shapes = shapesAt(GAUSS[p]);
    for (let i = 0; i < 24; i++)
      for (let a = 0; a < 8; a++) push[8 * i + a] += pressure * (B[i] + B[24 + i] + B[48 + i]) * shapes[a];
  }
  for (let e = 0; e < mesh.nel; e++)
    for (let i = 0; i < 24; i++) {
      let force = 0;
      for (let a = 0; a < 8; a++) force += push[8 * i + a] * expansion[mesh.elems[8 * e + a]];
      F[3 * mesh.elems[8 * e + Math.floor(i / 3)] + (i % 3)] += force * (mesh.share?.[e] ?? 1);
    }
}
