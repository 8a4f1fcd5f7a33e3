// What a trimmed curve hands on: the constraints that its pieces still fulfil, and new ties to the
// curves that it was cut at.
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import {
  type ConstraintKind,
  entPt,
  getPt,
  nearestOn,
  pointKeys,
  redundant,
  residuals,
  type SketchConstraint,
  type SketchEntity,
  type SketchPointRef,
  type TrimResult,
} from '../../../engine/sketchcore';
import { report } from '../../../ui/errlog';
import { pairsOf } from '../constraints/left-over';
import { cid, replace } from '../edit';
import { type NewConstraint, ref, tie } from '../shapes';
import type { EditedSketch } from '../sketch-editor';

const SAME = 1e-6;
const same = (p: Vec2, q?: Vec2 | null): boolean => !!q && dist(p, q) < SAME;

/** True of a part of a curve when it is true of the whole. */
const OF_ANY_PART = new Set<ConstraintKind>([
  'horizontal',
  'vertical',
  'parallel',
  'perpendicular',
  'collinear',
  'tangent',
  'concentric',
  'angle',
  'pldist',
  'rad',
]);

/** The ends of a curve and its points on the way: all but its centre. */
const endKeys = (e: SketchEntity): string[] => pointKeys(e).filter(k => k !== 'c');
const endAt = (e: SketchEntity, p: Vec2): string | undefined => endKeys(e).find(k => same(p, entPt(e, k)));

/** Puts the pieces of a trimmed curve in its place. */
export function trimKeep(s: EditedSketch, e: SketchEntity, { remove, add }: TrimResult): void {
  const old = s.cons.filter(c => c.refs.some(r => r.e === e.id));
  replace(s, remove, add);
  const pieces = add.filter(piece => piece.t === 'line' || piece.t === 'arc');
  const off = Math.max(SAME, worst(s.ents, s.cons));
  for (const c of old) if (c.t === 'offset') goOnWith(s, c, e, pieces);
  for (const piece of pieces) {
    const wanted = old.flatMap(c => handOn(s, c, e, piece) ?? []);
    for (const c of wanted) keepIfNew(s, c, off);
    for (const k of endKeys(piece)) {
      const cut = entPt(piece, k)!;
      const target = endAt(e, cut) ? null : whatLiesAt(s, cut, add);
      if (target) keepIfNew(s, tie('coincident', [ref(piece, k), target]), off);
    }
  }
}

/** The pieces keep the distance of an offset that the curve was part of. */
function goOnWith(
  s: EditedSketch,
  offset: SketchConstraint,
  cut: SketchEntity,
  pieces: SketchEntity[],
): void {
  const refs = pairsOf(offset)
    .filter(pair => pair.some(r => r.e === cut.id))
    .flatMap(pair => pieces.flatMap(piece => pair.map(r => (r.e === cut.id ? ref(piece) : r))));
  const left = s.cons.find(c => c.id === offset.id);
  if (left) left.refs.push(...refs);
  else if (refs.length) s.cons.push({ ...offset, refs });
}

/** The constraint as it holds for a piece of the curve, if it does. */
function handOn(
  s: EditedSketch,
  c: SketchConstraint,
  from: SketchEntity,
  piece: SketchEntity,
): NewConstraint | null {
  if (c.t === 'offset') return null;
  const made = { ...structuredClone(c), refs: [] as SketchPointRef[] };
  for (const r of c.refs) {
    if (r.e !== from.id) {
      if (r.e !== 'O' && !s.E(r.e)) return null;
      made.refs.push({ ...r });
    } else if (r.k === undefined) {
      if (!holdsForPart(s, c, from, piece)) return null;
      made.refs.push(ref(piece));
    } else {
      // A parallel line is as far away at its new end.
      const other = c.t === 'pldist' && piece.t === 'line' ? 'a' : undefined;
      const k = r.k === 'c' ? 'c' : (endAt(piece, entPt(from, r.k)!) ?? other);
      if (!k) return null;
      made.refs.push(ref(piece, k));
    }
  }
  if (c.t === 'diam') {
    made.t = 'rad';
    made.v = c.v! / 2;
    if (c.expr) made.expr = `(${c.expr})/2`;
  }
  return made;
}

function holdsForPart(
  s: EditedSketch,
  c: SketchConstraint,
  from: SketchEntity,
  piece: SketchEntity,
): boolean {
  if (c.t === 'equal') return from.t !== 'line';
  if (c.t === 'diam') return piece.t === 'arc';
  if (c.t !== 'coincident') return OF_ANY_PART.has(c.t);
  const p = getPt(s.ents, c.refs.find(r => r.k !== undefined)!);
  return !!p && same(p, nearestOn(piece, p));
}

/** The point of another curve at a cut, else a curve through it: a drawn one before a construction line. */
function whatLiesAt(s: EditedSketch, cut: Vec2, pieces: SketchEntity[]): SketchPointRef | null {
  const others = s.ents.filter(e => e.t !== 'point' && e.t !== 'text' && !pieces.includes(e));
  for (const e of others) {
    const k = endAt(e, cut);
    if (k) return ref(e, k);
  }
  const through = others.filter(e => same(cut, nearestOn(e, cut)));
  const best = through.find(e => !e.cons) ?? through[0];
  return best ? ref(best) : null;
}

const worst = (ents: SketchEntity[], cons: SketchConstraint[]): number =>
  residuals(ents, cons).reduce((most, value) => Math.max(most, Math.abs(value)), 0);

/** Leaves out what follows from the rest anyway, and what is farther off than the sketch was. */
function keepIfNew(s: EditedSketch, wanted: NewConstraint, off: number): void {
  const c = { ...wanted, id: cid() };
  try {
    if (!redundant(s.ents, s.cons, c) && worst(s.ents, [c]) <= off) s.cons.push(c);
  } catch (error) {
    report('sketch', error);
  }
}
