// Edges of the model laid flat on the sketch plane.
import { dot, type Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { type CurveSource, heightOver, placeOnSketch } from '../../../engine/kernel/features/projected';
import { attempt, circleOf, curveType, pointsOnEdge } from '../../../engine/kernel/occt';
import { toLocal } from '../../../engine/kernel/planes';
import type { KernelShape, PlaneFrame } from '../../../engine/kernel/types';
import { arc3, distPtLine, nid, type SketchEntity, takeAlong } from '../../../engine/sketchcore';
import { toast } from '../../../ui/messages';
import { circle, line } from '../shapes';
import type { EditedSketch } from '../sketch-editor';

export const SAME = 1e-6; // millimetres
const SAMPLES = 25;

const OTHERWISE =
  'What is tied to the projected edges could not stay on its side of them — see whether it is right where it lies now';

/** Puts curves into the sketch as one undo step. They take the places of those with their names. */
export function addCurves(s: EditedSketch & { conflict?: boolean }, ents: SketchEntity[]): void {
  if (!ents.length) return;
  s.push();
  const last = torn.get(s);
  const whole = last?.left === JSON.stringify(s.ents) ? last.whole : [];
  const before = (e: SketchEntity) => whole.find(({ id }) => id === e.id) ?? e;
  const isAgain = ({ id }: SketchEntity) => ents.some(e => e.id === id);
  const were = s.ents.filter(e => isAgain(e) || (e.proj && before(e) !== e)).map(before);
  const rest = s.ents.filter(e => !isAgain(e)).map(e => (e.proj ? e : before(e)));
  const start = structuredClone([...were, ...rest.filter(e => !e.proj)]);
  s.ents = [...rest, ...ents];
  const isTaken = takeAlong(s.ents, s.cons, were);
  s.analyze();
  if (isTaken) torn.delete(s);
  else torn.set(s, { whole: start, left: JSON.stringify(s.ents) });
  if (!isTaken && !s.conflict) toast(OTHERWISE, 'err');
  s.render();
}

/**
 * While a rim is clicked edge by edge its curves do not meet, and nothing can follow them. What is tied to them then goes
 * from where all lay when it was whole, as long as nothing else was done to the sketch.
 */
const torn = new WeakMap<EditedSketch, { whole: SketchEntity[]; left: string }>();

/** Edges that are seen end-on, or that the kernel cannot read, leave nothing. */
export const flatCurves = (
  edges: readonly KernelShape[],
  plane: PlaneFrame,
  from: Omit<CurveSource, 'at'>,
  more = {},
): SketchEntity[] =>
  edges.flatMap(edge => {
    const made = attempt(() => flatCurve(edge, plane));
    const source: CurveSource = { ...from, at: placeOnSketch(edge, plane), up: heightOver(edge, plane) };
    return made ? { ...made, proj: true, source, ...more } : [];
  });

function flatCurve(edge: KernelShape, plane: PlaneFrame): SketchEntity | null {
  const at = (...ts: number[]) => pointsOnEdge(edge, ts).map(p => toLocal(plane, p));
  const [a, m, b] = at(0, 0.5, 1);
  if (curveType(edge) === 'LINE') return lineThrough([a, b]);
  const closed = dist(b, a) < SAME;
  const round = circleOf(edge);
  // Seen at a slant a circle is an ellipse.
  if (round && Math.abs(dot(round.n, plane.n)) > 1 - 1e-9) {
    if (closed) return circle(toLocal(plane, round.o), round.r);
    const arc = arc3(a, m, b);
    if (arc) return { id: nid(), ...arc };
  }
  const spread = (count: number, spans: number) => at(...Array.from({ length: count }, (_, i) => i / spans));
  const pts = spread(SAMPLES, closed ? SAMPLES : SAMPLES - 1);
  // Seen from its side, a curve may reach farther than its samples.
  return isStraight(pts) ? lineThrough(spread(4001, 4000)) : { id: nid(), t: 'spline', pts, closed };
}

const farthest = (pts: Vec2[], from: Vec2): Vec2 =>
  pts.reduce((far, p) => (dist(p, from) > dist(far, from) ? p : far), from);

/** True for a bent curve that is seen from its side. */
function isStraight(pts: Vec2[]): boolean {
  const a = farthest(pts, pts[0]);
  const b = farthest(pts, a);
  return dist(b, a) < SAME || pts.every(p => Math.abs(distPtLine(p, { a, b })) < SAME);
}

function lineThrough(pts: Vec2[]): SketchEntity | null {
  const b = farthest(pts, pts[0]);
  const a = farthest(pts, b);
  return dist(b, a) < SAME ? null : line(a, b);
}
