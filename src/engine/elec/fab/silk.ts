// What is printed on the board, in board coordinates: the parts' outlines, their references, and free texts.
import { boxOf } from '../../../base/box2';
import { inSteps, toRadians } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { polar } from '../../../base/vec2';
import { placeOf } from '../geometry';
import { footprintOf } from '../library/registry';
import { boardXform } from '../placement';
import type { Board, BoardPart, BoardText, Circle, Footprint, Side } from '../types';
import { type Segment, segmentsOf, strokeText } from './font';

const REF_GAP = 0.5;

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

/** Imported footprints often have their origin on pin 1, so their reference goes by where the part really lies. */
function besideOutline(part: BoardPart, footprint: Footprint): Vec2 {
  const { lines, circles } = silkLines(part, footprint);
  const pads = footprint.pads.map(
    ({ x, y, w, h }): Circle => [...boardXform(part, [x, y]), Math.max(w, h) / 2],
  );
  const round = [...circles, ...pads].flatMap(circle => arcPoints(circle, 4));
  const [x0, y0, x1, y1] = boxOf([...lines.flat(), ...round], REF_GAP);
  return [(x0 + x1) / 2, part.side === 'bottom' ? y0 : y1];
}

function isCentred({ pads }: Footprint): boolean {
  const [x0, y0, x1, y1] = boxOf(pads.map(placeOf));
  return !pads.length || Math.hypot(x0 + x1, y0 + y1) / 2 < 1;
}

/** Clear of the pads however the part is turned. */
export function refTextPos(part: BoardPart, footprint = footprintOf(part)): Vec2 {
  if (footprint && !isCentred(footprint)) return besideOutline(part, footprint);
  let distance = 2;
  for (const { x, y, w, h } of footprint?.pads ?? [])
    distance = Math.max(distance, Math.abs(y) + h / 2 + 1.2, Math.abs(x) + w / 2 + 1.2);
  return [part.x, part.side === 'bottom' ? part.y - distance : part.y + distance];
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
