// A static solve past yield: Newton's method with the exact tangent, and a line search on the potential energy.
import { clamp } from '../../base/numbers';
import { type Elastic, hexKFor } from './element';
import type { VoxelMesh } from './mesh/voxelize';
import { plasticLaw } from './plastic-law';
import { type Convergence, mgSystem } from './solver/multigrid';
import { addScaled, clearWhere, inner, largest, norm2 } from './solver/vectors';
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

export function solvePlastic(
  mesh: VoxelMesh,
  mat: Elastic & { yield: number },
  fixedDofs: Iterable<number>,
  F: Float64Array,
  { Et = mat.E / 100, prescribed, iterations: limit = 40, tol = 1e-4, look, progress }: PlasticOptions = {},
): PlasticSolution {
  const law = plasticLaw(mesh, mat, Et);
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
function yieldedElements({ elems, nel }: VoxelMesh, { vmNode }: StressField, mat: { yield: number }): number {
  const yielded = new Uint8Array(nel);
  for (let at = 0; at < elems.length; at++) if (vmNode[elems[at]] > mat.yield) yielded[at >> 3] = 1;
  return yielded.reduce((sum, one) => sum + one, 0);
}
