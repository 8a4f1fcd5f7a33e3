// Runs of sketch curves that features follow.
import { dist, type Vec2, type Vec3 } from '../../../base/vec';
import { dist as dist2 } from '../../../base/vec2';
import { buildChains, polyOf, segmentPoints } from '../../sketchcore';
import type { Curve3Entity, CurveSegment, SketchChain } from '../../sketchcore/types';
import { warn, warnLost } from '../evaluation';
import { pickGone } from '../missing';
import { polylineWire, smoothWire, splineThrough, wireOf } from '../occt';
import { toWorld } from '../planes';
import type { BuiltSketch, KernelShape } from '../types';
import { chainDrawing, onPlane } from './drawings';
import { noteFollowed } from './followed';

/** A curve in space, picked by itself. Its points are in sketch coordinates with their height. */
export interface SpaceChain {
  curve3: Curve3Entity;
  closed: boolean;
  pts: Vec3[];
  ids: string[];
  length: number;
}
export type PickedChain = SketchChain | SpaceChain;

export const isSpaceChain = (chain: PickedChain): chain is SpaceChain => 'curve3' in chain;

export const sketchChains = (sketch: BuiltSketch): SketchChain[] => buildChains(sketch.feature.entities);

export const longest = (chains: SketchChain[]): SketchChain =>
  chains.reduce((a, b) => (b.length > a.length ? b : a));

/** The one that holds a picked curve. A deleted one is replaced only where no other can be meant, and that is told. */
export function holding<T extends { ids: (string | undefined)[] }>(
  { feature }: BuiltSketch,
  chains: T[],
  entity?: string | null,
): T | undefined {
  const held = entity ? chains.find(({ ids }) => ids.includes(entity)) : undefined;
  if (held || !entity) return held;
  const picked = feature.entities.find(({ id }) => id === entity);
  if (picked) {
    const why = picked.cons ? 'a construction line' : 'closed, or no line';
    warn(`The picked curve is ${why}, so another one of its sketch is used — edit this and pick again`);
    return undefined;
  }
  if (chains.length > 1) throw pickGone('Curve');
  if (chains.length) warnLost('The picked curve is no longer there — the only one of its sketch is used');
  return undefined;
}

/** The chain that holds an entity, else the longest. */
export function pickChain(sketch: BuiltSketch, entity?: string | null): PickedChain {
  const picked = entity ? sketch.feature.entities.find(e => e.id === entity) : undefined;
  if (picked?.t === 'curve3')
    return { curve3: picked, closed: !!picked.closed, pts: picked.pts, ids: [picked.id], length: 1 };
  const chains = sketchChains(sketch);
  if (!chains.length) throw new Error('The sketch has no curves');
  const held = holding(sketch, chains, entity);
  if (held) noteFollowed(sketch, [held], entity);
  return held ?? longest(chains);
}

export const chainPoints = (sketch: BuiltSketch, chain: PickedChain): Vec3[] =>
  chain.pts.map(p => toWorld(sketch.plane, p));

/** Points along a chain in the world, for each of its curves by itself, dense enough to place bodies on. */
export const chainRuns = (sketch: BuiltSketch, chain: PickedChain): Vec3[][] =>
  (isSpaceChain(chain) ? [chain.pts] : chain.segs.map(seg => finePoints(sketch, seg))).map(pts =>
    pts.map((p: Vec2 | Vec3) => toWorld(sketch.plane, p)),
  );

/** The lines between those of a segment stray from a wide arc by more than half a percent of its radius. */
function finePoints({ feature }: BuiltSketch, seg: CurveSegment): Vec2[] {
  const curve = feature.entities.find(({ id }) => id && id === seg.id);
  if (!curve) return segmentPoints(seg);
  const pts = polyOf(curve, 64);
  return dist2(pts[0], seg.p0) > dist2(pts[pts.length - 1], seg.p0) ? pts.toReversed() : pts;
}

/** A chain as a wire at its place in the world. */
export function chainWire(sketch: BuiltSketch, chain: PickedChain): KernelShape {
  if (!isSpaceChain(chain)) return onPlane(chainDrawing(chain), sketch.plane);
  const all = chainPoints(sketch, chain);
  // A point told twice in a row, or at both ends of a closed curve, would stop the kernel.
  const isFirst = (i: number) => !i && !chain.closed;
  const pts = all.filter((p, i) => isFirst(i) || dist(p, all.at(i - 1)!) > 1e-6);
  try {
    return chain.closed ? wireOf([splineThrough(pts, true)]) : smoothWire(pts, 0.01);
  } catch {
    return polylineWire(chain.closed ? [...pts, pts[0]] : pts); // points that jump still show the way
  }
}
