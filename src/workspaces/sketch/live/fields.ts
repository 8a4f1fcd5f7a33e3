// Which values ride along with the shape that is being drawn, and what they read.
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { circle3, distPtLine, type LineEntity, tangentCircle2 } from '../../../engine/sketchcore';
import type { Making } from '../sketch-editor';
import { liveLineRef } from './segment';

export interface LiveFields {
  labels: string[];
  /** The clicks after which they open. */
  after: number;
  /** What their dimensions look like. */
  shape: 'line' | 'box' | 'round' | 'beside';
  /** The values with the pointer at `p`. */
  read(s: Making, p: Vec2): number[];
}

const line = (times: number): LiveFields => ({
  labels: ['Length', 'Angle'],
  after: 1,
  shape: 'line',
  read: ({ clicks: [{ p: from }] }, p) => [times * dist(from, p), liveLineRef(from, p)?.degrees ?? 0],
});
const box = (times: number): LiveFields => ({
  labels: ['Width', 'Height'],
  after: 1,
  shape: 'box',
  read: ({ clicks: [{ p: from }] }, p) => [0, 1].map(i => times * Math.abs(p[i] - from[i])),
});
const round: LiveFields = {
  labels: ['Diameter'],
  after: 1,
  shape: 'round',
  read: ({ clicks: [{ p: centre }] }, p) => [2 * dist(centre, p)],
};
const width = (after: number, half: (clicks: Vec2[], p: Vec2) => number): LiveFields => ({
  labels: ['Width'],
  after,
  shape: 'beside',
  read(s, p) {
    const clicked = s.clicks.map(click => click.p);
    return [2 * Math.abs(half(clicked, p))];
  },
});
const slot = width(2, ([a, b], p) => distPtLine(p, { a, b }));

const FIELDS: Record<string, LiveFields> = {
  line: line(1),
  midline: line(2),
  rect: box(1),
  rectc: box(2),
  circle: round,
  polygon: round,
  polyin: round,
  slot,
  slot2: slot,
  slotc: slot,
  slot3a: width(3, ([a, b, c], p) => {
    const arc = circle3(a, b, c);
    return arc ? dist(arc.c, p) - arc.r : 0;
  }),
  slotca: width(3, ([c, start], p) => dist(c, p) - dist(c, start)),
  circlet: {
    labels: ['Diameter'],
    after: 2,
    shape: 'beside',
    read(s, p) {
      const [l1, l2] = s.clicks.map(({ on }) => s.E(on!) as LineEntity);
      return [2 * (tangentCircle2(l1, l2, p)?.r ?? 0)];
    },
  },
};

export const isTangentArc = ({ tool, arcMode, clicks }: Making): boolean =>
  tool === 'arct' || (tool === 'line' && arcMode && !!clicks[0]?.chainRef);

/** The fields of the active tool, when its shape has come that far. */
export function liveFields(s: Making): LiveFields | null {
  if (isTangentArc(s)) return null;
  const fields = Object.hasOwn(FIELDS, s.tool) ? FIELDS[s.tool] : null;
  return fields?.after === s.clicks.length ? fields : null;
}
