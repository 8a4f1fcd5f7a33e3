// Sketch loops, chains and regions as drawings: flat kernel shapes in the XY plane that `onPlane`
// puts where the sketch lies. Arcs and splines stay what they are.
import { type Box2, boxesMeet, boxOf } from '../../../base/box2';
import { polyArea } from '../../../base/polygon';
import { segDist } from '../../../base/vec2';
import type { ProfileRegion } from '../../arrange';
import { arcMid, arcSweep, buildLoops } from '../../sketchcore';
import type { CurveSegment, SketchChain, SketchLoop } from '../../sketchcore/types';
import {
  circleWire,
  cut,
  ellipseWire,
  flatFace,
  isValid,
  moved,
  nameCurves,
  nameDrawing,
  reversed,
  type Stroke,
  strokeWire,
} from '../occt';
import { frameMatrix } from '../planes';
import type { KernelShape, PlaneFrame } from '../types';

/** A drawing at its place in the world. */
export const onPlane = (drawing: KernelShape, plane: PlaneFrame): KernelShape =>
  moved(drawing, frameMatrix(plane));

const curveOf = ({ id, side, called }: CurveSegment) => called ?? (side === undefined ? id : `${id}/${side}`);

const strokes = (s: CurveSegment): Stroke[] => strokesOf(s).map(one => ({ ...one, curve: curveOf(s) }));

function strokesOf(s: CurveSegment): Stroke[] {
  switch (s.t) {
    case 'line':
      return [{ t: 'line', to: s.p1 }];
    case 'arc':
      return [{ t: 'arc', via: arcMid(s), to: s.p1 }];
    case 'bez':
      return [{ t: 'bez', c1: s.c1, c2: s.c2, to: s.p1 }];
    case 'spl':
      return s.spans.map(([, c1, c2, to]) => ({ t: 'bez', c1, c2, to }));
    case 'poly':
      return s.pts.slice(1).map(to => ({ t: 'line', to }));
  }
}

function segmentsWire(segs: readonly CurveSegment[], closed: boolean): KernelShape {
  const [first] = segs;
  // An arc whose ends meet is a full circle, be it a hair short of it.
  if (closed && segs.length === 1 && first.t === 'arc' && arcSweep(first.e) > Math.PI)
    return nameCurves(circleWire(first.e.c, first.e.r), [curveOf(first)]);
  return strokeWire(first.p0, segs.flatMap(strokes), closed);
}

/** The boundary of a loop as a wire. */
function loopWire(loop: SketchLoop): KernelShape {
  if (loop.kind === 'circle') return nameCurves(circleWire(loop.c, loop.r), [loop.id]);
  if (loop.kind === 'path') return segmentsWire(loop.segs, true);
  const { c, rx, ry, rot = 0 } = loop.e;
  const whole = ellipseWire(c, Math.max(rx, ry), Math.min(rx, ry), ry > rx ? rot + Math.PI / 2 : rot);
  return nameCurves(whole, [loop.id]);
}

/** A chain as a wire, closed when the chain is. */
export function chainDrawing(chain: SketchChain): KernelShape {
  const [first] = chain.segs;
  const whole = first.t === 'poly' ? first.whole : undefined;
  const [loop] = whole ? buildLoops([whole]) : []; // the chain has samples of it only
  return loop ? loopWire(loop) : segmentsWire(chain.segs, chain.closed);
}

/** The face inside a loop. */
export const loopDrawing = (loop: SketchLoop): KernelShape => flatFace(loopWire(loop));

const runsClockwise = (loop: SketchLoop) => loop.kind === 'path' && polyArea(loop.pts) < 0;

/** The face of a region, without its holes. */
export function regionDrawing(region: ProfileRegion): KernelShape {
  const { outer, holes } = region;
  const outline = runsClockwise(outer) ? reversed(loopWire(outer)) : loopWire(outer);
  const face = flatFace(
    outline,
    holes.map(hole => (runsClockwise(hole) ? loopWire(hole) : reversed(loopWire(hole)))),
  );
  // Where boundaries touch they need a corner in common, which a boolean gives them.
  if (mayTouch(region) && !isValid(face)) return cut(flatFace(outline), holes.map(loopDrawing));
  const [only, ...others] = new Set([outer, ...holes].flatMap(curvesOf));
  if (only && !others.length) nameDrawing(face, only);
  return face;
}

/** Nothing for a whole circle or ellipse: its ends know its middle. */
const curvesOf = (loop: SketchLoop): (string | undefined)[] =>
  loop.kind === 'path' && loop.segs.length > 1 ? loop.segs.map(curveOf) : [undefined];

/** The kernel's own look takes long for many holes and for letters. */
function mayTouch({ outer, holes }: ProfileRegion): boolean {
  const loops = [outer, ...holes];
  const sides = loops.map(({ pts }) => pts.map((p, i) => boxOf([p, pts.at(i - 1)!])));
  const boxes = loops.map(({ pts }) => {
    const [x0, y0, x1, y1] = boxOf(pts);
    return boxOf(pts, 1e-3 + 0.02 * Math.max(x1 - x0, y1 - y0)); // curves bulge between their points
  });
  return holes.some((_, i) =>
    boxes.slice(0, i + 1).some((box, j) => {
      const near = j ? boxesMeet(box, boxes[i + 1]) : sides[0].some(side => boxesMeet(side, boxes[i + 1]));
      return (
        near &&
        !(isPolygon(loops[j]) && isPolygon(loops[i + 1]) && areApart(loops[j], loops[i + 1], sides[j]))
      );
    }),
  );
}

const isPolygon = (loop: SketchLoop): boolean =>
  loop.kind === 'path' && loop.segs.every(s => s.t === 'line' || (s.t === 'poly' && !s.whole));

/** Whether no side of one polygon comes near to one of the other. */
function areApart(a: SketchLoop, b: SketchLoop, sides: readonly Box2[]): boolean {
  return b.pts.every((q, i) => {
    const p = b.pts.at(i - 1)!;
    const box = boxOf([p, q], NEAR);
    return sides.every((side, j) => {
      if (!boxesMeet(side, box)) return true;
      const [from, to] = [a.pts.at(j - 1)!, a.pts[j]];
      return (
        Math.min(segDist(p, from, to), segDist(q, from, to), segDist(from, p, q), segDist(to, p, q)) > NEAR
      );
    });
  });
}
const NEAR = 1e-3;

/** The boundaries of a region at their place in the world. */
export const regionWires = (region: ProfileRegion, plane: PlaneFrame) => ({
  outer: onPlane(loopWire(region.outer), plane),
  holes: region.holes.map(hole => onPlane(loopWire(hole), plane)),
});
