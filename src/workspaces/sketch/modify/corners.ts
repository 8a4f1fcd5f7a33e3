// Fillet and the chamfers: a new piece takes the place of the corner between two lines.
import { polar } from '../../../base/vec2';
import {
  adapt,
  type ArcEntity,
  arcSweep,
  type CornerResult,
  chamferCorner2,
  chamferCornerAngle,
  entPt,
  filletCorner,
  type LineEntity,
} from '../../../engine/sketchcore';
import { toast } from '../../../ui/messages';
import { showInline } from '../live';
import type { EditedSketch } from '../sketch-editor';
import { addTool } from '../tools/table';
import { typedAs } from '../tools/typed';
import { type Corner, cornerAt, meet } from './corner-at';
import { keepSharp } from './corner-ties';

/** Pixels from a fillet to the label of its radius. */
const ASIDE = 40;

type Cut = (l1: LineEntity, l2: LineEntity, ...sizes: number[]) => CornerResult | null;

/** `sizes` are what the tool asks for, with their defaults. */
function addCornerTool(id: string, sizes: Record<string, number>, cut: Cut): void {
  addTool(id, {
    click(s, { x, y }) {
      const corner = cornerAt(s, x, y);
      if (!corner) return toast('Click near a corner where two lines meet');
      showInline(s, {
        labels: Object.keys(sizes),
        values: Object.values(sizes),
        onEnter(values, [text]) {
          const made = cut(...corner, ...values);
          if (made && leavesBoth(made)) cutCorner(s, corner, made, typedAs(values[0], text));
          else toast('That size does not fit');
        },
      });
    },
  });
}

addCornerTool('skfillet', { Radius: 2 }, (l1, l2, r) => filletCorner(l1, l2, r));
addCornerTool('skchamfer', { Distance: 2 }, (l1, l2, d) => filletCorner(l1, l2, d, true));
addCornerTool('skchamfer2', { Distance: 2, Angle: 45 }, chamferCornerAngle);
addCornerTool('skchamfer3', { 'Distance 1': 2, 'Distance 2': 4 }, chamferCorner2);

/** A line that was used up would stay behind as a point, which no outline can pass. */
const leavesBoth = ({ l1, l2 }: CornerResult): boolean => !meet(l1.a, l1.b) && !meet(l2.a, l2.b);

function cutCorner(
  s: EditedSketch,
  corner: Corner,
  { l1, l2, add: piece }: CornerResult,
  size: ReturnType<typeof typedAs>,
): void {
  const before = structuredClone(corner);
  const shared = [before[0].a, before[0].b].find(p => meet(p, before[1].a) || meet(p, before[1].b));
  s.push();
  Object.assign(corner[0], l1);
  Object.assign(corner[1], l2);
  s.cons = s.cons.filter(c => !joins(c, corner));
  s.ents.push(piece);
  const gone = shared ? keepSharp(s, before, shared) : 0;
  for (const line of corner) joinEnd(s, line, piece);
  if (piece.t === 'arc') {
    for (const line of corner) s.cons_('tangent', [{ e: line.id }, { e: piece.id }]);
    const middle = piece.a0 + arcSweep(piece) / 2;
    const lp = polar(piece.c, piece.r + ASIDE * s.v.pixelSize(), middle);
    s.cons_('rad', [{ e: piece.id }], { ...size, lp });
  }
  adapt(s.ents, s.cons); // lines that did not meet may have lengths to keep
  s.analyze();
  s.render();
  if (gone) toast('Constraints that the cut corner can no longer keep were removed');
}

/** Whether it holds a point of one line on a point of the other. */
const joins = ({ t, refs: [p, q, more] }: EditedSketch['cons'][number], corner: Corner): boolean =>
  t === 'coincident' &&
  !more &&
  p.k !== undefined &&
  q?.k !== undefined &&
  p.e !== q.e &&
  [p, q].every(r => corner.some(line => line.id === r.e));

/** Ties the end of a line that touches the new piece to it. */
function joinEnd(s: EditedSketch, line: LineEntity, piece: LineEntity | ArcEntity): void {
  const [first, last] = piece.t === 'arc' ? ['s', 'e'] : ['a', 'b'];
  const at = (k: string) => entPt(piece, k)!;
  const end = meet(line.a, at(first)) || meet(line.a, at(last)) ? 'a' : 'b';
  s.cons_('coincident', [
    { e: line.id, k: end },
    { e: piece.id, k: meet(at(first), line[end]) ? first : last },
  ]);
}
