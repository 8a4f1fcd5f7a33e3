// What is done next to something drawn. Each answers the area that the part then has by arithmetic.
import type { Vec2 } from '../../../src/base/vec';
import type { LineEntity, SketchConstraint, SketchEntity } from '../../../src/engine/sketchcore';
import { polyOf } from '../../../src/engine/sketchcore/curves';
import { type Drawn, on } from './drawn';
import type { Hand } from './hand';

export interface Next {
  does(hand: Hand, drawn: Known): Promise<number>;
  /** False where it cannot be done to this. */
  fits?(drawn: Drawn): boolean;
}
/**
 * The formula is required here. A drawing without one gets a function from the test that answers
 * the area `draw` returned.
 */
export type Known = Drawn & Required<Pick<Drawn, 'area'>>;

/**
 * Dimensions are the constraints with a value. Their order matters: it is the order of the
 * arguments of `area` and `grown`.
 */
const dims = async (hand: Hand): Promise<SketchConstraint[]> =>
  (await hand.cons()).filter(({ v }) => v !== undefined);
const values = async (hand: Hand) => (await dims(hand)).map(({ v }) => v!);
const area = async (hand: Hand, drawn: Known) => drawn.area(...(await values(hand)));

/** Odd, and with no more decimals than a person types. */
const times = (v: number, factor: number) => Math.round(v * factor * 10) / 10;

/** Each dimension in its turn. */
async function resize(hand: Hand, factor: number) {
  // Read once, before anything is typed, so that each new value comes from the old size of the
  // same dimension: 47.3 times 1.23 is typed as 58.2.
  const before = await dims(hand);
  for (const { id, v } of before) await hand.resize(id, times(v!, factor));
  const wanted = before.map(({ v }) => times(v!, factor));
  // Only as many as there were before are compared. The check catches a size that was refused, or
  // changed by a later one.
  const found = (await values(hand)).slice(0, wanted.length);
  if (`${found}` !== `${wanted}`)
    throw new Error(`typed ${wanted}, but it shows ${found}: ${await hand.said()}`);
}

/** Where it is taken to be moved as a whole, and what is held. */
function grip(e: SketchEntity): [Vec2, Vec2] {
  if (e.t === 'line') return [e.b, e.a];
  if (e.t === 'circle') return [on(e), e.c];
  if (e.t === 'text') return [e.p, e.p];
  return [polyOf(e)[8], polyOf(e)[0]];
}
const first = async (hand: Hand) => (await hand.ents()).find(e => !e.cons)!;

async function selectAll(hand: Hand) {
  // The window ends at x = 4, so it takes in what is drawn on the left but not the mirror line at
  // x = 5.
  await hand.press('Escape', 'Escape');
  await hand.drag([-118, -80], [4, 60]);
}

export const NEXT: Record<string, Next> = {
  extruded: { does: area },
  'sized anew': {
    async does(hand, drawn) {
      await resize(hand, 1.23);
      await resize(hand, 0.67);
      return area(hand, drawn);
    },
  },
  'sized again after Extrude': {
    async does(hand, drawn) {
      // Builds the solid early. The `build` at the end of the test then finds the extrusion and
      // only finishes the sketch.
      await hand.build();
      await hand.reopen();
      await resize(hand, 1.19);
      return area(hand, drawn);
    },
  },
  'sized again after the part was moved': {
    async does(hand, drawn) {
      await hand.build();
      await hand.script('kn.move(kn.bodyNames().at(-1), 13.7, -5.9, 4.3)');
      await hand.reopen();
      await resize(hand, 0.81);
      return area(hand, drawn);
    },
  },
  dragged: {
    fits: ({ untied }) => !untied,
    async does(hand, drawn) {
      const [from] = grip(await first(hand));
      await hand.press('Escape', 'Escape');
      // Dragging may move the drawing but not change its sizes, so the area still follows from the
      // dimensions.
      await hand.drag(from, [from[0] + 13.1, from[1] - 7.7]);
      return area(hand, drawn);
    },
  },
  'held by the origin': {
    fits: ({ soft }) => !soft,
    async does(hand, drawn) {
      const [, point] = grip(await first(hand));
      await hand.tool('coincident');
      await hand.click(point, [0, 0]);
      await resize(hand, 0.83);
      return area(hand, drawn);
    },
  },
  filleted: {
    fits: ({ square }) => !!square,
    async does(hand, drawn) {
      await hand.tool('fillet');
      await hand.click(((await first(hand)) as LineEntity).b);
      await hand.enter(3.7);
      await resize(hand, 1.17);
      const sizes = await values(hand);
      // The radius was dimensioned last, so it comes off the end before the rest go to the
      // formula. The corner loses a square of side r less a quarter disc: for r = 4.3 about 3.97.
      const r = sizes.pop()!;
      return drawn.area(...sizes) - (1 - Math.PI / 4) * r * r;
    },
  },
  'halved by Trim': {
    fits: ({ square, grown }) => !!square && !!grown,
    async does(hand, drawn) {
      const [bottom, , top, left] = await hand.ents();
      await hand.tool('line');
      await hand.click(on(bottom, 0.5), on(top, 0.5)); // it snaps to their middles
      await hand.tool('trim');
      // Taken before the cuts, so that the answer does not hang on which dimensions Trim leaves.
      const whole = await area(hand, drawn);
      // The top runs against the bottom, so 0.8 along it lies on the same half as 0.2 along the
      // bottom.
      await hand.click(on(bottom, 0.2), on(top, 0.8), on(left, 0.4));
      return whole / 2;
    },
  },
  'offset, then sized': {
    fits: ({ grown }) => !!grown,
    async does(hand, { area, grown }) {
      await hand.tool('offset');
      await hand.click(on(await first(hand)));
      await hand.enter(4.1);
      await resize(hand, 1.17);
      const sizes = await values(hand);
      const d = sizes.pop()!;
      // What remains is the ring between the two outlines. A rectangle of 55.3 by 37.3 with an
      // offset of 4.8 gives 64.9 × 46.9 − 55.3 × 37.3 = 981.12.
      return grown!(d, ...sizes) - area(...sizes);
    },
  },
  mirrored: {
    fits: ({ onPart }) => !onPart,
    async does(hand, drawn) {
      // Read before the mirror line is drawn, since its typed length would count as one more
      // dimension.
      const sizes = await values(hand);
      await hand.tool('line');
      await hand.click([5, -30]);
      await hand.move([5, -10]);
      await hand.enter(61.3);
      await selectAll(hand);
      await hand.search('mirror');
      await hand.click([5, -25]);
      return 2 * drawn.area(...sizes);
    },
  },
  'copied in a row, then sized': {
    fits: ({ onPart }) => !onPart,
    async does(hand, drawn) {
      const copied = await area(hand, drawn);
      await selectAll(hand);
      await hand.search('rectangular pattern');
      await hand.enter(2, 81.3);
      await resize(hand, 0.93);
      // The copy keeps the size it was made with and only the original follows its dimensions, so
      // the two areas are added and not doubled.
      return copied + (await area(hand, drawn));
    },
  },
};
