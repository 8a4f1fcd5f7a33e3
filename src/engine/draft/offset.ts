// Parallel copies of lines, circles, arcs, ellipses and polylines.
import type { Vec2 } from '../../base/vec';
import { crs, dist, dot, len, mul, normAng, perp, polar, sub, unit } from '../../base/vec2';
import { wholeCrossings } from '../sketchcore/edit/crossings';
import {
  along,
  ang,
  arcAt,
  least,
  nearestOnPiece,
  nearestPiece,
  plineSegs,
  type Segment,
  straight,
  sweep,
  xy,
} from './curves';
import { nid } from './document';
import type { Ellipse, Line, Pline, Shape, Vertex } from './types';

/** Toward the point `side`; null when nothing would be left, or the kind has no offset. */
export function offset(e: Shape, d: number, side: Vec2): Shape | null {
  // The copy spreads the source, so it inherits its layer and style; the fresh id comes last and
  // replaces the inherited one.
  const made = parallel(e, d, side);
  return made && { ...made, id: nid() };
}

function parallel(e: Shape, d: number, side: Vec2): Shape | null {
  switch (e.t) {
    case 'line':
      // The cross product is positive when `side` lies left of the direction a to b. For a (0,0),
      // b (10,0) and side (3,5) it is 50, so the line moves left by d.
      return shifted(e, crs(sub(e.b, e.a), sub(side, e.a)) >= 0 ? d : -d);
    case 'circle':
    case 'arc': {
      // A point outside or on the circle makes it grow, one inside makes it shrink. With r 5 and d
      // 2, a side 3 from the centre gives r 3; with d 5 nothing is left and the result is null. An
      // arc keeps its angles.
      const r = e.r + (dist(side, e.c) >= e.r ? d : -d);
      return r > 1e-9 ? { ...e, r } : null;
    }
    case 'ellipse':
      return ellipse(e, d, side);
    case 'pline':
      return polyline(e, d, side);
    default:
      return null;
  }
}

function shifted<T extends Line>(e: T, left: number): T {
  const n = perp(unit(sub(e.b, e.a)));
  return { ...e, a: along(e.a, n, left), b: along(e.b, n, left) };
}

function ellipse(e: Ellipse, d: number, side: Vec2): Ellipse | null {
  const [u, a, to] = [unit(e.mx), len(e.mx), sub(side, e.c)];
  // Each coordinate is measured in its own semi-axis, so 1 is the curve itself. With semi-axes 10
  // and 5, a point 6 along the minor axis gives 1.2, which is outside, although it is nearer the
  // centre than 10.
  const grow = Math.hypot(dot(to, u) / a, crs(u, to) / (a * e.ratio)) >= 1 ? d : -d;
  // The true parallel of an ellipse is no ellipse. Changing both semi-axes by the same amount is
  // exact at the four axis ends: 10 and 5 shrunk by 2 become 8 and 3.
  const [major, minor] = [a + grow, a * e.ratio + grow];
  return minor > 1e-9 && minor <= major ? { ...e, mx: mul(u, major), ratio: minor / major } : null;
}

function beside(seg: Segment, left: number): Segment | null {
  if (seg.t === 'line') {
    const moved = shifted(seg, left);
    // The spread carries the old ends along, so both must be replaced by the moved ones.
    return { ...moved, from: moved.a, to: moved.b };
  }
  // A counterclockwise arc has its centre on the left, so moving left shrinks it: r 5 moved by 2
  // becomes 3, or 7 when it runs clockwise.
  const r = seg.r - (seg.ccw ? left : -left);
  const [from, to] = [seg.from, seg.to].map(p => polar(seg.c, r, ang(seg.c, p)));
  return r > 1e-9 ? { ...seg, r, from, to } : null;
}

/** A piece between its joints with its neighbours. */
interface Run {
  seg: Segment;
  from: Vec2;
  to: Vec2;
}

/** A joint farther away than this many distances is a spike; the gap is bridged instead. */
const MITRE_LIMIT = 20;

/**
 * Starts from the full moved pieces on every call, so trimming from an earlier round does not
 * carry over to new neighbours.
 */
function rejoin(segs: Segment[], closed: boolean, d: number): Run[] {
  const runs = segs.map(seg => ({ seg, from: seg.from, to: seg.to }));
  for (const [i, run] of (closed ? runs : runs.slice(0, -1)).entries()) {
    const next = runs[(i + 1) % runs.length];
    // Pieces that met tangentially still touch after the move and need no joint.
    if (dist(run.to, next.from) < 1e-9) continue;
    const found = wholeCrossings({ ...run.seg, id: '' }, { ...next.seg, id: '' }) ?? [];
    const joint = least(found, p => dist(p, run.to));
    // Both ends get the same point, which `verticesOf` later recognises as a closed gap. With d 2
    // a joint up to about 40 away is accepted; beyond that both ends stay where they are.
    if (joint && dist(joint, run.to) < MITRE_LIMIT * d + 1e-6) run.to = next.from = joint;
  }
  return runs;
}

/** Length of a line, sweep of an arc; negative once its joints have passed each other. */
function reach({ seg, from, to }: Run): number {
  // Projecting onto the piece's own direction gives a sign: a line that points along +x but now
  // runs from x 4 to x 3 has reach -1.
  if (seg.t === 'line') return dot(sub(to, from), unit(sub(seg.b, seg.a)));
  // Wraps the difference to at most half a turn either way, so a small shift across angle zero
  // stays small.
  const turn = (a: Vec2, b: Vec2) => normAng(ang(seg.c, b) - ang(seg.c, a) + Math.PI) - Math.PI;
  // The sweep grows by how far the end moved on and shrinks by how far the start did; clockwise
  // arcs count both the other way round.
  return sweep(seg) + (seg.ccw ? 1 : -1) * (turn(seg.to, to) - turn(seg.from, from));
}

function verticesOf(runs: Run[], closed: boolean): Vertex[] {
  return runs.flatMap((run, i) => {
    const { seg, from, to } = run;
    // A bulge is the tangent of a quarter of the sweep, positive when counterclockwise. A quarter
    // circle gives tan(π/8), about 0.414, or -0.414 clockwise.
    const start: Vertex = [...from, seg.t === 'arc' ? Math.tan(reach(run) / (seg.ccw ? 4 : -4)) : 0];
    const next = closed ? runs[(i + 1) % runs.length] : runs[i + 1];
    // Where the next run starts elsewhere, the extra straight vertex draws the bridge. The last
    // run of an open chain has no next one and adds its own end here.
    return next && dist(to, next.from) < 1e-9 ? [start] : [start, straight(to)];
  });
}

function polyline(e: Pline, d: number, side: Vec2): Pline | null {
  // A piece of no length has no direction to move across, so it must go before the offset.
  const segs = plineSegs(e).filter(({ from, to }) => dist(from, to) > 1e-12);
  if (!segs.length) return null;
  const left = isLeft(segs, side) ? d : -d;
  const moved = segs.flatMap(seg => beside(seg, left) ?? []);
  // `beside` gives null for an arc whose radius is used up; one such arc makes the whole offset
  // null.
  if (moved.length < segs.length) return null;
  const closed = !!e.closed;
  // A side that the offset swallows goes, and its neighbours meet.
  let runs = rejoin(moved, closed, d);
  // Every round drops at least one run, so the loop ends, at the latest with an empty list.
  // Dropping a side changes its neighbours' joints, which can swallow further sides, hence the
  // repetition.
  while (runs.some(run => reach(run) < 1e-9))
    runs = rejoin(
      runs.filter(run => reach(run) >= 1e-9).map(({ seg }) => seg),
      closed,
      d,
    );
  // Two arcs can enclose an area, so a closed result needs two runs, an open one just one.
  if (runs.length < (closed ? 2 : 1)) return null;
  const pts = verticesOf(runs, closed);
  const tooNear = (p: Vec2) => dist(p, nearestOnPiece(nearestPiece(segs, p)!, p)) < d * (1 - 1e-6);
  // The ends of an arc can be far enough away while its middle comes too near, so the middles are
  // tested as well.
  const middles = () => plineSegs({ pts, closed }).flatMap(seg => (seg.t === 'arc' ? [arcAt(seg, 0.5)] : []));
  // The distance test runs when sides were dropped, since the new neighbours may then meet too
  // close to the source. Otherwise a bridge or joint is taken as it is.
  return runs.length < segs.length && [...pts.map(xy), ...middles()].some(tooNear) ? null : { ...e, pts };
}

/** Beyond a sharp corner the two sides disagree; their mean direction is right. */
function isLeft(segs: Segment[], side: Vec2): boolean {
  const q = nearestOnPiece(nearestPiece(segs, side)!, side);
  // The tangent at q: for an arc it is perpendicular to the radius, reversed when the arc runs
  // clockwise.
  const direction = (seg: Segment) =>
    unit(seg.t === 'line' ? sub(seg.b, seg.a) : mul(perp(sub(q, seg.c)), seg.ccw ? 1 : -1));
  // When q is a corner, both pieces that meet there are found.
  const there = segs.filter(seg => dist(q, nearestOnPiece(seg, q)) < 1e-7);
  // Take directions (1,0) and (-0.8,0.6) with the side (1,0.2) beyond the corner. The cross
  // products are 0.2 and -0.76; their sum is negative, so the point is on the right, outside the
  // sharp left turn.
  return there.reduce((sum, seg) => sum + crs(direction(seg), sub(side, q)), 0) >= 0;
}
