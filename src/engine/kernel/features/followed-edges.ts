// Projected curves go where their edges have gone, and what is tied to them goes along: a lid that was drawn over a
// case still fits when the case has another size.
import type { Vec2 } from '../../../base/vec';
import { add, crs, dot, mul, perp, sub } from '../../../base/vec2';
import { adapt, entPt, paramSlots, type SketchConstraint, type SketchEntity, tiedTo } from '../../sketchcore';
import { attempt, planeSection } from '../occt';
import { findPieces } from '../picks';
import type { BodyRecord, PlaneFrame, SketchFeature } from '../types';
import { flatCurves, isWhole } from './flat-curves';
import { type CurveSource, movedSources } from './projected';
import { asBefore } from './projected-edges';

/**
 * All curves of the sketch, and which of them have followed. Nothing where none has moved, nor where one of them cannot
 * follow: an outline of old and new curves would be open.
 */
export function withEdges(f: SketchFeature, plane: PlaneFrame, bodies: readonly BodyRecord[]) {
  const { entities = [], constraints = [] } = f;
  const linked = entities.filter(e => e.proj && (e.source as CurveSource | undefined)?.follows);
  if (!linked.length) return undefined;
  const moved = new Set(movedSources(linked.map(e => e.source), plane, bodies)); // biome-ignore format: one step
  const old = linked.filter(e => moved.has(e.source));
  if (!old.length || !old.every(isWhole)) return undefined;
  const followed = new Set(old.map(({ id }) => id));
  const now = new Map(curvesNow(f, followed, plane, bodies).map(e => [e.id, e]));
  if (old.some(({ id }) => !now.has(id))) return undefined;
  const placed = entities.map(e => (now.has(e.id) ? { ...e, ...now.get(e.id)! } : structuredClone(e)));
  const isTied = constraints.some(c => !c.off && c.refs.some(({ e }) => followed.has(e)));
  return isTied && !bringAlong(entities, placed, followed, f) ? undefined : { entities: placed, followed };
}

function curvesNow(
  { refs = {} }: SketchFeature,
  ids: Set<string>,
  plane: PlaneFrame,
  bodies: readonly BodyRecord[],
): SketchEntity[] {
  const sections = new Set<BodyRecord>();
  const curves = Object.values(refs).flatMap(noted => {
    if (!noted.curve || !ids.has(noted.curve.id)) return [];
    const { body: key, p } = noted.curve;
    const [piece] = findPieces(bodies, key, noted.k === 'e' ? 'edge' : 'face', p, noted);
    if (!piece) return [];
    if (noted.k === 'e') return flatCurves([piece.part], plane, { body: piece.body.key });
    if (sections.has(piece.body)) return [];
    sections.add(piece.body);
    const cut = attempt(() => planeSection(piece.body.shape, plane)) ?? [];
    return flatCurves(cut, plane, { body: piece.body.key, cut: true });
  });
  return asBefore(curves, refs, plane, bodies, id => ids.has(id));
}

/** Far from its solution a sketch finds others, inside out. */
const STEPS = 4;

/** False when the constraints do not allow it. */
function bringAlong(
  before: SketchEntity[],
  placed: SketchEntity[],
  followed: Set<string>,
  { constraints = [] }: SketchFeature,
): boolean {
  const ties = constraints.filter(c => !c.off && c.refs.some(({ e }) => followed.has(e)));
  const tied = tiedTo(ties.flatMap(({ refs }) => refs.map(({ e }) => e)), placed, constraints); // biome-ignore format: a call
  if (!tied.ents.length) return true;
  const ways = placed.flatMap((e, i) => {
    if (!followed.has(e.id)) return [];
    const from = paramSlots(before[i]).map(({ o, k }) => o[k]);
    const slots = paramSlots(e);
    return from.length === slots.length
      ? slots.map((slot, n) => ({ ...slot, from: from[n], to: slot.o[slot.k] }))
      : [];
  });
  for (const { o, k, from } of ways) o[k] = from;
  let ok = true;
  for (let step = 1; step <= STEPS; step++) {
    const were = new Map(placed.map(e => [e.id, followed.has(e.id) ? structuredClone(e) : e]));
    for (const { o, k, from, to } of ways) o[k] = step < STEPS ? from + ((to - from) * step) / STEPS : to;
    for (const tie of ties) keepSide(tie, placed, were);
    ok = adapt([...tied.ents, ...tied.anchors], tied.cons).ok;
  }
  return ok;
}

/** What stayed behind would come to lie on the other side of what it has a distance from. */
function keepSide(
  { t, refs }: SketchConstraint,
  placed: SketchEntity[],
  were: Map<string, SketchEntity>,
): void {
  if (t !== 'offset' && t !== 'pldist') return;
  for (let i = 1; i < refs.length; i += 2) {
    const [e, beside] = [refs[i - 1], refs[i]].map(ref => placed.find(({ id }) => id === ref.e));
    const [eWas, besideWas] = [refs[i - 1], refs[i]].map(ref => were.get(ref.e));
    if (!e || !beside || !eWas || !besideWas || !e.proj === !beside.proj) continue;
    if (beside.proj) shift(e, p => wayOf(p, besideWas, beside, t === 'offset'));
    else if (t === 'pldist' && beside.t === 'line') {
      const way = sub(entPt(e, refs[i - 1].k!)!, entPt(eWas, refs[i - 1].k!)!);
      const off = across(sub(beside.b, beside.a), way);
      shift(beside, () => off);
    }
  }
}

function shift({ a, b, c, p }: SketchEntity, way: (p: Vec2) => Vec2): void {
  for (const point of [a, b, c, p] as (Vec2 | undefined)[]) {
    if (!point) continue;
    const [x, y] = way(point);
    point[0] += x;
    point[1] += y;
  }
}

/** How far a point beside a curve goes with it; along a line only if it belongs there. */
function wayOf(p: Vec2, was: SketchEntity, now: SketchEntity, isCopy: boolean): Vec2 {
  if (was.t !== 'line' || now.t !== 'line') return was.c && now.c ? sub(now.c, was.c) : [0, 0];
  const along = sub(was.b, was.a);
  const share = dot(sub(p, was.a), along) / dot(along, along);
  const [from, to] = [sub(now.a, was.a), sub(now.b, was.b)];
  const way = add(from, mul(sub(to, from), share));
  return isCopy ? way : across(along, way);
}

/** The part of a way that is square to a line. */
const across = (along: Vec2, way: Vec2): Vec2 => mul(perp(along), crs(along, way) / dot(along, along));
