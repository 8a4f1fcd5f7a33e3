// Areas beside each other as one.
import { inPoly, polyArea } from '../../../base/polygon';
import type { SketchLoop, SketchRegion } from '../../sketchcore/types';
import { loopSplitter } from './loops';
import type { Arrangement } from './types';
import { uncutLoop } from './uncut';

/** A region as far as features build from it; merged and earlier-format regions have no more. */
export type ProfileRegion = Pick<SketchRegion, 'outer' | 'holes'> & Partial<SketchRegion>;

export function loopInside(inner: SketchLoop, outer: SketchLoop): boolean {
  if (inner.area >= outer.area) return false;
  const n = inner.pts.length;
  const probes = [0, Math.floor(n / 3), Math.floor((2 * n) / 3)];
  return probes.filter(i => inPoly(inner.pts[i], outer.pts)).length >= 2;
}

/** Whether something may run across an area: where all outlines lie apart or in each other, nothing does. */
export const haveBorders = ({ hFace, regions }: Arrangement): boolean =>
  hFace.some(
    (face, h) => face !== hFace[h ^ 1] && regions[face] && regions[face].comp === regions[hFace[h ^ 1]]?.comp,
  );

/**
 * The chosen faces as regions, without the curves between neighbours. Those that are `pieces` of one area have no
 * corner where these ended; with 'all' no curve has one on its way.
 */
export function mergeFaces(
  arr: Arrangement,
  indices: number[],
  pieces: number[][] | 'all' = [],
): ProfileRegion[] {
  const chosen = new Set(indices.filter(i => Number.isInteger(i) && i >= 0 && i < arr.regions.length));
  const own = [...chosen].map(i => arr.regions[i]);
  if (own.length < 2) return pieces === 'all' ? own.map(region => uncutRegion(arr, region)) : own;
  const border = arr.H.flatMap((_, h) =>
    chosen.has(arr.hFace[h]) && !chosen.has(arr.hFace[h ^ 1]) ? [h] : [],
  );
  if (!border.length) return own;

  const loops = borderWalks(arr, border)
    .flatMap(loopSplitter(arr))
    .map(pieces.length ? uncutLoop(arr, pieces) : arr.mkLoop);
  const signed = loops.map(loop => ({ loop, ccw: polyArea(loop.pts) > 0 })).filter(l => l.loop.area > 1e-8);
  const merged = signed
    .filter(l => l.ccw)
    .map(l => ({ outer: l.loop, holes: [] as SketchLoop[], area: 0, depth: 0 }));
  for (const { loop } of signed.filter(l => !l.ccw)) {
    const around = merged.filter(m => loopInside(loop, m.outer));
    if (around.length) around.reduce((a, b) => (b.outer.area < a.outer.area ? b : a)).holes.push(loop);
  }
  for (const m of merged) m.area = m.holes.reduce((area, hole) => area - hole.area, m.outer.area);
  return merged;
}

function uncutRegion(arr: Arrangement, region: SketchRegion): SketchRegion {
  const loop = uncutLoop(arr, 'all');
  const [outer, ...holes] = [region.outer, ...region.holes].map(one => loop(one.halfEdges!));
  return { ...region, outer, holes };
}

/** Follows the border, at a crossing taking the first way clockwise from where it came. */
function borderWalks({ H }: Arrangement, border: number[]): number[][] {
  const leaving = new Map<number, number[]>();
  for (const h of border) leaving.get(H[h].from)?.push(h) ?? leaving.set(H[h].from, [h]);
  const used = new Set<number>();
  const turn = (from: number, back: number) => {
    const angle = (((back - from) % (2 * Math.PI)) + 2 * Math.PI) % (2 * Math.PI);
    return angle <= 1e-9 ? angle + 2 * Math.PI : angle;
  };
  const walks: number[][] = [];
  for (const start of border) {
    if (used.has(start)) continue;
    const walk: number[] = [];
    for (let h = start; ; ) {
      used.add(h);
      walk.push(h);
      const back = H[h ^ 1].ang;
      let next = -1;
      let least = Infinity;
      for (const way of leaving.get(H[h].to) ?? []) {
        if (used.has(way) && way !== start) continue;
        const angle = turn(H[way].ang, back);
        if (angle < least) [next, least] = [way, angle];
      }
      if (next < 0 || next === start) break;
      h = next;
    }
    walks.push(walk);
  }
  return walks;
}
