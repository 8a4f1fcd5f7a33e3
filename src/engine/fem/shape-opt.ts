// The stiffest part for a share of its mass: penalised densities (SIMP), a sensitivity filter against
// checkerboards, and the optimality-criteria update.
import { clamp } from '../../base/numbers';
import type { Vec3 } from '../../base/vec';
import { type Elastic, hexStiffness } from './element';
import { eachFilledCell, elementFinder } from './mesh/neighbours';
import { countsOf, type VoxelMesh } from './mesh/voxelize';
import { inner, largest } from './solver/vectors';
import { solveStatic } from './static';
import { nodalMeans } from './stress';

/** Empty cells keep this much density and stiffness, so that the system can be solved. */
export const FLOOR = 0.001;
const MOVE_LIMIT = 0.2;
const SETTLED = 0.01;
const FEWEST_PASSES = 10;

export interface ShapeOptions {
  penal?: number;
  /** The share of the elements to keep, those of `keep` included. */
  target?: number;
  /** 1 for an element that stays solid. */
  keep?: Uint8Array;
  /** The smallest member, in mm. */
  minSize?: number;
  symmetry?: { x?: boolean; y?: boolean; z?: boolean };
  iterations?: number;
  /** May lower the new densities in place. */
  constrain?: (density: Float64Array) => void;
  /** True stops after this pass. */
  progress?: (pass: number, change: number, compliance: number) => unknown;
}

export interface ShapeOptResult {
  density: Float64Array;
  /** For each node, the mean density around it. */
  crit: Float64Array;
  u: Float64Array;
  compliance: number;
  solidCompliance: number;
  history: number[];
  iterations: number;
  change: number;
  massFraction: number;
  converged: boolean;
  floating: number;
  /** Of the solid part's solve. */
  residual: number;
}

export function solveShapeOpt(
  mesh: VoxelMesh,
  mat: Elastic,
  fixedDofs: Iterable<number>,
  F: Float64Array,
  options: ShapeOptions = {},
): ShapeOptResult {
  const { penal = 3, keep = new Uint8Array(mesh.nel), iterations = 45, constrain, progress } = options;
  const wanted = clamp(options.target ?? 0.4, 0.05, 0.95) * mesh.nel;
  const kept = keep.reduce((sum, one) => sum + one, 0);
  const start = clamp((wanted - kept) / Math.max(1, mesh.nel - kept), 0.02, 1);
  const [fixed, Ke, filter] = [[...fixedDofs], hexStiffness(mesh, mat.E, mat.nu), filterOf(mesh, options)];
  const solid = solveStatic(mesh, mat, fixed, F, { maxIter: 300, tol: 1e-5 });

  let density: Float64Array = Float64Array.from(keep, one => one || start);
  let { u, floating } = solid;
  let change = 1;
  const history: number[] = [];
  for (let pass = 0; pass < iterations; pass++) {
    const x = density;
    const scale = x.map(d => FLOOR + d ** penal * (1 - FLOOR));
    ({ u, floating } = solveStatic(mesh, mat, fixed, F, {
      scale,
      x0: u,
      maxIter: 300,
      tol: pass < 3 ? 1e-5 : 1e-4,
    }));
    const energy = elementEnergies(mesh, Ke, u);
    history.push(inner(scale, energy));
    const gain = energy.map((c, e) => penal * x[e] ** (penal - 1) * (1 - FLOOR) * c);
    density = updated(x, filter(x, gain), keep, wanted);
    constrain?.(density);
    change = largest(density.map((d, e) => Math.abs(d - x[e])));
    if (progress?.(pass, change, history[pass]) === true) break;
    if (change < SETTLED && history.length >= FEWEST_PASSES) break;
  }
  return {
    ...{ density, u, history, change, floating, crit: nodalMeans(mesh, density), residual: solid.residual },
    compliance: history.at(-1) ?? 0,
    solidCompliance: inner(F, solid.u),
    iterations: history.length,
    massFraction: density.reduce((sum, d) => sum + d, 0) / mesh.nel,
    converged: change < SETTLED,
  };
}

/** uᵀ K u of each element, as if it were solid. */
function elementEnergies({ elems, nel }: VoxelMesh, Ke: Float64Array, u: Float64Array): Float64Array {
  const [energy, own] = [new Float64Array(nel), new Float64Array(24)];
  for (let e = 0; e < nel; e++) {
    for (let a = 0; a < 8; a++) for (let q = 0; q < 3; q++) own[3 * a + q] = u[3 * elems[8 * e + a] + q];
    for (let row = 0; row < 24; row++) {
      let force = Ke[25 * row] * own[row];
      for (let column = 0; column < row; column++) force += 2 * Ke[24 * row + column] * own[column];
      energy[e] += force * own[row];
    }
  }
  return energy;
}

/** Each density moves by its gain against a price, which bisection finds so that `wanted` elements are spent. */
function updated(x: Float64Array, gain: Float64Array, keep: Uint8Array, wanted: number): Float64Array {
  const next = new Float64Array(x.length);
  const pull = gain.map((own, e) => x[e] * Math.sqrt(Math.max(0, own)));
  let [low, high] = [0, 1e4 * Math.max(1e-30, largest(gain))];
  while ((high - low) / (low + high) > 1e-4 && high > 1e-300) {
    const price = (low + high) / 2;
    const damping = 1 / Math.sqrt(price);
    let spent = 0;
    for (let e = 0; e < x.length; e++) {
      const free = Math.min(1, x[e] + MOVE_LIMIT, pull[e] * damping);
      spent += next[e] = keep[e] || Math.max(FLOOR, x[e] - MOVE_LIMIT, free);
    }
    if (spent > wanted) low = price;
    else high = price;
  }
  return next;
}

/** Blurs the gains over the smallest member, then evens them out between mirror images. */
function filterOf(mesh: VoxelMesh, { minSize = 0, symmetry = {} }: ShapeOptions) {
  const counts = countsOf(mesh);
  const places: Vec3[] = [];
  eachFilledCell(mesh, (_, ...place) => places.push(place));
  const at = elementFinder(mesh);
  const stencil = stencilOf(Math.max(1.5, minSize / (2 * mesh.h)), counts);
  const mirrors = [symmetry.x, symmetry.y, symmetry.z].flatMap((on, axis) =>
    on ? [places.map(place => at(...(place.with(axis, counts[axis] - 1 - place[axis]) as Vec3)))] : [],
  );

  return (x: Float64Array, gain: Float64Array): Float64Array => {
    let blurred = gain.map((_, e) => {
      const [i, j, k] = places[e];
      let [sum, weights] = [0, 0];
      for (const { di, dj, dk, weight } of stencil) {
        const m = at(i + di, j + dj, k + dk);
        if (m < 0) continue;
        sum += weight * x[m] * gain[m];
        weights += weight;
      }
      return sum / (Math.max(FLOOR, x[e]) * weights);
    });
    for (const twin of mirrors)
      blurred = blurred.map((own, e, all) => (twin[e] < 0 ? own : (own + all[twin[e]]) / 2));
    return blurred;
  };
}

/** The cells nearer than `radius`, each weighted by how much nearer. */
function stencilOf(radius: number, counts: Vec3) {
  const [ri, rj, rk] = counts.map(count => Math.min(count, Math.ceil(radius)));
  const stencil: { di: number; dj: number; dk: number; weight: number }[] = [];
  for (let dk = -rk; dk <= rk; dk++)
    for (let dj = -rj; dj <= rj; dj++)
      for (let di = -ri; di <= ri; di++) {
        const weight = radius - Math.hypot(di, dj, dk);
        if (weight > 0) stencil.push({ di, dj, dk, weight });
      }
  return stencil;
}
