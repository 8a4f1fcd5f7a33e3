// One shape: optimised under a method's limit, cut to solid and empty, and solved again as what it then is.
import { clamp } from '../../base/numbers';
import type { Vec3 } from '../../base/vec';
import { cellVolume, type Elastic } from '../fem/element';
import { centreOf, neighboursOf } from '../fem/mesh/neighbours';
import { flood, subMesh } from '../fem/mesh/pieces';
import { Sampler } from '../fem/mesh/sample';
import type { VoxelMesh } from '../fem/mesh/voxelize';
import { type ShapeOptions, solveShapeOpt } from '../fem/shape-opt';
import { solveStatic } from '../fem/static';
import { nodalMeans, stresses } from '../fem/stress';
import { joined, padsApart } from './join';
import { manufacturingLimit, underpin } from './limits';
import type { Method } from './settings';
import { type DesignSpace, nodeMap } from './space';

/** A design space with its supports and forces. */
export interface LoadedSpace
  extends Pick<DesignSpace, 'mesh' | 'keep'>,
    Partial<Pick<DesignSpace, 'crowded'>> {
  /** DOFs. */
  fixed: Iterable<number>;
  F: Float64Array;
}

export interface GenerativeContext extends LoadedSpace {
  /** Stress does not depend on the modulus, so one shape serves every material. */
  mat: Elastic;
  /**
   * The same in cells of half the size, where shapes are checked: a member one cell thick shows no bending.
   * Without it they are checked in their own cells.
   */
  finer?: LoadedSpace;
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
  /** Nodes that hang on no support, of a shape that is `ok`. */
  floating?: number;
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
  /** Where preserve bodies lie that the shape does not join to the rest. */
  apart: Vec3[];
  /** Within that surface, with the preserve bodies. */
  volume: number;
  iterations: number;
  converged: boolean;
}

export const PASSES = 40;
/** A solid element counts this much at least, or a member of two pale cells would have no inside. */
const FAINTEST = 0.7;
const MOST_LOST = 0.02;
const TOLERANCE = 1e-6;

/** The density from which on elements are solid, so that `target` of them are. */
function cutLevel(density: Float64Array, keep: Uint8Array, target: number): number {
  const free = density.filter((_, e) => !keep[e]).sort();
  const wanted = Math.round(target * density.length) - (density.length - free.length);
  if (!free.length) return 0.5;
  if (wanted <= 0) return 1.01;
  return wanted >= free.length ? 0 : clamp(free[free.length - wanted], 0.02, 0.98);
}

/** The solid elements that hang face to face on a support. */
function connected({ mesh, fixed }: LoadedSpace, solid: Uint8Array): Uint8Array {
  const supports = new Set(Array.from(fixed, dof => Math.floor(dof / 3)));
  const seeds: number[] = [];
  for (let at = 0; at < mesh.elems.length; at++) if (supports.has(mesh.elems[at])) seeds.push(at >> 3);
  const joined = new Uint8Array(mesh.nel);
  for (const e of flood(neighboursOf(mesh), solid.slice(), seeds)) joined[e] = 1;
  return joined;
}

export function evaluate({ mesh: space, fixed, F }: LoadedSpace, mat: Elastic, solid: Uint8Array): Recheck {
  const failed = { ok: false, maxVM: Infinity, vm995: Infinity, maxDisp: Infinity, lostLoad: 0 };
  const mesh = subMesh(space, (_, e) => solid[e]);
  if (!mesh.nel) return failed;
  const map = nodeMap(space, mesh);
  /** Negative where the node is gone. */
  const moved = (dof: number) => 3 * map[Math.floor(dof / 3)] + (dof % 3);
  const held = Array.from(fixed, moved).filter(dof => dof >= 0);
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
  const { u, residual, floating } = solveStatic(mesh, mat, held, forces, { maxIter: 5000, tol: TOLERANCE });
  if (!(residual <= TOLERANCE)) return { ...failed, lostLoad, note: 'it can move on its supports' };
  const { vmNode, maxVM, maxDisp } = stresses(mesh, mat, u);
  return {
    ok: true,
    maxVM,
    maxDisp,
    lostLoad,
    floating,
    vm995: vmNode.sort()[Math.floor(0.995 * mesh.nnode)],
  };
}

/** Raises `field` around webs and bars one cell thick, whose nodes all have more air than material around them. */
function withThinMembers(mesh: VoxelMesh, solid: Uint8Array, field: Float64Array): Float64Array {
  const { beside } = neighboursOf(mesh);
  solid.forEach((own, e) => {
    const thin =
      own && [0, 2, 4].some(side => !solid[beside[6 * e + side]] && !solid[beside[6 * e + side + 1]]);
    if (thin)
      for (const node of mesh.elems.subarray(8 * e, 8 * e + 8)) field[node] = Math.max(field[node], 0.52);
  });
  return field;
}

/**
 * The finer cells inside the surface where `field` is 0.5, and that field without its loose islands. The surface
 * rounds the cut shape off, and it is what the user gets: so it is what is weighed and solved.
 */
function bodyWithin({ mesh, crowded }: LoadedSpace, finer: LoadedSpace, field: Float64Array) {
  // Beside an obstacle the preserve body itself is the surface: its cells would close a bolt's hole.
  mesh.elems.forEach((node, at) => {
    if (crowded?.[at >> 3]) field[node] = Math.min(field[node], 0.49);
  });
  const at = new Sampler(mesh);
  const body = connected(
    finer,
    finer.keep.map(
      (kept, e) => kept || Number(at.moveTo(...centreOf(finer.mesh, e)) && at.read(field) >= 0.5),
    ),
  );
  const crit = field.map(value => Math.min(value, 0.49));
  body.forEach((joined, e) => {
    if (joined && at.moveTo(...centreOf(finer.mesh, e)))
      for (const node of at.nodes) crit[node] = field[node];
  });
  return { crit, body };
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
  const { mesh, keep, fixed, F, mat, finer = context } = context;
  const constrain = manufacturingLimit(method, mesh, keep);
  const options = { target, keep, minSize, iterations: most, constrain, progress };
  const { density, iterations, converged } = solveShapeOpt(mesh, mat, fixed, F, options);
  const level = cutLevel(density, keep, target);
  const cut = density.map((own, e) => keep[e] || Number(own >= level));
  constrain?.(cut);
  const whole = Uint8Array.from(cut, own => Number(own >= 0.5));
  const tied = joined(mesh, keep, density, whole);
  underpin(method, mesh, keep, tied);
  const solid = connected(context, tied);
  const shown = density.map((own, e) =>
    solid[e]
      ? clamp(0.5 + (0.5 * (own - level)) / Math.max(0.02, 1 - level), FAINTEST, 1)
      : Math.min(0.49, (0.49 * own) / Math.max(0.02, level)),
  );
  const { crit, body } = bodyWithin(context, finer, withThinMembers(mesh, solid, nodalMeans(mesh, shown)));
  return {
    ...{ method, target, density, solid, iterations, converged, crit },
    apart: padsApart(finer.mesh, finer.keep, body),
    volume: body.reduce((sum, one) => sum + one, 0) * cellVolume(finer.mesh),
    ...evaluate(finer, mat, body),
  };
}
