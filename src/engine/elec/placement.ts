// From the coordinates of a symbol or footprint to those of the sheet or board.
import { roundTo, toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { add, polar } from '../../base/vec2';
import { placeOf, rotPt } from './geometry';
import { deviceById, footprintOf } from './library/registry';
import type { Board, BoardPad, BoardPart, Footprint, PlacedPad, PlacedPin, SchematicPart } from './types';

export type Placing = Pick<SchematicPart, 'x' | 'y' | 'rot' | 'mirror'>;

/** Mirrored, turned, then moved. */
export const partXform = (part: Placing, p: Vec2): Vec2 =>
  add(placeOf(part), rotPt(p, part.rot, part.mirror));

/** The same for a point of a footprint. */
export const boardXform = (part: BoardPart, p: Vec2): Vec2 =>
  add(placeOf(part), rotPt(p, part.rot, part.side === 'bottom'));

export const partPins = (part: Placing & { dev: string }): PlacedPin[] =>
  (deviceById(part.dev)?.symbol.pins ?? []).map(pin =>
    Object.assign({}, pin, { p: partXform(part, [pin.x, pin.y]), b: partXform(part, [pin.bx, pin.by]) }),
  );

export function partPads(part: BoardPart, footprint: Footprint | null = footprintOf(part)): PlacedPad[] {
  // Seen through the board, a pad's own turn runs the other way.
  const sense = part.side === 'bottom' ? -1 : 1;
  return (footprint?.pads ?? []).map(({ n, x, y, w, h, shape, drill, hole, smd, rot = 0 }) => {
    const [cx, cy] = boardXform(part, [x, y]);
    const placed = {
      cx,
      cy,
      hole: hole ? boardXform(part, hole) : ([cx, cy] as Vec2),
      rot: part.rot + sense * rot,
      layer: drill ? ('both' as const) : part.side,
      ref: part.ref,
    };
    return Object.assign({ n, x, y, w, h, shape, drill, smd }, placed);
  });
}

export const padNet = (board: Board, pad: PlacedPad): string | null =>
  board.netOf?.[`${pad.ref}.${pad.n}`] ?? null;

export const allPads = (board: Board): BoardPad[] =>
  board.parts.flatMap(part => partPads(part).map(pad => Object.assign(pad, { net: padNet(board, pad) })));

export const padCentre = (pad: PlacedPad): Vec2 => [pad.cx, pad.cy];

/** The extent of the turned pad along the axes. */
export function padBox({ cx, cy, w, h, rot }: PlacedPad) {
  const [c, s] = rotPt([1, 0], rot).map(Math.abs);
  const [dx, dy] = [(w * c + h * s) / 2, (w * s + h * c) / 2];
  return { x0: cx - dx, y0: cy - dy, x1: cx + dx, y1: cy + dy, r: Math.max(dx, dy) };
}

// biome-ignore format: a rectangle
export const boardOutline = ({ outline, w, h }: Board): Vec2[] =>
  outline && outline.length >= 3 ? outline : [[0, 0], [w, 0], [w, h], [0, h]];

/** Counter-clockwise from (w − r, 0), each corner in steps of 15°. */
export function roundedRect(w: number, h: number, r: number): Vec2[] {
  // biome-ignore format: the corners' centres
  const centres: Vec2[] = [[w - r, r], [w - r, h - r], [r, h - r], [r, r]];
  return centres.flatMap((centre, corner) =>
    Array.from({ length: 7 }, (_, step): Vec2 => {
      const [x, y] = polar(centre, r, toRadians(90 * (corner - 1) + 15 * step));
      return [roundTo(x, 4), roundTo(y, 4)];
    }),
  );
}
