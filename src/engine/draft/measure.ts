// Lengths and areas, with arcs counted by their true shape.
import { inPoly, polyArea, polyLength } from '../../base/polygon';
import { dist, TAU } from '../../base/vec2';
import { ellipsePoly, isFullEllipse, loopPoly, plineSegs, splinePoly, sweep, xy } from './curves';
import { strokes } from './strokes';
import type { Draft, Hatch, Shape, Vertex } from './types';

export interface Measured {
  length: number;
  /** Null for what is not closed. */
  area: number | null;
}

/** The area is positive counter-clockwise. */
export function loopMeasure(pts: Vertex[], closed = true): { length: number; area: number } {
  // Begins with the polygon through the vertices; each arc then adds or takes away the piece
  // between it and its chord.
  let [length, area] = [0, polyArea(pts.map(xy))];
  for (const seg of plineSegs({ pts, closed })) {
    if (seg.t === 'line') length += dist(seg.a, seg.b);
    else {
      // A bulge is the tangent of a quarter of the turn, so 1 is a half circle: 4 · atan 1 = π. At
      // radius 2 it adds 2π to the area. A clockwise arc has a negative turn and subtracts.
      const turn = 4 * Math.atan(pts[seg.i][2]);
      length += seg.r * Math.abs(turn);
      area += (seg.r ** 2 / 2) * (turn - Math.sin(turn));
    }
  }
  return { length, area };
}

function hatch({ loops }: Hatch): Measured {
  const polygons = loops.map(loop => loopPoly(loop, 0.01));
  let [length, area] = [0, 0];
  loops.forEach((loop, i) => {
    const [first] = polygons[i];
    // Loops that hold this one's first point. An odd number makes it a hole: squares of side 10, 4
    // and 2 inside one another give 100 - 16 + 4 = 88. The polygons serve only this test; the
    // sizes come from `loopMeasure`.
    const around = polygons.filter(
      (other, k) => k !== i && first && other.length > 2 && inPoly(first, other),
    );
    const own = loopMeasure(loop);
    length += own.length;
    // Without the sign, as loops may run either way round.
    area += Math.abs(own.area) * (around.length % 2 ? -1 : 1);
  });
  return { length, area: Math.abs(area) };
}

export function measure(e: Shape, D: Draft): Measured {
  switch (e.t) {
    case 'circle':
      return { length: TAU * e.r, area: Math.PI * e.r ** 2 };
    case 'arc':
      return { length: e.r * sweep(e), area: null };
    case 'pline': {
      const { length, area } = loopMeasure(e.pts, !!e.closed);
      return { length, area: e.closed ? Math.abs(area) : null };
    }
    case 'hatch':
      return hatch(e);
    // Four decimals are shown, which the points that are drawn would not bear out.
    case 'ellipse': {
      const area = Math.PI * (e.mx[0] ** 2 + e.mx[1] ** 2) * e.ratio;
      return { length: polyLength(ellipsePoly(e, 16384)), area: isFullEllipse(e) ? area : null };
    }
    default: {
      // Only the first stroke counts, and none gives length 0.
      const [pts = []] = e.t === 'spline' ? [splinePoly(e, 256)] : strokes(e, D, 0.002);
      // Three points at least, so that a line of no length is not taken as closed.
      const closes = pts.length > 2 && dist(pts[0], pts.at(-1)!) <= 1e-6;
      return { length: polyLength(pts), area: closes ? Math.abs(polyArea(pts)) : null };
    }
  }
}
