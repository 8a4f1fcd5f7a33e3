// Ties offset curves to each other and to the curves that they came from.
import { roundTo } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { crs, dist, mid, unit } from '../../../base/vec2';
import {
  type ArcEntity,
  type CircleEntity,
  distPtLine,
  entPt,
  isRound,
  lineDir,
  type LineEntity,
  pointKeys,
  type SketchEntity,
  type SketchPointRef,
  solve,
} from '../../../engine/sketchcore';
import { cid } from '../edit';
import { type NewConstraint, ref, tie } from '../shapes';
import type { EditedSketch } from '../sketch-editor';

const SAME = 1e-6;
const near = (p: Vec2, q: Vec2): boolean => dist(p, q) < SAME;

interface End {
  ref: SketchPointRef;
  p: Vec2;
}

const isLine = (e: SketchEntity): e is LineEntity => e.t === 'line';
const middle = (line: LineEntity): Vec2 => entPt(line, 'm')!;

/** `out` are the copies of `src` at the distance `d`. All constraints go in, or none. */
export function constrainOffset(s: EditedSketch, src: SketchEntity[], out: SketchEntity[], d: number): void {
  const ends = out.flatMap(e =>
    pointKeys(e)
      .filter(k => k !== 'c')
      .map((k): End => ({ ref: ref(e, k), p: entPt(e, k)! })),
  );
  const lines = out.filter(isLine);
  const wanted = [
    ...joints(ends),
    ...lines.flatMap(line => alongSource(line, src, d)),
    ...distance(lines, src, d),
    ...out.filter(isRound).flatMap(e => aroundSource(e, src, lines, ends)),
  ];
  const before = structuredClone(s.ents);
  const count = s.cons.length;
  s.cons.push(...wanted.map(c => ({ ...c, id: cid() })));
  if (solve(s.ents, s.cons).ok) return;
  s.cons.length = count;
  s.ents = before;
}

const joints = (ends: End[]): NewConstraint[] =>
  ends.flatMap((end, i) =>
    ends
      .slice(i + 1)
      .filter(other => other.ref.e !== end.ref.e && near(other.p, end.p))
      .map(other => tie('coincident', [end.ref, other.ref])),
  );

const sourceOf = (line: LineEntity, src: SketchEntity[], d: number): LineEntity | undefined =>
  src
    .filter(isLine)
    .find(
      from =>
        Math.abs(crs(unit(lineDir(line)), unit(lineDir(from)))) < SAME &&
        Math.abs(Math.abs(distPtLine(middle(line), from)) - d) < SAME,
    );

function alongSource(line: LineEntity, src: SketchEntity[], d: number): NewConstraint[] {
  const [x, y] = unit(lineDir(line));
  if (Math.abs(y) < 1e-9) return [tie('horizontal', [ref(line)])];
  if (Math.abs(x) < 1e-9) return [tie('vertical', [ref(line)])];
  const from = sourceOf(line, src, d);
  return from ? [tie('parallel', [ref(line), ref(from)])] : [];
}

/** One dimension, on the first line that has a source. */
function distance(lines: LineEntity[], src: SketchEntity[], d: number): NewConstraint[] {
  if (d <= 1e-9) return [];
  for (const line of lines) {
    const from = sourceOf(line, src, d);
    if (!from) continue;
    const lp = mid(middle(line), middle(from));
    return [tie('pldist', [ref(line, 'a'), ref(from)], { v: roundTo(d, 4), lp })];
  }
  return [];
}

function aroundSource(
  e: CircleEntity | ArcEntity,
  src: SketchEntity[],
  lines: LineEntity[],
  ends: End[],
): NewConstraint[] {
  const from = src.filter(isRound).find(other => near(other.c, e.c));
  const made = from ? [tie('concentric', [ref(e), ref(from)])] : [];
  if (e.t === 'circle') return made;
  const endsOf = (id: string) => ends.filter(end => end.ref.e === id);
  const touching = lines.filter(
    line =>
      Math.abs(Math.abs(distPtLine(e.c, line)) - e.r) < SAME &&
      endsOf(line.id).some(({ p }) => endsOf(e.id).some(end => near(end.p, p))),
  );
  return [...made, ...touching.map(line => tie('tangent', [ref(line), ref(e)]))];
}
