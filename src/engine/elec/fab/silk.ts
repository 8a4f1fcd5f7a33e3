// What is printed on the board, in board coordinates: the parts' outlines, their references, and free texts.
import { type Box2, boxAround, boxOf } from '../../../base/box2';
import { inSteps, toRadians } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { polar } from '../../../base/vec2';
import { padShape } from '../copper';
import { placeOf } from '../geometry';
import { footprintOf } from '../library/registry';
import { boardXform, partPads } from '../placement';
import type { Board, BoardPart, BoardText, Circle, Side } from '../types';
import { type Segment, segmentsOf, strokeText } from './font';

/** Between a reference and the frame of its part. */
const REF_GAP = 0.2;

const SWEEPS = new Map<string | undefined, [from: number, to: number]>([
  // Over the top, from one end of the flat side to the other.
  ['to92', [-23.5, 203.5]],
  ['left', [90, 270]],
  ['right', [-90, 90]],
  ['down', [180, 360]],
]);

const arcPoints = ([cx, cy, r]: Circle, chords: number, [from, to] = [0, 360]): Vec2[] =>
  inSteps(chords).map(share => polar([cx, cy], r, toRadians(from + share * (to - from))));

export function silkLines(
  part: BoardPart,
  footprint = footprintOf(part),
): { lines: Segment[]; circles: Circle[] } {
  const { silk = [], arcs = [], circles = [], dots = [] } = footprint ?? {};
  const place = (p: Vec2) => boardXform(part, p);
  return {
    lines: [
      ...silk.map(([x1, y1, x2, y2]): Segment => [place([x1, y1]), place([x2, y2])]),
      ...arcs.flatMap(([cx, cy, r, kind]) =>
        segmentsOf(arcPoints([cx, cy, r], 16, SWEEPS.get(kind)).map(place)),
      ),
    ],
    circles: [...circles, ...dots].map(([cx, cy, r]) => [...place([cx, cy]), r]),
  };
}

/** The frame around a part's pads and drawing. */
export function brdPartBox(part: BoardPart, footprint = footprintOf(part)): Box2 {
  const { lines, circles } = silkLines(part, footprint);
  const boxes = [
    ...partPads(part, footprint).map(pad => padShape(pad).box),
    ...circles.map(([x, y, r]) => boxOf([[x, y]], r)),
    ...lines.map(line => boxOf(line)),
  ];
  return boxAround(boxes.length ? boxes : [boxOf([placeOf(part)], 1)], 0.3);
}

/** Right beside the part as it lies, so that no neighbour seems to be meant. */
export function refTextPos(part: BoardPart, footprint = footprintOf(part)): Vec2 {
  const [x0, y0, x1, y1] = brdPartBox(part, footprint);
  return [(x0 + x1) / 2, part.side === 'bottom' ? y0 - REF_GAP : y1 + REF_GAP];
}

// Texts on the bottom are mirrored, so that they read forwards on the real board.
export function refStrokes(part: BoardPart): Segment[] {
  const below = part.side === 'bottom';
  return strokeText(part.ref, ...refTextPos(part), 1, below ? 180 : 0, 'middle', below);
}

export const textStrokes = ({ text, x, y, size, rot, layer }: BoardText): Segment[] =>
  strokeText(text, x, y, size, rot, 'start', layer === 'bottom');

/** Every stroke of one side. */
export function legend(brd: Board, side: Side): Segment[] {
  const ofPart = (part: BoardPart) => {
    const { lines, circles } = silkLines(part);
    return [...lines, ...circles.flatMap(circle => segmentsOf(arcPoints(circle, 24))), ...refStrokes(part)];
  };
  return [
    ...brd.parts.filter(part => part.side === side).flatMap(ofPart),
    ...brd.texts.filter(text => text.layer === side).flatMap(textStrokes),
  ];
}
