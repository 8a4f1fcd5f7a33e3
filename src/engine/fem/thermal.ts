// Steady conduction, in mm, °C and W. Convection is part of the matrix.
import { gradients, hexConductivity } from './element';
import type { VoxelMesh } from './mesh/voxelize';
import { type Convergence, mgSystem, type SolveOptions } from './solver/multigrid';
import { floatingNodes } from './solver/system';
import { addScaled, largest, smallest } from './solver/vectors';
import { nodalMeans } from './stress';

/** For each node: its conductance to the air in W/°C, and that times the air's temperature. */
export interface ConvectionTerms {
  diag: Float64Array;
  rhs: Float64Array;
}

export interface ThermalOptions extends Omit<SolveOptions, 'op'> {
  /** A conductivity factor for each element. */
  kscale?: ArrayLike<number>;
  x0?: Float64Array;
}

export interface ThermalSolution extends Convergence {
  T: Float64Array;
  /** W/mm² */
  flux: Float64Array;
  minT: number;
  maxT: number;
  maxFlux: number;
  /** 1 at the nodes of pieces whose temperature nothing sets. They are given the lowest one that is set. */
  adrift: Uint8Array;
}

/** `k` in W/(mm·°C); `Q` is the heat put into each node. */
export function solveThermal(
  mesh: VoxelMesh,
  k: number,
  fixedT: Iterable<[node: number, temperature: number]>,
  Q: Float64Array,
  conv?: ConvectionTerms | null,
  { kscale, x0, tol = 1e-8, maxIter = 4000, every = 1, progress }: ThermalOptions = {},
): ThermalSolution {
  const [fixed, given] = [new Uint8Array(mesh.nnode), new Float64Array(mesh.nnode)];
  for (const [node, temperature] of fixedT) [fixed[node], given[node]] = [1, temperature];
  const adrift = floatingNodes(mesh, node => fixed[node] || conv?.diag[node]);
  const held = fixed.map((own, node) => own | adrift[node]);
  const sys = mgSystem(mesh, held, kscale, (hx, hy, hz) => hexConductivity({ hx, hy, hz }, k), conv?.diag);
  const b = new Float64Array(mesh.nnode);
  sys.K(given, b, true);
  for (let n = 0; n < b.length; n++) b[n] = Q[n] + (conv?.rhs[n] ?? 0) - b[n];
  const T = x0?.slice() ?? new Float64Array(mesh.nnode);
  const convergence = sys.solve(b, T, { tol, maxIter, every, progress });
  addScaled(T, 1, given);
  const minT = smallest(T.filter((_, node) => !adrift[node]));
  for (let n = 0; n < T.length; n++) if (adrift[n]) T[n] = minT;
  const flux = nodalMeans(mesh, elementFlux(mesh, T, k, kscale));
  return { T, flux, minT, maxT: largest(T), maxFlux: largest(flux), adrift, ...convergence };
}

function elementFlux(mesh: VoxelMesh, T: Float64Array, k: number, kscale?: ArrayLike<number>): Float64Array {
  const g = gradients(mesh);
  return new Float64Array(mesh.nel).map((_, e) => {
    let square = 0;
    for (let q = 0; q < 3; q++) {
      let slope = 0;
      for (let a = 0; a < 8; a++) slope += g[3 * a + q] * T[mesh.elems[8 * e + a]];
      square += slope * slope;
    }
    return k * (kscale?.[e] ?? 1) * Math.sqrt(square);
  });
}
