// Walls along sketch curves.
import { inPoly } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { add, dot, mul, perp, sub, unit } from '../../../base/vec2';
import { arrange, mergeFaces, type ProfileRegion } from '../../arrange';
import type { SketchChain } from '../../sketchcore/types';
import {
  attempt,
  curveType,
  edgesOf,
  flatFace,
  isValid,
  offsetOutlines,
  outlineAlong,
  reversed,
  wiresOf,
} from '../occt';
import { warn } from '../evaluation';
import type { BuiltSketch, KernelShape } from '../types';
import { isSpaceChain, type PickedChain, type SpaceChain, sketchChains } from './chains';
import { chainDrawing, loopDrawing, regionDrawing } from './drawings';
import { pickRunning, runningAsBefore } from './ways';

export interface ThinWall {
  /** Kept in records; a chain always runs on through its joints. */
  tangent?: boolean;
  t?: number;
  /** Outside a closed outline or left of an open one is "side1". */
  loc?: 'side1' | 'side2' | 'center' | string;
  /** Wall only the chain that holds this entity. */
  chain?: string | null;
  /** Arcs and splines of open lines have one wall each, not dozens. Older records lack this: their faces have other numbers. */
  curved?: boolean;
}

/** How far the wall reaches to the outside or left; negative values lie on the other side. */
function sides(thin: ThinWall): [number, number] {
  const t = Math.abs(Number(thin.t)) || 0;
  if (t < 1e-6) throw new Error('Wall Thickness is zero');
  if (thin.loc === 'side2') return [0, -t];
  if (thin.loc === 'center') return [t / 2, -t / 2];
  return [t, 0];
}

/** The band between two parallels of a closed outline. */
function bandWall(face: KernelShape, a: number, b: number): KernelShape {
  const outline = (distance: number) =>
    Math.abs(distance) < 1e-6 ? wiresOf(face) : offsetOutlines(face, distance);
  const outer = outline(a);
  const inner = outline(b);
  if (outer.length !== 1) throw new Error('The wall does not fit on this outline');
  if (!inner.length) throw new Error('The wall is too thick for this outline');
  return flatFace(outer[0], inner.map(reversed), face);
}

/** A mitre is five times as long as the wall is thick at the most. */
const LEAST_MITRE = 0.2;

/** Each point moved to the left by `k`, corners mitred. */
function parallel(pts: Vec2[], k: number): Vec2[] {
  const left = (a: Vec2, b: Vec2) => perp(unit(sub(b, a)));
  const last = pts.length - 1;
  return pts.map((p, i) => {
    const before = left(pts[Math.max(0, i - 1)], pts[Math.max(1, i)]);
    const after = left(pts[Math.min(last - 1, i)], pts[Math.min(last, i + 1)]);
    const middle = add(before, after);
    // Where the line doubles back there is no mitre.
    if (Math.hypot(...middle) < 1e-6) return add(p, mul(left(pts[i - 1], pts[i + 1]), k));
    const m = unit(middle);
    const share = dot(m, before);
    if (k && share < LEAST_MITRE)
      warn(
        'The wall is thinner than asked beside a very sharp corner of its line — open the corner a little',
      );
    return add(p, mul(m, k / Math.max(LEAST_MITRE, share)));
  });
}

/** Where parallels cross in a tight bend, crumbs lie between them. */
const SLIVER = 1e-3;

const TOO_SHORT = 'The curve is too short';

type Stroke = [Vec2, Vec2];

/** The outlines around all fields, among what the lines enclose. */
function around(fields: Vec2[][], lines: Stroke[]): ProfileRegion[] {
  const arr = arrange(lines.map(([a, b]) => ({ id: '', t: 'line', a, b })));
  const covered = arr.regions.flatMap(({ pt }, i) => (pt && fields.some(f => inPoly(pt, f)) ? [i] : []));
  return mergeFaces(arr, covered);
}

const total = (parts: ProfileRegion[]): number =>
  parts.reduce((sum, { outer, holes }) => holes.reduce((rest, { area }) => rest - area, sum + outer.area), 0);

/** What lies between two parallels. They cross where a bend is tighter than the wall is thick. */
function strip(left: Vec2[], right: Vec2[], isBent: boolean): KernelShape[] {
  const fields = left.slice(1).map((p, i) => [left[i], p, right[i + 1], right[i]]);
  const border = [...left, ...[...right].reverse()];
  const sides = border.map((a, i): Stroke => [a, border[(i + 1) % border.length]]);
  let parts = around(fields, sides);
  // A side that runs back in a bend leaves the ends of other fields bare: these lines close them.
  const folds = fields.some(([a, b, c, d]) => dot(sub(b, a), sub(c, d)) < 0);
  if (folds) {
    const closed = around(fields, [...sides, ...left.slice(1, -1).map((a, i): Stroke => [a, right[i + 1]])]);
    if (total(closed) > (1 + SLIVER) * total(parts)) parts = closed;
  }
  if (!parts.length) throw new Error(TOO_SHORT);
  const largest = Math.max(...parts.map(({ outer }) => outer.area));
  const solid = parts.filter(({ outer }) => outer.area > SLIVER * largest);
  if ((folds && isBent) || solid.length > 1)
    warn(
      'The wall is thicker than a bend of its line allows, and is not exact there — make it thinner, or the bend wider',
    );
  return solid.map(regionDrawing);
}

/** The same where the line has curves and the wall fits all their bends. */
function curvedStrip(chain: SketchChain, a: number, b: number): KernelShape | undefined {
  const edges = edgesOf(chainDrawing(chain));
  if (edges.every(edge => curveType(edge) === 'LINE')) return undefined;
  const outline = outlineAlong(edges, a, b);
  const wall = outline && flatFace(outline);
  return wall && isValid(wall) ? wall : undefined;
}

/** A curve in space seen from above. It may rise on the spot. */
function flattened(chain: SpaceChain): SketchChain {
  const flat = chain.pts.map(([x, y]): Vec2 => [x, y]);
  const pts = flat.filter((p, i) => !i || Math.hypot(...sub(p, flat[i - 1])) >= 1e-7);
  const [id] = chain.ids;
  return { ...chain, pts, segs: [{ t: 'poly', p0: pts[0], p1: pts[pts.length - 1], pts, id }] };
}

/** The wall along one chain, between `a` and `b` to its left. */
function chainWall(picked: PickedChain, a: number, b: number, curved = false): KernelShape[] {
  const chain = isSpaceChain(picked) ? flattened(picked) : picked;
  if (chain.pts.length < 2) throw new Error(TOO_SHORT);
  if (chain.closed) return [bandWall(flatFace(chainDrawing(chain)), a, b)];
  const isBent = chain.segs.some(({ t }) => t !== 'line');
  const whole = curved && attempt(() => curvedStrip(chain, a, b));
  return whole ? [whole] : strip(parallel(chain.pts, a), parallel(chain.pts, b), isBent);
}

/** One wall for each outline of the regions; without regions, for each chain of the sketch. */
export function thinDrawings(sketch: BuiltSketch, regions: ProfileRegion[], thin: ThinWall): KernelShape[] {
  const [a, b] = sides(thin);
  if (thin.chain) return chainWall(pickRunning(sketch, thin.chain), a, b, thin.curved);
  if (regions.length)
    return regions.flatMap(({ outer, holes }) =>
      [outer, ...holes].map(loop => bandWall(loopDrawing(loop), a, b)),
    );
  const chains = runningAsBefore(sketch, sketchChains(sketch));
  if (!chains.length) throw new Error('No profiles to thin extrude');
  return chains.flatMap(chain => chainWall(chain, a, b, thin.curved));
}
