// Straight slots: two clicks say where, the third how wide.
import type { Vec2 } from '../../../base/vec';
import { add, dot, mul, sub, unit } from '../../../base/vec2';
import { distPtLine } from '../../../engine/sketchcore';
import { typedSize } from '../live';
import { construction, line, makeSlot, point, ref, type Shape, snapTies, tie } from '../shapes';
import type { Making } from '../sketch-editor';
import type { SnapResult } from '../types';
import { addShapeTool, TINY } from './place';
import { typedRadius } from './typed';

type Slot = ReturnType<typeof makeSlot>;

interface SlotWay {
  /** The centres of the end arcs of a slot of width `w`. */
  centres(a: Vec2, b: Vec2, w: number): [Vec2, Vec2];
  /** What the clicks and a typed width add to the bare slot. */
  more(s: Making, clicks: SnapResult[], parts: Slot['parts']): Shape;
  showsLine?: boolean;
}

function addSlot(id: string, { centres, more, showsLine }: SlotWay): void {
  const slotTo = (s: Making, [a, b]: Vec2[], p: Vec2): Slot | null => {
    const w = typedSize(s) ?? 2 * Math.abs(distPtLine(p, { a, b }));
    const [from, to] = centres(a, b, w);
    // Wider than it is long, an overall slot would have its ends change places.
    return w < TINY || dot(sub(to, from), unit(sub(b, a))) < TINY ? null : makeSlot(from, to, w);
  };
  addShapeTool(id, {
    clicks: 3,
    make(s, clicks) {
      const slot = slotTo(
        s,
        clicks.map(({ p }) => p),
        clicks[2].p,
      );
      if (!slot) return null;
      const { ents, cons } = more(s, clicks, slot.parts);
      return { ents: [...slot.ents, ...ents], cons: [...slot.cons, ...cons] };
    },
    preview(s, [a, b], p) {
      const slot = b && slotTo(s, [a, b], p);
      if (slot) return slot.ents.filter(e => showsLine || !e.cons);
      return [construction(line(...centres(a, b ?? p, 0)))];
    },
  });
}

addSlot('slot', {
  centres: (a, b) => [a, b],
  more: (s, [first, second], { ar1, ar2 }) => ({
    ents: [],
    cons: [...snapTies(first, ref(ar2, 'c')), ...snapTies(second, ref(ar1, 'c')), ...typedRadius(s, ar1)],
  }),
});

addSlot('slot2', {
  centres(a, b, w) {
    const inwards = mul(unit(sub(b, a)), w / 2);
    return [add(a, inwards), sub(b, inwards)];
  },
  more: (s, _clicks, { ar1 }) => ({ ents: [], cons: typedRadius(s, ar1) }),
});

addSlot('slotc', {
  centres: (middle, b) => [sub(mul(middle, 2), b), b],
  more(_s, [first, second], { ar1, cl }) {
    const middle = point(first.p);
    return {
      ents: [middle],
      cons: [
        tie('midpoint', [ref(middle, 'p'), ref(cl)]),
        ...snapTies(first, ref(middle, 'p')),
        ...snapTies(second, ref(ar1, 'c')),
      ],
    };
  },
  showsLine: true,
});
