// Lines, drawn as a chain: each starts where the one before ended. A piece may be a tangent arc.
import type { Vec2 } from '../../../base/vec';
import { add, dist, sub } from '../../../base/vec2';
import { entPt, redundant, type SketchPointRef } from '../../../engine/sketchcore';
import { hideInline, isTyped, lineEnd, liveInputs } from '../live';
import { line, type NewConstraint, point, ref, snapTies, tangentArc, tie } from '../shapes';
import type { Making, SketchEditor } from '../sketch-editor';
import type { SnapResult } from '../types';
import { dropClicks } from '../new-shape';
import { addShape, addShapeTool, awaitClick, takeBack, TINY } from './place';
import { addTool } from './table';
import { type Piece, tangentPiece } from './tangent-arc';
import { typedLength } from './typed';

/** A line that is exactly level or upright stays so. */
function levelOrUpright(e: { id: string; a: Vec2; b: Vec2 }): NewConstraint[] {
  if (Math.abs(e.b[1] - e.a[1]) < 1e-9) return [tie('horizontal', [ref(e)])];
  return Math.abs(e.b[0] - e.a[0]) < 1e-9 ? [tie('vertical', [ref(e)])] : [];
}

function linePiece(s: Making, [first, click]: SnapResult[]): Piece | null {
  const end = lineEnd(s, first.p, click.p);
  if (dist(end, first.p) < TINY) return null;
  const made = line(first.p, end);
  return {
    ents: [made],
    cons: [
      ...(first.chainRef
        ? [tie('coincident', [ref(made, 'a'), first.chainRef])]
        : snapTies(first, ref(made, 'a'))),
      ...(isTyped(s) ? [] : snapTies(click, ref(made, 'b'))),
      ...levelOrUpright(made),
      ...typedLength(s, made, 0, s.making.chain?.from),
    ],
    end: ref(made, 'b'),
  };
}

function placePiece(s: SketchEditor): void {
  const asArc = s.arcMode && !!s.clicks[0].chainRef;
  const piece = (asArc ? tangentPiece : linePiece)(s, s.clicks);
  if (!piece) {
    takeBack(s);
    return;
  }
  const closes = !asArc && closeChain(s, piece);
  addShape(s, piece);
  if (asArc) s.arcMode = false;
  hideInline(s);
  s.analyze();
  if (closes) dropClicks(s);
  else if (s.E(piece.end.e)) goOn(s, piece); // unless it lay out of reach and was taken back
  if (asArc) s.featureOptions();
  s.render();
  liveInputs(s);
}

/** The end of the piece becomes the first click of the next one. */
function goOn(s: SketchEditor, { ents: [{ id }], end }: Piece): void {
  // The solver may have moved both ends of the chain.
  const at = ({ e, k }: SketchPointRef) => entPt(s.E(e)!, k)!;
  const { first } = s.making.chain ?? { first: id };
  dropClicks(s);
  s.clicks.push({ p: at(end), kind: 'chain', chainRef: end });
  s.making.chain = { first, from: at({ e: first, k: 'a' }) };
}

/** Whether the piece ends where its chain began. It is then tied to that point, also when values were typed. */
function closeChain(s: Making, piece: Piece): boolean {
  const { chain } = s.making;
  const first = chain && s.E(chain.first);
  const end = entPt(piece.ents[0], piece.end.k)!;
  if (first?.t !== 'line' || dist(end, first.a) > TINY) return false;
  const start = ref(first, 'a');
  if (piece.cons.some(c => c.refs[0].e === piece.end.e && c.refs[0].k === piece.end.k)) return true;
  const length = piece.cons.findIndex(c => c.t === 'len');
  piece.cons.splice(length < 0 ? piece.cons.length : length, 0, tie('coincident', [piece.end, start]));
  // With the chain closed, its last length may follow from the others.
  const id = '';
  const rest = piece.cons.filter(c => c.t !== 'len').map(c => ({ ...c, id }));
  piece.cons = piece.cons.filter(
    c => c.t !== 'len' || !redundant([...s.ents, ...piece.ents], [...s.cons, ...rest], { ...c, id }),
  );
  return true;
}

addTool('line', {
  place: s => (s.clicks.length < 2 ? awaitClick(s) : placePiece(s)),
  preview(s) {
    const [first] = s.clicks;
    if (!first || !s.cur) return [];
    if (!s.arcMode || !first.chainRef) return [line(first.p, lineEnd(s, first.p, s.cur.p))];
    const found = tangentArc(s.ents, first.chainRef, first.p, s.cur.p);
    return found ? [found.arc] : [];
  },
});

/** The two ends of a line about its middle. */
function aboutMiddle(s: Making, middle: Vec2, p: Vec2): [Vec2, Vec2] {
  const end = lineEnd(s, middle, p, true);
  return [add(middle, sub(middle, end)), end];
}

addShapeTool('midline', {
  clicks: 2,
  make(s, [first, click]) {
    const ends = aboutMiddle(s, first.p, click.p);
    if (dist(ends[1], first.p) < TINY) return null;
    const made = line(...ends);
    const middle = point(first.p);
    return {
      ents: [made, middle],
      cons: [
        tie('midpoint', [ref(middle, 'p'), ref(made)]),
        ...snapTies(first, ref(middle, 'p')),
        ...(isTyped(s) ? [] : snapTies(click, ref(made, 'b'))),
        ...levelOrUpright(made),
        ...typedLength(s, made),
      ],
    };
  },
  preview: (s, [middle], p) => [line(...aboutMiddle(s, middle, p))],
});
