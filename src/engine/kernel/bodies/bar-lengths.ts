import { inSteps } from '../../../base/numbers';
import { dot, len, norm, sub, type Vec3 } from '../../../base/vec';
import { bboxOverlap, common, curveType, edgesOf, pointsOnEdge, solidsOf, volOf } from '../occt';
import type { BarPiece, JoinedBar } from '../../weldments/cut-list';
import type { BodyRecord, KernelShape } from '../types';

/** Each piece of a frame member as it is now: later features may have shortened, lengthened or divided it. */
export const barPieces = (shape: KernelShape): BarPiece[] =>
  shape.faceted ? [] : solidsOf(shape).flatMap(pieceOf);

export const barsOf = ({ key, name, weld, bars, shape }: BodyRecord): JoinedBar[] =>
  bars ?? (weld ? [{ key, name, weld, pieces: barPieces(shape) }] : []);

/** To be asked before bodies are made one: its bars cannot be told apart afterwards. A lone bar is still measured as it is. */
export const barsTogether = ([first, ...others]: readonly BodyRecord[]): JoinedBar[] | undefined =>
  others.some(({ weld, bars }) => weld || bars) ? [first, ...others].flatMap(barsOf) : first.bars;

/** For a body that takes in copies of itself. */
export function repeatBars(body: BodyRecord, times: number): void {
  const { bars } = body;
  if (bars) body.bars = Array.from({ length: times }, () => bars).flat();
}

/** A bar lies along its longest straight edge. */
function longestEdge(shape: KernelShape): Vec3 | undefined {
  const ways = edgesOf(shape)
    .filter(edge => curveType(edge) === 'LINE')
    .map(edge => sub(...(pointsOnEdge(edge, [0, 1]) as [Vec3, Vec3])));
  return ways.length ? ways.reduce((a, b) => (len(b) > len(a) ? b : a)) : undefined;
}

export function barAxis(shape: KernelShape): Vec3 | null {
  const edge = longestEdge(shape);
  return edge ? norm(edge) : null;
}

function pieceOf(solid: KernelShape): BarPiece[] {
  const edge = longestEdge(solid);
  if (!edge) return [];
  const along = norm(edge);
  const places = edgesOf(solid).flatMap(one => pointsOnEdge(one, inSteps(16)).map(p => dot(p, along)));
  return [{ length: Math.max(...places) - Math.min(...places), edge: len(edge) }];
}

/** Angles and channels may reach into each other's hollow: only the solids tell. */
const MOST_PAIRS = 200;

/** Members of frames that lie in each other, as two frames do that were not cut to fit. */
export function barsInEachOther(bodies: readonly BodyRecord[]): [BodyRecord, BodyRecord][] {
  const bars = bodies.filter(({ weld, shape }) => weld && !shape.faceted);
  const near = bars.flatMap((bar, i) =>
    bars
      .slice(0, i)
      .flatMap((other): [BodyRecord, BodyRecord][] =>
        bboxOverlap(other.shape, bar.shape) ? [[other, bar]] : [],
      ),
  );
  return near.slice(0, MOST_PAIRS).filter(([a, b]) => volOf(common(a.shape, [b.shape])) > 1);
}
