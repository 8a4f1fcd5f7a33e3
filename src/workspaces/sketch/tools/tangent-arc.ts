// Arcs that go on from the end of a line or another arc without a kink.
import { dist } from '../../../base/vec2';
import { endDirection, entPt, pointKeys, type SketchPointRef } from '../../../engine/sketchcore';
import { toast } from '../../../ui/messages';
import { isInside } from '../constraints/rules';
import { ref, type Shape, snapTies, tangentArc, tie } from '../shapes';
import type { Sketch } from '../sketch-editor';
import type { SnapResult } from '../types';
import { awaitClick, finishShape, takeBack, TINY } from './place';
import { addTool } from './table';

/** A curve of a chain, and its end from which the next one goes on. */
export type Piece = Shape & { end: SketchPointRef };

/** The arc from the end that was clicked first, or that the chain has come to. */
export function tangentPiece(s: Sketch, [first, click]: SnapResult[]): Piece | null {
  const from = first.chainRef ?? first.ref!;
  const found = tangentArc(s.ents, from, first.p, click.p);
  if (!found) return null;
  const { arc, startKey } = found;
  const end = ref(arc, startKey === 's' ? 'e' : 's');
  return {
    ents: [arc],
    cons: [
      tie('coincident', [ref(arc, startKey), from]),
      tie('tangent', [ref(arc), { e: from.e }], isInside(arc, s.E(from.e)!) ? { inner: true } : {}),
      ...snapTies(click, end),
    ],
    end,
  };
}

/** The end of a line or an arc that was clicked. The origin or another point may lie over it. */
function endUnder(s: Sketch, { ref: clicked, p }: SnapResult): SketchPointRef | undefined {
  if (!clicked) return undefined;
  const ends = s.ents.flatMap(e =>
    pointKeys(e).flatMap(k => (endDirection(e, k) && dist(entPt(e, k)!, p) < TINY ? [ref(e, k)] : [])),
  );
  return ends.find(({ e, k }) => e === clicked.e && k === clicked.k) ?? ends[0];
}

addTool('arct', {
  place(s) {
    if (s.clicks.length < 2) {
      const end = endUnder(s, s.clicks[0]);
      if (end) {
        s.clicks[0] = { ...s.clicks[0], ref: end };
        return awaitClick(s);
      }
      toast('Start on the end of a line or arc');
      return takeBack(s);
    }
    const made = tangentPiece(s, s.clicks);
    if (made) finishShape(s, made);
    else takeBack(s);
  },
  preview(s) {
    const [first] = s.clicks;
    const found = first && s.cur && tangentArc(s.ents, first.ref, first.p, s.cur.p);
    return found ? [found.arc] : [];
  },
});
