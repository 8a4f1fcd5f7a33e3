// One shape: optimised under a method's limit, cut to solid and empty, and solved again as what it then is.
import { clamp } from '../../base/numbers';
import { cellVolume, type Elastic } from '../fem/element';
import { neighboursOf } from '../fem/mesh/neighbours';
import type { VoxelMesh } from '../fem/mesh/voxelize';
import { type ShapeOptions, solveShapeOpt } from '../fem/shape-opt';
import { solveStatic } from '../fem/static';
import { nodalMeans, stresses } from '../fem/stress';
import { manufacturingLimit } from './limits';
import type { Method } from './settings';
import { type DesignSpace, nodeMap, subMesh } from './space';

export interface GenerativeContext extends Pick<DesignSpace, 'mesh' | 'keep'> {
  fixed: number[];
  F: Float64Array;
  /** Stress does not depend on the modulus, so one shape serves every material. */
  mat: Elastic;
}

/** MPa and mm; infinite for a shape that is not `ok`. */
export interface Recheck {
  ok: boolean;
  maxVM: number;
  /** What 99.5 % of the nodes stay under: the corners of the cells read high. */
  vm995: number;
  maxDisp: number;
  /** The share of the forces that lay on nodes which are gone. */
  lostLoad: number;
  note?: string;
}

export interface GenerativeShape extends Recheck {
  method: Method;
  target: number;
  density: Float64Array;
  /** For each node; the shape's surface is where it is 0.5. */
  crit: Float64Array;
  /** 1 for the solid elements that are joined to the supports. */
  solid: Uint8Array;
  volume: number;
  iterations: number;
  converged: boolean;
}

export const PASSES = 40;
const MOST_LOST = 0.02;
const TOLERANCE = 1e-6;

/** The density from which on elements are solid, so that `target` of them are. */
export function cutLevel(density: Float64Array, keep: Uint8Array, target: number): number {
  const free = density.filter((_, e) => !keep[e]).sort();
  const wanted = Math.round(target * density.length) - (density.length - free.length);
  if (!free.length) return 0.5;
  if (wanted <= 0) return 1.01;
  return wanted >= free.length ? 0 : clamp(free[free.length - wanted], 0.02, 0.98);
}

/** The solid elements that hang face to face on a solid seed. */
export function connected(
  mesh: VoxelMesh,
  solid: Uint8Array,
  isSeed: (element: number) => boolean,
): Uint8Array {
  const { beside } = neighboursOf(mesh);
  const joined = new Uint8Array(mesh.nel);
  const open = [...solid.keys()].filter(isSeed);
  while (open.length) {
    const e = open.pop()!;
    if (!solid[e] || joined[e]) continue;
    joined[e] = 1;
    open.push(...beside.subarray(6 * e, 6 * e + 6));
  }
  return joined;
}

export function evaluate({ mesh: space, fixed, F, mat }: GenerativeContext, solid: Uint8Array): Recheck {
  const failed = { ok: false, maxVM: Infinity, vm995: Infinity, maxDisp: Infinity, lostLoad: 0 };
  const mesh = subMesh(space, e => solid[e]);
  if (!mesh.nel) return failed;
  const map = nodeMap(space, mesh);
  /** Negative where the node is gone. */
  const moved = (dof: number) => 3 * map[Math.floor(dof / 3)] + (dof % 3);
  const held = fixed.map(moved).filter(dof => dof >= 0);
  if (!held.length) return { ...failed, note: 'nothing left on the supports' };
  const forces = new Float64Array(3 * mesh.nnode);
  let [total, lost] = [0, 0];
  F.forEach((force, dof) => {
    total += Math.abs(force);
    if (moved(dof) < 0) lost += Math.abs(force);
    else forces[moved(dof)] = force;
  });
  const lostLoad = total ? lost / total : 1;
  if (lostLoad > MOST_LOST)
    return { ...failed, lostLoad, note: 'the load is no longer joined to the supports' };
  const { u, residual } = solveStatic(mesh, mat, held, forces, { maxIter: 5000, tol: TOLERANCE });
  if (!(residual <= TOLERANCE)) return { ...failed, lostLoad, note: 'it can move on its supports' };
  const { vmNode, maxVM, maxDisp } = stresses(mesh, mat, u);
  return { ok: true, maxVM, maxDisp, lostLoad, vm995: vmNode.sort()[Math.floor(0.995 * mesh.nnode)] };
}

export function shapeFor(
  context: GenerativeContext,
  method: Method,
  target: number,
  {
    minSize,
    iterations: most = PASSES,
    progress,
  }: Pick<ShapeOptions, 'minSize' | 'iterations' | 'progress'> = {},
): GenerativeShape {
  const { mesh, keep, fixed, F, mat } = context;
  const constrain = manufacturingLimit(method, mesh, keep);
  const options = { target, keep, minSize, iterations: most, constrain, progress };
  const { density, iterations, converged } = solveShapeOpt(mesh, mat, fixed, F, options);
  const level = cutLevel(density, keep, target);
  const cut = density.map((own, e) => keep[e] || Number(own >= level));
  constrain?.(cut);
  const supports = new Set(fixed.map(dof => Math.floor(dof / 3)));
  const solid = connected(
    mesh,
    Uint8Array.from(cut, own => Number(own >= 0.5)),
    e => mesh.elems.subarray(8 * e, 8 * e + 8).some(node => supports.has(node)),
  );
  const shown = density.map((own, e) =>
    solid[e]
      ? clamp(0.5 + (0.5 * (own - level)) / Math.max(0.02, 1 - level), 0.5, 1)
      : Math.min(0.49, (0.49 * own) / Math.max(0.02, level)),
  );
  return {
    ...{ method, target, density, solid, iterations, converged, crit: nodalMeans(mesh, shown) },
    volume: solid.reduce((sum, one) => sum + one, 0) * cellVolume(mesh),
    ...evaluate(context, solid),
  };
}
