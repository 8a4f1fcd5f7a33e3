// Sketch loops, chains and regions as drawings: flat kernel shapes in the XY plane that `onPlane`
// puts where the sketch lies. Arcs and splines stay what they are.
import { boxesMeet, boxOf } from '../../../base/box2';
import { polyArea } from '../../../base/polygon';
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
  reversed,
  type Stroke,
  strokeWire,
} from '../occt';
import { frameMatrix } from '../planes';
import type { KernelShape, PlaneFrame } from '../types';

/** A drawing at its place in the world. */
export const onPlane = (drawing: KernelShape, plane: PlaneFrame): KernelShape =>
  moved(drawing, frameMatrix(plane));

const curveOf = ({ id, side }: CurveSegment) => (side === undefined ? id : `${id}/${side}`);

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
  return mayTouch(region) && !isValid(face) ? cut(flatFace(outline), holes.map(loopDrawing)) : face;
}

/** A rough look, since the kernel's own takes long for many holes. */
function mayTouch({ outer, holes }: ProfileRegion): boolean {
  const sides = outer.pts.map((p, i) => boxOf([p, outer.pts.at(i - 1)!]));
  const boxes = holes.map(({ pts }) => {
    const [x0, y0, x1, y1] = boxOf(pts);
    return boxOf(pts, 1e-3 + 0.02 * Math.max(x1 - x0, y1 - y0)); // curves bulge between their points
  });
  return boxes.some((a, i) => [...sides, ...boxes.slice(0, i)].some(b => boxesMeet(a, b)));
}

/** The boundaries of a region at their place in the world. */
export const regionWires = (region: ProfileRegion, plane: PlaneFrame) => ({
  outer: onPlane(loopWire(region.outer), plane),
  holes: region.holes.map(hole => onPlane(loopWire(hole), plane)),
});
