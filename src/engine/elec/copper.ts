// The true shape of a pad, trace, via or hole, and the gap between two of them.
import { type Box2, boxOf } from '../../base/box2';
import { Sets } from '../../base/sets';
import type { Vec2 } from '../../base/vec';
import { add } from '../../base/vec2';
import { forMeetingBoxes, pointInPoly, pointSegDist, rotPt, segSegDist } from './geometry';
import type { PlacedPad, Side } from './types';

/** All points within `r` of a core: a point, a segment, or a rectangle counter-clockwise. */
export interface CopperShape {
  core: Vec2[];
  r: number;
  box: Box2;
}

const around = (core: Vec2[], r: number): CopperShape => ({ core, r, box: boxOf(core, r) });

/** A via or a hole. */
export const discShape = ({ x, y, d }: { x: number; y: number; d: number }) => around([[x, y]], d / 2);

export const traceShape = ({ a, b, w }: { a: Vec2; b: Vec2; w: number }) => around([a, b], w / 2);

export function padShape({ cx, cy, w, h, rot, shape }: PlacedPad): CopperShape {
  const at = (x: number, y: number) => add([cx, cy], rotPt([x, y], rot));
  if (shape === 'rect')
    return around([at(-w / 2, -h / 2), at(w / 2, -h / 2), at(w / 2, h / 2), at(-w / 2, h / 2)], 0);
  if (shape !== 'oval' || w === h) return around([[cx, cy]], Math.max(w, h) / 2);
  const r = Math.min(w, h) / 2;
  return around([at(r - w / 2, r - h / 2), at(w / 2 - r, h / 2 - r)], r);
}

const edgeCount = (core: Vec2[]) => (core.length > 2 ? core.length : 1);
const holds = (core: Vec2[], p: Vec2) => core.length > 2 && pointInPoly(p, core);

/** From a point to the copper; zero or less on it. */
export function pointGap(p: Vec2, { core, r }: CopperShape): number {
  if (holds(core, p)) return -r;
  let least = Infinity;
  for (let i = 0; i < edgeCount(core); i++)
    least = Math.min(least, pointSegDist(p, core[i], core[(i + 1) % core.length]));
  return least - r;
}

/** Zero or less where they touch. */
export function shapeGap(one: CopperShape, other: CopperShape): number {
  const [a, b] = [one.core, other.core];
  if (a.length === 1) return pointGap(a[0], other) - one.r;
  if (b.length === 1) return pointGap(b[0], one) - other.r;
  let least = holds(a, b[0]) || holds(b, a[0]) ? 0 : Infinity;
  for (let i = 0; least && i < edgeCount(a); i++)
    for (let j = 0; j < edgeCount(b); j++)
      least = Math.min(least, segSegDist(a[i], a[(i + 1) % a.length], b[j], b[(j + 1) % b.length]));
  return least - one.r - other.r;
}

export const layersMeet = (a: Side | 'both', b: Side | 'both'): boolean =>
  a === b || a === 'both' || b === 'both';

const TOUCH = 0.01;

/** Which pieces hang together, whatever their nets. */
export function touching(pieces: { shape: CopperShape; layer: Side | 'both' }[]): Sets {
  const sets = new Sets(pieces.length);
  const boxes = pieces.map(piece => piece.shape.box);
  forMeetingBoxes(boxes, TOUCH, (i, j) => {
    if (sets.root(i) === sets.root(j) || !layersMeet(pieces[i].layer, pieces[j].layer)) return;
    if (shapeGap(pieces[i].shape, pieces[j].shape) <= TOUCH) sets.join(i, j);
  });
  return sets;
}
