// Where blocks, pins and wires lie, in units of the drawing area.
import type { FbdBlock, FbdSheet, FbdWire } from '../controls/types';
import { blocksById, blockType, insOf } from './blocks';

/** The drawing area, and its margins inside the sheet's frame. */
export const W = 1000;
export const H = 640;
export const OX = 20;
export const OY = 50;

export type Point = [x: number, y: number];

export function sizeOf(block: FbdBlock): { w: number; h: number } {
  const { width, group, outs } = blockType(block);
  return {
    w: width ?? (group === 'timer' ? 130 : 90),
    h: group === 'io' ? 30 : 26 + 18 * Math.max(insOf(block).length, outs.length, 1),
  };
}

export const pinIn = (block: FbdBlock, i: number): Point => [
  block.x,
  block.y + (blockType(block).group === 'io' ? 15 : 35 + 18 * i),
];
export const pinOut = (block: FbdBlock, o: number): Point => [block.x + sizeOf(block).w, pinIn(block, o)[1]];

/** The corners of a wire. One that runs backwards goes round, below pins that are nearly level. */
export function wireCorners(x1: number, y1: number, x2: number, y2: number): Point[] {
  const mx = Math.round((x1 + x2) / 2);
  const my = Math.round((y1 + y2) / 2) + (Math.abs(y2 - y1) < 40 ? 50 : 0);
  const between: Point[] =
    x2 >= x1 + 24
      ? [
          [mx, y1],
          [mx, y2],
        ]
      : [
          [x1 + 14, y1],
          [x1 + 14, my],
          [x2 - 14, my],
          [x2 - 14, y2],
        ];
  return [[x1, y1], ...between, [x2, y2]];
}

export function wirePath(x1: number, y1: number, x2: number, y2: number): string {
  const corners = wireCorners(x1, y1, x2, y2);
  const middle = corners.length === 4 ? `H${corners[1][0]}` : `h14V${corners[2][1]}H${corners[3][0]}`;
  return `M${x1} ${y1}${middle}V${y2}H${x2}`;
}

/** The wires whose blocks both exist. */
export function wireEnds(sheet: FbdSheet): { wire: FbdWire; ends: [...Point, ...Point] }[] {
  const blocks = blocksById(sheet);
  return sheet.wires.flatMap(wire => {
    const [from, to] = [blocks.get(wire.a), blocks.get(wire.b)];
    return from && to
      ? [{ wire, ends: [...pinOut(from, wire.o), ...pinIn(to, wire.i)] as [...Point, ...Point] }]
      : [];
  });
}
