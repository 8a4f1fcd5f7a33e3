// What was tied to a corner, or measured up to it, stays true when the corner is cut off: a
// construction point takes its place.
import type { Vec2 } from '../../../base/vec';
import {
  type LineEntity,
  residuals,
  type SketchConstraint,
  type SketchEntity,
} from '../../../engine/sketchcore';
import { construction, point, ref, tie } from '../shapes';
import type { EditedSketch } from '../sketch-editor';
import { meet } from './corner-at';

const SAME = 1e-6;

const off = (ents: SketchEntity[], c: SketchConstraint): number =>
  Math.max(0, ...residuals(ents, [c]).map(Math.abs));

/** `before` are the two lines with their common corner. Returns how many constraints had to go. */
export function keepSharp(s: EditedSketch, before: LineEntity[], corner: Vec2): number {
  const old = s.ents.map(e => before.find(line => line.id === e.id) ?? e);
  const broken = s.cons.filter(
    c =>
      c.refs.some(r => before.some(line => line.id === r.e)) && off(s.ents, c) > Math.max(SAME, off(old, c)),
  );
  if (!broken.length) return 0;
  const sharp = construction(point(corner));
  const ents = [...s.ents, sharp];
  const moved = new Map(broken.map(c => [c, toPoint(c, before, corner, sharp.id)]));
  const fits = (c?: SketchConstraint | null): c is SketchConstraint => !!c && off(ents, c) <= SAME;
  s.cons = s.cons.flatMap(c => {
    if (!moved.has(c)) return [c];
    const there = moved.get(c);
    return fits(there) ? [there] : [];
  });
  const kept = [...moved.values()].filter(fits).length;
  if (kept) {
    s.ents.push(sharp);
    for (const line of before) {
      const { t, refs } = tie('coincident', [ref(sharp, 'p'), ref(line)]);
      s.cons_(t, refs);
    }
  }
  return broken.length - kept;
}

/** The same constraint on the point; a length becomes the distance from the other end. */
function toPoint(
  c: SketchConstraint,
  before: LineEntity[],
  corner: Vec2,
  id: string,
): SketchConstraint | null {
  const sharp = { e: id, k: 'p' };
  const endOf = (line: LineEntity) => (meet(line.a, corner) ? 'a' : 'b');
  if (c.t === 'len') {
    const line = before.find(l => l.id === c.refs[0].e)!;
    const far = { e: line.id, k: endOf(line) === 'a' ? 'b' : 'a' };
    return { ...c, t: 'dist', mode: 'a', refs: endOf(line) === 'a' ? [sharp, far] : [far, sharp] };
  }
  const refs = c.refs.map(r => {
    const line = before.find(l => l.id === r.e);
    return line && r.k === endOf(line) ? sharp : r;
  });
  return { ...c, refs };
}
