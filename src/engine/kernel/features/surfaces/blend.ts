// The sheet that leaves two surfaces along them: cubic Bézier curves from edge to edge, side by side.
import { dist, dot } from '../../../../base/vec';
import { warn } from '../../evaluation';
import { bicubicFace, meetsItself, pointsOnEdge, polesThrough, tangentAt, tangentPlane } from '../../occt';
import type { KernelShape } from '../../types';
import { FIT, pushedOut, type RimPoint, rimOf } from './edges';

interface Rim {
  edge: KernelShape;
  face: KernelShape;
}

/** Into how many spans the edges are divided: straight ones need few, and the sheet stays light. */
const SPANS = [4, 12, 24, 48, 96, 192];
/** The sine of the angle at which a kink between two surfaces begins to show. */
const KINK = 2e-3;

/**
 * `weight`: the length of the curves' handles, in thirds of the way between the middles of the edges. Where the sheet
 * would run through itself so, each curve has handles by its own way: those inside a bend are shorter.
 */
export function blendBetween(first: Rim, second: Rim, weight: number): KernelShape {
  const closed = isRing(first.edge) && isRing(second.edge);
  const [way, ...others] = waysBeside(rimOf(first), rimOf(second), closed);
  const make = (by: Way, isEven: boolean) => () => sheetAlong(first, second, by, weight, isEven);
  const choices = [make(way, true), make(way, false), ...others.map(other => make(other, false))];
  let made: Blend | undefined;
  for (const choice of choices) {
    const blend = choice();
    made ??= blend;
    if (meetsItself(blend.sheet)) continue;
    if (!blend.isSmooth)
      warn('The blend does not leave its edges smoothly everywhere — pick edges without corners');
    return blend.sheet;
  }
  warn('The blend runs through itself — use another weight, or edges that face each other');
  return made!.sheet;
}

interface Blend {
  sheet: KernelShape;
  isSmooth: boolean;
}

function sheetAlong(first: Rim, second: Rim, way: Way, weight: number, isEven: boolean): Blend {
  const closed = isRing(first.edge) && isRing(second.edge);
  let sheet: KernelShape;
  for (const spans of closed ? SPANS.slice(1) : SPANS) {
    // Every other point makes the sheet, the others prove it.
    const from = rimOf(first, 2 * spans);
    const to = taken(rimOf(second, 2 * spans), way);
    const [p, q] = [from, to].map(rim => rim.filter((_, i) => i % 2 === 0));
    const handles = p.map((_, i) => {
      const k = isEven ? spans / 2 : i;
      return (weight * dist(p[k].p, q[k].p)) / 3;
    });
    const rows = [pushedOut(p, 0), pushedOut(p, handles), pushedOut(q, handles), pushedOut(q, 0)];
    const poles = rows.map(row => polesThrough(row, closed));
    sheet = bicubicFace(poles[0].map((_, i) => poles.map(row => row[i])));
    if (goesOn(sheet, from, 0) && goesOn(sheet, to, 1)) return { sheet, isSmooth: true };
  }
  return { sheet: sheet!, isSmooth: false };
}

/** From where on the second edge runs beside the first, in 24ths of a ring, and whether it does so backwards. */
interface Way {
  start: number;
  back: boolean;
}

/**
 * The shortest way first. Beside each other, edges may be as near to each other in the other sense, and only that one
 * leads into the second surface. Between open edges that are farther apart in it, it would twist the sheet.
 */
function waysBeside(a: readonly RimPoint[], b: readonly RimPoint[], closed: boolean): Way[] {
  const starts = closed ? a.slice(1).map((_, i) => i) : [0];
  // A ring ends where it starts: that point counts once.
  const probes = closed ? [...a.keys()].slice(1) : [0, 6, 24];
  const bestOf = (backs: boolean[]) => {
    const ways = starts.flatMap(start => backs.map(back => ({ start, back })));
    const lengths = ways.map(way => {
      const beside = taken(b, way);
      return probes.reduce((sum, i) => sum + dist(a[i].p, beside[i].p), 0);
    });
    const length = Math.min(...lengths);
    // Of ways that are as short as each other, the first.
    return { way: ways[lengths.findIndex(one => one < length * (1 + 1e-6))], length };
  };
  const best = bestOf([false, true]);
  const other = bestOf([!best.way.back]);
  return closed || other.length < 1.2 * best.length ? [best.way, other.way] : [best.way];
}

function taken(rim: readonly RimPoint[], { start, back }: Way): RimPoint[] {
  const points = back ? rim.toReversed() : [...rim];
  const first = (start * (rim.length - 1)) / 24;
  return first ? [...points.slice(first, -1), ...points.slice(0, first + 1)] : points;
}

const isRing = (edge: KernelShape): boolean => {
  const [start, end] = pointsOnEdge(edge, [0, 1]);
  return dist(start, end) < 1e-6 && dot(tangentAt(edge, 0), tangentAt(edge, 1)) > 1 - 1e-6;
};

/** Whether the sheet begins (v = 0) or ends (v = 1) on the rim, in the direction of the face there. */
function goesOn(sheet: KernelShape, rim: readonly RimPoint[], v: number): boolean {
  return rim.every(({ p, outward }, i) => {
    const { o, n } = tangentPlane(sheet, i / (rim.length - 1), v);
    return dist(o, p) < FIT && Math.abs(dot(n, outward)) < KINK;
  });
}
