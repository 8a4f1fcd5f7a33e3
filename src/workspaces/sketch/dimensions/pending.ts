// Which dimension one or two picks make.
import { crs, unit } from '../../../base/vec2';
import { lineDir, type SketchEntity } from '../../../engine/sketchcore';
import type { Sketch } from '../sketch-editor';
import type { PendingDimension, PickItem } from '../types';

const ALONE: Partial<Record<SketchEntity['t'], PendingDimension['kind']>> = {
  line: 'len',
  circle: 'diam',
  arc: 'rad',
};
const CENTRED = ['circle', 'arc', 'ellipse', 'polygon'];

export function pendingFrom(s: Sketch, picks: PickItem[]): PendingDimension | null {
  const curves = picks.map(({ e }) => (e ? s.E(e) : undefined));
  if (picks.length === 1) {
    const kind = curves[0] && ALONE[curves[0].t];
    return kind ? { kind, refs: [{ e: curves[0]!.id }] } : null;
  }
  // Points, and in their place the centres of round curves.
  const points = picks.map(({ pt }, i) => {
    const e = curves[i];
    return pt ?? (e && CENTRED.includes(e.t) ? { e: e.id, k: 'c' } : null);
  });
  const [p, q] = points;
  // A point has no distance from itself, nor from the line that it ends.
  if (p && q) return p.e === q.e && p.k === q.k ? null : { kind: 'dist', refs: [p, q] };
  const [first, second] = curves;
  if (first?.t === 'line' && second?.t === 'line') {
    const parallel = Math.abs(crs(unit(lineDir(first)), unit(lineDir(second)))) < 0.001;
    return parallel
      ? { kind: 'pldist', refs: [{ e: second.id, k: 'a' }, { e: first.id }] }
      : { kind: 'angle', refs: [{ e: first.id }, { e: second.id }] };
  }
  const line = first?.t === 'line' ? first : second?.t === 'line' ? second : null;
  const point = p ?? q;
  return line && point && point.e !== line.id ? { kind: 'pldist', refs: [point, { e: line.id }] } : null;
}
