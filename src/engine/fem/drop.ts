// A part falls on a rigid floor without friction. Explicit time steps follow the impact from the first touch.
import { type Elastic, lame } from './element';
import type { VoxelMesh } from './mesh/voxelize';
import { lumpedMass } from './modal';
import { largest, scaleBy, smallest } from './solver/vectors';
import {
  cornerMeans,
  cornerStrains,
  elementStrains,
  hooke,
  ownValues,
  type StressField,
  stiffnessOf,
  stressField,
  vonMises,
} from './stress';

export interface DropOptions {
  /** mm/s² and mm. */
  g?: number;
  height?: number;
  axis?: number;
  dir?: 1 | -1;
  /** Times the time step, it is the stiffness-proportional coefficient. */
  damping?: number;
  /** s */
  duration?: number;
  maxSteps?: number;
  /** Length of the stress filter, in transits of a wave across a cell. */
  window?: number;
  /** The element whose stress along the axis is recorded. */
  probe?: number;
  /** True stops. */
  progress?: (step: number, steps: number, peak: number) => unknown;
}

export interface DropSolution extends StressField {
  peakVM: number;
  tPeak: number;
  /** mm/s, as is `rebound`. */
  impactSpeed: number;
  rebound: number;
  /** s; null when the part had not left the floor. */
  contactTime: number | null;
  /** False when time ran out while the part was still moving into the floor. */
  turned: boolean;
  dt: number;
  steps: number;
  u: Float64Array;
  /** The displacements when the part is stressed most. */
  hardest: Float64Array;
  hist: [time: number, stress: number][] | null;
}

const SAMPLE_EVERY = 3;

/** A running mean takes the mesh's own ringing out; each element keeps its displacements at its peak. */
function peakFilter(mesh: VoxelMesh, length: number) {
  const { nel, nnode } = mesh;
  const [moves, values] = [new Float32Array(3 * nnode * length), new Float32Array(nel * length)];
  const [sums, peaks, sumOfMoves] = [nel, nel, 3 * nnode].map(size => new Float64Array(size));
  const atPeak = new Float64Array(24 * nel);
  const hardest = new Float64Array(3 * nnode);
  let [samples, highest] = [0, 0];
  return {
    /** The displacements at the highest stress of all. */
    hardest: () => hardest.map(sum => sum / length),
    /** Answers the largest filtered von Mises stress now. */
    add(stress: Float64Array, u: Float64Array): number {
      const slot = samples++ % length;
      for (let i = 0, at = 3 * nnode * slot; i < u.length; i++, at++) {
        const now = Math.fround(u[i]);
        sumOfMoves[i] += now - moves[at];
        moves[at] = now;
      }
      let most = 0;
      for (let e = 0; e < nel; e++) {
        const value = Math.fround(vonMises(stress, 6 * e));
        const sum = (sums[e] += value - values[slot * nel + e]);
        values[slot * nel + e] = value;
        if (sum > most) most = sum;
        if (sum <= peaks[e]) continue;
        peaks[e] = sum;
        ownValues(mesh, e, sumOfMoves, atPeak.subarray(24 * e, 24 * e + 24));
      }
      if (most > highest) {
        highest = most;
        hardest.set(sumOfMoves);
      }
      return most / length;
    },
    /** The stresses of each node at the peaks of its elements. */
    stress(mat: Elastic): Float64Array {
      const strain = cornerStrains(mesh, mat);
      const means = cornerMeans(mesh, 6, (e, own) => strain(atPeak.subarray(24 * e, 24 * e + 24), own));
      return hooke(mat, scaleBy(means, 1 / length));
    },
  };
}

export function solveDrop(
  mesh: VoxelMesh,
  mat: Elastic & { rho: number },
  options: DropOptions = {},
): DropSolution {
  const {
    g = 9806.65,
    height = 1000,
    axis = 2,
    dir = -1,
    damping = 0.3,
    window = 8,
    probe,
    progress,
  } = options;
  const { lambda, G } = lame(mat);
  const speedOf = (modulus: number) => Math.sqrt((1000 * modulus) / mat.rho);
  const crossing = mesh.h / speedOf(lambda + 2 * G);
  const dt = 0.4 * crossing;
  const level = mesh.nodes.filter((_, i) => i % 3 === axis).map(at => dir * at);
  const floor = largest(level);
  const transit = (floor - smallest(level)) / speedOf(mat.E);
  const impactSpeed = Math.sqrt(2 * g * height);
  const planned = Math.ceil((options.duration ?? 3 * Math.max(4 * transit, 40 * dt)) / dt);
  const maxSteps = options.maxSteps ?? 60_000;
  const steps = Math.min(maxSteps, planned);

  const elastic = stiffnessOf(mesh, mat);
  const M = lumpedMass(mesh, mat.rho);
  const [u, v, ahead, forces] = [0, 1, 2, 3].map(() => new Float64Array(M.length));
  for (let i = axis; i < v.length; i += 3) v[i] = dir * impactSpeed;

  /** True when a node had to be put back on the floor. */
  function advance(): boolean {
    for (let i = 0; i < u.length; i++) ahead[i] = u[i] + damping * dt * v[i];
    elastic(ahead, forces);
    for (let i = axis; i < v.length; i += 3) v[i] += dir * g * dt;
    for (let i = 0; i < u.length; i++) u[i] += dt * (v[i] -= (dt * forces[i]) / M[i]);
    let touches = false;
    for (let n = 0, i = axis; n < level.length; n++, i += 3) {
      if (level[n] + dir * u[i] <= floor) continue;
      u[i] = dir * (floor - level[n]);
      if (dir * v[i] > 0) v[i] = 0;
      touches = true;
    }
    return touches;
  }

  /** Of the centre of mass, away from the floor. */
  function rising(): number {
    let [momentum, total] = [0, 0];
    for (let i = axis; i < v.length; i += 3) {
      momentum += M[i] * v[i];
      total += M[i];
    }
    return (-dir * momentum) / total;
  }

  const filter = peakFilter(mesh, Math.max(2, Math.round((window * crossing) / (SAMPLE_EVERY * dt))));
  const now = new Float64Array(6 * mesh.nel);
  const hist: DropSolution['hist'] = probe === undefined ? null : [];
  let [peakVM, tPeak, lastTouch, step] = [0, 0, 0, 0];
  // A part that bends takes far longer to stop than a wave takes to cross it.
  const goesOn = () => step < steps || (options.duration === undefined && step < maxSteps && rising() < 0);
  for (; goesOn(); step++) {
    if (advance()) lastTouch = step;
    if (step % SAMPLE_EVERY === 0) {
      const peak = filter.add(hooke(mat, elementStrains(mesh, u, now)), u);
      hist?.push([step * dt, now[6 * probe! + axis]]);
      if (peak > peakVM) [peakVM, tPeak] = [peak, step * dt];
    }
    if ((step - lastTouch) * dt > transit && rising() > 0) break;
    if (step % 400 === 0 && progress?.(step, Math.max(steps, step), peakVM) === true) break;
  }
  const rebound = rising();
  const contactTime = rebound > 0 && lastTouch < step - 1 ? (lastTouch + 1) * dt : null;
  const field = stressField(mesh, filter.stress(mat), null);
  return {
    ...field,
    hardest: filter.hardest(),
    ...{
      peakVM: field.maxVM,
      tPeak,
      impactSpeed,
      rebound,
      contactTime,
      turned: rebound >= 0,
      dt,
      steps,
      u,
      hist,
    },
  };
}
