// A static solve past yield: Newton's method with the exact tangent, and a line search on the potential energy.
import { clamp } from '../../base/numbers';
import { type Elastic, hexKFor } from './element';
import type { VoxelMesh } from './mesh/voxelize';
import { plasticLaw } from './plastic-law';
import { type Convergence, mgSystem } from './solver/multigrid';
import { holdFloating } from './solver/system';
import { addScaled, clearWhere, inner, largest, norm2, scaleBy, startVector } from './solver/vectors';
import { type Prescribed, solveStatic } from './static';
import { hooke, nodalStrains, type StressField, stressField } from './stress';

export interface PlasticOptions {
  /** The tangent modulus after yield in MPa; a hundredth of E when absent. */
  Et?: number;
  prescribed?: Prescribed;
  iterations?: number;
  tol?: number;
  /** Answers better ones for the stresses that the strains would mean without yielding, perhaps at more points. */
  look?: (u: Float64Array, stress: Float64Array) => Float64Array;
  /** After each Newton step; true stops. */
  progress?: (step: number, residual: number, yielded: number) => unknown;
}

export interface PlasticSolution extends StressField, Convergence {
  u: Float64Array;
  /** Equivalent plastic strain of each node. */
  plastic: Float64Array;
  maxPlastic: number;
  yieldedElems: number;
  converged: boolean;
  floating: number;
}

export interface TangentCheck {
  /** How far the tangent is from the difference of the internal forces, as a share of it. */
  tangentErr: number;
  yielded: number;
}

type Yielding = Elastic & { yield: number };

export function solvePlastic(
  mesh: VoxelMesh,
  mat: Yielding,
  fixedDofs: Iterable<number>,
  F: Float64Array,
  options?: PlasticOptions,
): PlasticSolution;
/** Solves nothing: looks at the tangent where the part is displaced by `check`. */
export function solvePlastic(
  mesh: VoxelMesh,
  mat: Yielding,
  fixedDofs: Iterable<number>,
  F: Float64Array,
  options: Pick<PlasticOptions, 'Et'> & { check: Float64Array },
): TangentCheck;
export function solvePlastic(
  mesh: VoxelMesh,
  mat: Yielding,
  fixedDofs: Iterable<number>,
  F: Float64Array,
  options: PlasticOptions & { check?: Float64Array } = {},
): PlasticSolution | TangentCheck {
  const { Et = mat.E / 100, prescribed, iterations: limit = 40, tol = 1e-4, look, progress, check } = options;
  const law = plasticLaw(mesh, mat, Et);
  if (check) return checkTangent(mesh, law, fixedDofs, check);
  // The first step is the elastic answer, which also brings in the prescribed displacements.
  const first = solveStatic(mesh, mat, fixedDofs, F, { prescribed, maxIter: 1500 });
  const { fixed } = first.sys;
  const applied = norm2(clearWhere(F.slice(), fixed));
  const stateAt = (u: Float64Array) => {
    const { forces, energy } = law.strain(u);
    const R = clearWhere(
      F.map((force, i) => force - forces[i]),
      fixed,
    );
    // Where displacements do the loading, the reactions are the measure.
    const load = Math.max(applied, norm2(forces)) || 1;
    return { u, R, residual: norm2(R) / load, energy: energy - inner(F, u) };
  };
  let now = stateAt(first.u);
  let iterations = 1;
  const stopped = () => progress?.(iterations - 1, now.residual, law.yielded()) === true;

  function lineSearch(du: Float64Array) {
    const slope = -inner(now.R, du);
    for (let alpha = 1; alpha > 1e-3; alpha /= 2) {
      const u = now.u.slice();
      addScaled(u, alpha, du);
      const trial = stateAt(u);
      const enough = now.energy + 1e-4 * alpha * slope + 1e-12 * Math.abs(now.energy);
      if (trial.energy <= enough || trial.residual < tol) return trial;
    }
    return null;
  }

  while (!stopped() && now.residual >= tol && iterations < limit && first.residual < tol) {
    const du = new Float64Array(F.length);
    mgSystem(mesh, fixed, law.secants(), hexKFor(mat.E, mat.nu)).solve(now.R, du, {
      op: law.tangent,
      tol: clamp((0.1 * tol) / now.residual, 0.01, 0.1),
      maxIter: 400,
    });
    const next = lineSearch(du);
    now = next ?? stateAt(now.u);
    if (!next) break;
    iterations++;
  }
  const { u, residual } = now;
  const own = hooke(mat, nodalStrains(mesh, mat, u));
  const stress = look?.(u, own) ?? own;
  const plastic = law.yieldAt(stress);
  const field = stressField(mesh, stress, u);
  return {
    ...field,
    ...{ u, plastic, maxPlastic: largest(plastic), yieldedElems: yieldedElements(mesh, field, mat) },
    ...{ iterations, residual, converged: residual < tol, floating: first.floating },
  };
}

/** The outer fibres of a bent part yield before any point within the cells does. */
function yieldedElements({ elems, nel }: VoxelMesh, { vmNode }: StressField, mat: Yielding): number {
  const yielded = new Uint8Array(nel);
  for (let at = 0; at < elems.length; at++) if (vmNode[elems[at]] > mat.yield) yielded[at >> 3] = 1;
  return yielded.reduce((sum, one) => sum + one, 0);
}

function checkTangent(
  mesh: VoxelMesh,
  law: ReturnType<typeof plasticLaw>,
  fixedDofs: Iterable<number>,
  u: Float64Array,
): TangentCheck {
  const fixed = new Uint8Array(u.length);
  for (const dof of fixedDofs) fixed[dof] = 1;
  holdFloating(mesh, fixed);
  const way = scaleBy(clearWhere(startVector(u.length, 7), fixed), 1e-3);
  const step = 1e-6;
  const forcesAt = (along: number) => law.strain(u.map((at, i) => at + along * way[i])).forces;
  const change = forcesAt(step);
  addScaled(change, -1, forcesAt(-step));
  clearWhere(scaleBy(change, 1 / (2 * step)), fixed);
  law.strain(u);
  const error = new Float64Array(u.length);
  law.tangent(way, error);
  addScaled(clearWhere(error, fixed), -1, change);
  return { tangentErr: norm2(error) / norm2(change), yielded: law.yielded() };
}
