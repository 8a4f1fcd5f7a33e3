// The sheet that leaves two surfaces along them: cubic Bézier curves from edge to edge, side by side.
import { dist, dot } from '../../../../base/vec';
import { warn } from '../../evaluation';
import { bicubicFace, pointsOnEdge, polesThrough, tangentAt, tangentPlane } from '../../occt';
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

/** `weight`: the length of the curves' handles, in thirds of the way between the middles of the edges. */
export function blendBetween(first: Rim, second: Rim, weight: number): KernelShape {
  const [a, b] = [first, second].map(rim => rimOf(rim));
  const gap = (i: number, j: number) => dist(a.at(i)!.p, b.at(j)!.p);
  // Closed edges have both ends in one place: the quarters tell which way they run.
  const turned = gap(0, 0) + gap(-1, -1) + gap(6, 6) > gap(0, -1) + gap(-1, 0) + gap(6, -7);
  const handle = (weight * gap(12, 12)) / 3;
  const closed = isRing(first.edge) && isRing(second.edge);
  let sheet: KernelShape;
  for (const spans of SPANS) {
    // Every other point makes the sheet, the others prove it.
    const from = rimOf(first, 2 * spans);
    const to = rimOf(second, 2 * spans);
    if (turned) to.reverse();
    const [p, q] = [from, to].map(rim => rim.filter((_, i) => i % 2 === 0));
    const rows = [pushedOut(p, 0), pushedOut(p, handle), pushedOut(q, handle), pushedOut(q, 0)];
    const poles = rows.map(row => polesThrough(row, closed));
    sheet = bicubicFace(poles[0].map((_, i) => poles.map(row => row[i])));
    if (goesOn(sheet, from, 0) && goesOn(sheet, to, 1)) return sheet;
  }
  warn('The blend does not leave its edges smoothly everywhere — pick edges without corners');
  return sheet!;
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
