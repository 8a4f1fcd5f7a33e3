// How far schematic and board reach, with room around each part.
import { type Box2, boxOf } from '../../base/box2';
import type { Vec2 } from '../../base/vec';
import { brdPartBox } from './fab/silk';
import { partBox } from './hits';
import { boardOutline } from './placement';
import type { Board, Schematic } from './types';

const EMPTY: Box2 = [-70, -50, 70, 50];

const withRoom = ({ x, y }: { x: number; y: number }, room: number, [x0, y0, x1, y1]: Box2): Vec2[] => [
  [x - room, y - room],
  [x + room, y + room],
  [x0, y0],
  [x1, y1],
];

const extent = (points: Vec2[]): Box2 => (points.length ? boxOf(points, 10) : EMPTY);

export const schematicExtent = ({ parts, wires }: Schematic): Box2 =>
  extent([
    ...parts.flatMap(part => withRoom(part, 12, partBox(part))),
    ...wires.flatMap(wire => [wire.a, wire.b]),
  ]);

export const boardExtent = (board: Board): Box2 =>
  extent([...boardOutline(board), ...board.parts.flatMap(part => withRoom(part, 6, brdPartBox(part)))]);
