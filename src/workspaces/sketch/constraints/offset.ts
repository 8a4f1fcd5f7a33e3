// Ties offset curves to each other and to the curves that they came from.
import { roundTo } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { add, dist, mid, mul, polar, sub, unit } from '../../../base/vec2';
import {
  type ArcEntity,
  arcMid,
  type CircleEntity,
  distPtLine,
  entPt,
  isRound,
  lineDir,
  type LineEntity,
  type OffsetCurve,
  pointKeys,
  type SketchConstraint,
  type SketchEntity,
  type SketchPointRef,
  solve,
} from '../../../engine/sketchcore';
import { cid } from '../edit';
import { type NewConstraint, ref, tie } from '../shapes';
import type { EditedSketch, SketchEditor } from '../sketch-editor';

type Tied = EditedSketch & Pick<SketchEditor, 'drawing'>;

const SAME = 1e-6;
const near = (p: Vec2, q: Vec2): boolean => dist(p, q) < SAME;

interface End {
  ref: SketchPointRef;
  p: Vec2;
}
/** A copy and the curve that it came from. */
interface Pair<T extends SketchEntity> {
  e: T;
  from: T;
}

const isLine = (e: SketchEntity): e is LineEntity => e.t === 'line';
const pointAlong = ({ a, b }: LineEntity, part: number): Vec2 => add(a, mul(sub(b, a), part));

/**
 * Ties copies at the distance `d`, of which one dimension tells that all of them share it. All constraints go in, or
 * none. Returns the dimension.
 */
export function constrainOffset(s: Tied, made: OffsetCurve[], d: number): SketchConstraint | null {
  const out = made.map(({ e }) => e);
  const ends = out.flatMap(e =>
    pointKeys(e)
      .filter(k => k !== 'c')
      .map((k): End => ({ ref: ref(e, k), p: entPt(e, k)! })),
  );
  const pairs = made.flatMap(({ e, from }) => {
    const source = from && s.E(from);
    return source ? [{ e, from: source }] : [];
  });
  const lines = pairs.filter((pair): pair is Pair<LineEntity> => isLine(pair.e) && isLine(pair.from));
  const rounds = pairs.filter(
    (pair): pair is Pair<CircleEntity | ArcEntity> => isRound(pair.e) && isRound(pair.from),
  );
  const wanted = [
    ...joints(ends),
    ...out.filter(isLine).flatMap(line => along(s, line, lines.find(({ e }) => e === line)?.from)),
    ...rounds.map(({ e, from }) => tie('concentric', [ref(e), ref(from)])),
    ...out.filter(e => e.t === 'arc').flatMap(e => touching(e, out.filter(isLine), ends)),
    ...(d > SAME ? oneDistance(s, lines, rounds, roundTo(d, 4)) : []),
  ].map(c => ({ ...c, id: cid() }));
  const before = structuredClone(s.ents);
  const count = s.cons.length;
  s.cons.push(...wanted);
  if (solve(s.ents, s.cons).ok) return wanted.find(c => c.v !== undefined) ?? null;
  s.cons.length = count;
  s.ents = before;
  return null;
}

const joints = (ends: End[]): NewConstraint[] =>
  ends.flatMap((end, i) =>
    ends
      .slice(i + 1)
      .filter(other => other.ref.e !== end.ref.e && near(other.p, end.p))
      .map(other => tie('coincident', [end.ref, other.ref])),
  );

/** A copy stays level where its source has to; else it turns with it. */
function along(s: EditedSketch, line: LineEntity, from?: LineEntity): NewConstraint[] {
  const [x, y] = unit(lineDir(line));
  const level = Math.abs(y) < 1e-9 ? 'horizontal' : Math.abs(x) < 1e-9 ? 'vertical' : null;
  const stays = !from || from.proj || s.cons.some(c => c.t === level && !c.off && c.refs[0].e === from.id);
  if (level && stays) return [tie(level, [ref(line)])];
  return from ? [tie('parallel', [ref(line), ref(from)])] : [];
}

/** One dimension, on the first line where there is one, and the word that all are as far apart. */
function oneDistance(
  s: Tied,
  lines: Pair<LineEntity>[],
  rounds: Pair<CircleEntity | ArcEntity>[],
  v: number,
): NewConstraint[] {
  const refs = [...lines, ...rounds].flatMap(({ e, from }) => [ref(e), ref(from)]);
  const [line] = lines;
  if (line) {
    const lp = freePlace(s, line);
    const shown = tie('pldist', [ref(line.e, 'a'), ref(line.from)], { v, lp });
    return [shown, tie('offset', refs)];
  }
  const [round] = rounds;
  if (!round) return [];
  const at = (e: CircleEntity | ArcEntity) => (e.t === 'arc' ? arcMid({ e }) : polar(e.c, e.r, Math.PI / 4));
  return [tie('offset', refs, { v, lp: mid(at(round.e), at(round.from)) })];
}

/** Pixels from one label to the next. */
const APART = 40;

/** Between the middles, or aside of them where another dimension has its label: one of the two could not be clicked. */
function freePlace(s: Tied, { e, from }: Pair<LineEntity>): Vec2 {
  const taken = [...s.drawing.labels.values()];
  const places = [0.5, 0.25, 0.75].map(part => mid(pointAlong(e, part), pointAlong(from, part)));
  const isFree = (p: Vec2) => taken.every(other => dist(p, other) > APART * s.v.pixelSize());
  return places.find(isFree) ?? places[0];
}

function touching(e: ArcEntity, lines: LineEntity[], ends: End[]): NewConstraint[] {
  const endsOf = (id: string) => ends.filter(end => end.ref.e === id);
  return lines
    .filter(
      line =>
        Math.abs(Math.abs(distPtLine(e.c, line)) - e.r) < SAME &&
        endsOf(line.id).some(({ p }) => endsOf(e.id).some(end => near(end.p, p))),
    )
    .map(line => tie('tangent', [ref(line), ref(e)]));
}
