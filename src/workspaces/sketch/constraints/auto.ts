// Adds the constraints that curves drawn by hand nearly keep already.
import type { Vec2 } from '../../../base/vec';
import {
  getPt,
  isRound,
  pointKeys,
  type SketchConstraint,
  type SketchEntity,
  type SketchPointRef,
} from '../../../engine/sketchcore';
import { crs, dist, dot, sub, unit } from '../../../base/vec2';
import { toast } from '../../../ui/messages';
import { state } from '../history';
import type { EditedSketch } from '../sketch-editor';

/** The sine of a little more than one degree. */
const SKEW = 0.02;

/**
 * Narrowed by `t`, so the helpers below can read ends, centres and radii without testing the type
 * again.
 */
type Line = Extract<SketchEntity, { t: 'line' }>;
type Round = Extract<SketchEntity, { t: 'circle' | 'arc' }>;

/** With `onlySelected` the selected curves alone take part, if there are any. */
export function autoConstrain(s: EditedSketch, onlySelected = false): void {
  // An empty set means no limit, which covers both a call for the whole sketch and one with
  // nothing selected.
  const chosen = new Set(onlySelected ? s.selEnts() : []);
  const curves = s.ents.filter(
    e => !e.proj && e.t !== 'point' && e.t !== 'text' && (!chosen.size || chosen.has(e.id)),
  );
  // Taken before the first constraint goes in, since the helpers add them directly. It becomes the
  // one undo step, and is thrown away if nothing was added.
  const before = state(s);
  const count = s.cons.length;
  // Two pixels on the screen, but at least 0.02 in the sketch. At 0.5 units a pixel, ends less
  // than 1 apart are joined; zoomed far in, the lower bound takes over.
  const near = Math.max(2 * s.v.pixelSize(), 0.02);
  // A line without length has no direction, and the helpers divide by that length.
  const lines = curves.filter((e): e is Line => e.t === 'line' && dist(e.b, e.a) > 1e-9);
  const rounds = curves.filter(isRound);

  // Levelling comes first because `relateLines` skips two lines that are both level. A frame thus
  // gets two horizontals and two verticals, with no needless parallels on top.
  for (const line of lines) level(s, line);
  joinEnds(s, curves, near);
  for (const [a, b] of pairs(lines)) relateLines(s, a, b);
  for (const line of lines) for (const round of rounds) touch(s, line, round, near);
  for (const [a, b] of pairs(rounds)) {
    if (dist(a.c, b.c) < near) tie(s, 'concentric', { e: a.id }, { e: b.id });
    if (Math.abs(a.r - b.r) < near) tie(s, 'equal', { e: a.id }, { e: b.id });
  }

  const added = s.cons.length - count;
  toast(
    added
      ? `AutoConstrain added ${added} ${added === 1 ? 'constraint' : 'constraints'}`
      : 'Nothing new to constrain',
  );
  if (!added) return;
  s.push(before);
  s.analyze();
  s.render();
}

/**
 * Each pair once, and nothing with itself: a, b, c gives ab, ac and bc.
 */
const pairs = <T>(list: readonly T[]): [T, T][] =>
  list.flatMap((a, i) => list.slice(i + 1).map((b): [T, T] => [a, b]));

/** Adds the constraint unless the same things are tied like that already. */
function tie(s: EditedSketch, t: SketchConstraint['t'], ...refs: SketchPointRef[]): void {
  // A reference without a point stands for the whole curve and matches any reference to it; one
  // with a point needs the same point.
  const means = (given: SketchPointRef, r: SketchPointRef) =>
    given.e === r.e && (r.k === undefined || given.k === r.k);
  // The order of the references does not matter, so a tie from b to a also counts as known for a
  // and b.
  const known = s.cons.some(
    c => c.t === t && c.refs.length === refs.length && refs.every(r => c.refs.some(given => means(given, r))),
  );
  if (!known) s.cons_(t, refs);
}

/**
 * Requires a single reference: a horizontal or vertical set between two points does not count as
 * levelling the line.
 */
const isLevel = (s: EditedSketch, line: Line): boolean =>
  s.cons.some(
    c => (c.t === 'horizontal' || c.t === 'vertical') && c.refs.length === 1 && c.refs[0].e === line.id,
  );

function level(s: EditedSketch, line: Line): void {
  const [dx, dy] = sub(line.b, line.a);
  const length = Math.hypot(dx, dy);
  // A line that is level already is left alone, so it cannot be given the other direction as well.
  if (isLevel(s, line)) return;
  // The quotient is the sine of the tilt. A line from (0, 0) to (40, 0.3) gives 0.0075, below
  // 0.02, and becomes horizontal.
  if (Math.abs(dy) / length < SKEW) tie(s, 'horizontal', { e: line.id });
  else if (Math.abs(dx) / length < SKEW) tie(s, 'vertical', { e: line.id });
}

function joinEnds(s: EditedSketch, curves: SketchEntity[], near: number): void {
  const ends = curves.flatMap(e =>
    pointKeys(e)
      .filter(k => k !== 'c')
      .map(k => ({ ref: { e: e.id, k }, p: getPt(s.ents, { e: e.id, k }) as Vec2 })),
  );
  // Ends of the same curve are not joined, or a curve shorter than `near` would be closed onto
  // itself.
  for (const [a, b] of pairs(ends))
    if (a.ref.e !== b.ref.e && dist(a.p, b.p) < near) tie(s, 'coincident', a.ref, b.ref);
}

function relateLines(s: EditedSketch, a: Line, b: Line): void {
  if (isLevel(s, a) && isLevel(s, b)) return;
  // With unit vectors the cross product is the sine of the angle and the dot product its cosine,
  // so one limit serves both tests. Their signs are dropped, as it does not matter which way a
  // line was drawn.
  const [u, w] = [a, b].map(line => unit(sub(line.b, line.a)));
  if (Math.abs(crs(u, w)) < SKEW) tie(s, 'parallel', { e: a.id }, { e: b.id });
  else if (Math.abs(dot(u, w)) < SKEW) tie(s, 'perpendicular', { e: a.id }, { e: b.id });
}

/** An arc has to be met at an end of the line: the rest of its circle is not there. */
function touch(s: EditedSketch, line: Line, round: Round, near: number): void {
  const offRim = (p: Vec2) => Math.abs(dist(p, round.c) - round.r);
  // The distance from the centre to the endless line. For a line from (-5, 10) to (9, 10) and a
  // centre at (0, 0) it is 10, which touches a circle of radius 10.
  const away = Math.abs(crs(unit(sub(line.b, line.a)), sub(round.c, line.a)));
  if (Math.abs(away - round.r) >= near) return;
  if (round.t === 'circle' || [line.a, line.b].some(p => offRim(p) < near))
    tie(s, 'tangent', { e: line.id }, { e: round.id });
}
