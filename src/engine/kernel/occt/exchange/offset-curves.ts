// Curves that the kernel describes as "so far beside that one". STEP files cannot hold them. In the kernel's own text
// of a shape they are replaced by splines with the same parameters, so that all that refers to them stays as it was.
import { inSteps } from '../../../../base/numbers';
import { dist } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { curveType, edgesOf, facesOf, pointsOnEdge, surfaceType } from '../shape';
import { missedBetween, polesThrough } from '../build';
import { R } from '../runtime';

/** The shape itself, or a copy of it where it has such curves. */
export function withoutOffsetCurves(shape: KernelShape): KernelShape {
  if (shape.faceted || !mayHaveThem(shape)) return shape;
  const text: string = shape.serialize();
  const splines = new Map<string, string>();
  const spelledOut = text.replace(GEOMETRY, part =>
    part.replace(OFFSET_CURVE, curve => {
      if (!splines.has(curve)) splines.set(curve, splineText(curve, part.startsWith('Curve2ds')) ?? curve);
      return splines.get(curve)!;
    }),
  );
  return spelledOut === text ? shape : R.deserializeShape(spelledOut);
}

const SWEPT = ['EXTRUSION_SURFACE', 'REVOLUTION_SURFACE', 'OFFSET_SURFACE'];
const mayHaveThem = (shape: KernelShape): boolean =>
  edgesOf(shape).some(edge => curveType(edge) === 'OFFSET_CURVE') ||
  facesOf(shape).some(face => SWEPT.includes(surfaceType(face)));

const GEOMETRY = /^(Curve2ds|Curves|Surfaces) \d[\s\S]*?(?=^(Curves|Polygon3D|Triangulations) )/gm;
/** Its distance, in space its plane, and the curve beside it: a part of one or all, a spline or a conic. */
const OFFSET_CURVE = /^9 \S+ *\n(\S+ \S+ \S+ *\n)?(8 \S+ \S+ *\n)?(7 .*\n.*\n|[2-6] .*\n)/gm;

const edgeAlong = (curve: string, first: number, last: number): KernelShape =>
  R.deserializeShape(`
CASCADE Topology V3, (c) Open Cascade
Locations 0
Curve2ds 0
Curves 1
${curve}Polygon3D 0
PolygonOnTriangulations 0
Surfaces 0
Triangulations 0

TShapes 2
Ve
1e-07
0 0 0
0 0

0101101
*
Ed
 1e-07 1 1 0
1  1 0 ${first} ${last}
0

0101100
+2 0 -2 0 *

+1 0 `);

const PIECES = [32, 64, 128, 256, 512, 1024];
const EXACT = 1e-6; // millimetres

function splineText(curve: string, isFlat: boolean): string | undefined {
  const inSpace = isFlat ? lifted(curve) : curve;
  const [first, last] = rangeOf(inSpace);
  const edge = edgeAlong(inSpace, first, last);
  for (const pieces of PIECES) {
    const ts = inSteps(pieces);
    const points = pointsOnEdge(edge, ts);
    const isRing = dist(points[0], points[pieces]) < 1e-6;
    // With half of the points it is 16 times as far off.
    if (missedBetween(points, isRing) > 16 * EXACT) continue;
    const poles = polesThrough(points, isRing).map(p => (isFlat ? p.slice(0, 2) : p).join(' '));
    const knots = ts.map((t, i) => `${first + (last - first) * t} ${i % pieces ? 1 : 4}`);
    return `7 0 0  3 ${poles.length} ${knots.length}  ${poles.join('  ')} \n ${knots.join(' ')}\n`;
  }
  return undefined;
}

/** A curve within a face, laid into the XY plane. */
function lifted(curve: string): string {
  const [distance, ...basis] = curve.trimEnd().split('\n');
  const at = basis[0].startsWith('8') ? 1 : 0;
  const [kind, ...rest] = basis[at].trim().split(/\s+/);
  /** Points and directions come in pairs, and those of some splines with a weight. */
  const raised = (numbers: string[], size = 2) => numbers.flatMap((v, i) => (i % size === 1 ? [v, '0'] : v));
  const parts =
    kind === '7'
      ? [rest.slice(0, 5), raised(rest.slice(5), 2 + Number(rest[0]))]
      : [raised(rest.slice(0, 2)), '0 0 1', raised(rest.slice(2, 6)), rest.slice(6)];
  basis[at] = [kind, ...parts.flat()].join(' ');
  return [distance, '0 0 1', ...basis, ''].join('\n');
}

/** Of a part, of a spline from its first to its last knot, or all the way round. */
function rangeOf(curve: string): number[] {
  const [basis, knots] = curve
    .split('\n')
    .slice(2)
    .map(line => line.trim().split(/\s+/).map(Number));
  if (basis[0] === 8) return basis.slice(1);
  return basis[0] === 7 ? [knots[0], knots.at(-2)!] : [0, 2 * Math.PI];
}
