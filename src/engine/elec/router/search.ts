// A* over both layers for one airwire. Its ends seldom lie on the grid, so each is joined to the cells
// around it by end pieces that are measured like any other leg.
import { boxOf } from '../../../base/box2';
import { clamp } from '../../../base/numbers';
import { polyLength } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { Heap } from './heap';
import { connection } from './legs';
import type { Space } from './space';

export interface End {
  at: Vec2;
  layers: number[];
}

/** A stretch on one layer; a via stands where one ends and the next begins. */
export interface Run {
  layer: number;
  points: Vec2[];
}

// biome-ignore format: straight moves first
const MOVES = [[1, 0], [-1, 0], [0, 1], [0, -1], [1, 1], [1, -1], [-1, 1], [-1, -1]];
const DIAGONAL = Math.SQRT2;
/** An end piece may be this long, in mm: enough to leave a fine-pitch pad along its length. */
const END_PIECE = 1.5;
/** A via in a pad draws the solder away: a detour of this many mm is the better choice. */
const VIA_IN_PAD = 4;

/** The states that an end can reach, each with the way there. */
function endPieces(space: Space, { at, layers }: End, net: number): Map<number, Vec2[]> {
  const { pitch } = space.sizes;
  const pieces = new Map<number, Vec2[]>();
  for (const cell of space.cellsIn(boxOf([at], clamp(END_PIECE - pitch, 0, 4 * pitch))))
    for (const layer of layers) {
      const state = layer * space.cells + cell;
      if (!space.usable(state, net)) continue;
      const way = connection(at, space.pointOf(state), (a, b) => space.legIsClear(a, b, layer, net));
      if (way) pieces.set(state, [at, ...way]);
    }
  return pieces;
}

/** The cell on a surface pad in which the route may change layer; none for an end that is on both. */
function viaCell(space: Space, { at, layers }: End): number {
  const [i, j] = space.inCells(at).map(Math.round);
  return layers.length === 1 ? j * space.nx + i : -1;
}

/** Costs are in grid steps. Null when there is no way. */
export function findRoute(space: Space, from: End, to: End, net: number, viaCost: number): Run[] | null {
  const { nx, ny, cells } = space;
  const [starts, exits] = [endPieces(space, from, net), endPieces(space, to, net)];
  if (!exits.size) return null;
  const onPads = [viaCell(space, from), viaCell(space, to)];
  const [goalI, goalJ] = space.inCells(to.at);
  const steps = (piece: Vec2[]) => polyLength(piece) / space.sizes.pitch;

  const goal = 2 * cells;
  const cost = new Float64Array(goal + 1).fill(Infinity);
  const previous = new Int32Array(goal + 1);
  const closed = new Uint8Array(goal + 1);
  const open = new Heap();
  const reach = (state: number, before: number, total: number) => {
    if (total >= cost[state]) return;
    cost[state] = total;
    previous[state] = before;
    const cell = state % cells;
    const left =
      state === goal ? 0 : Math.sqrt(((cell % nx) - goalI) ** 2 + (Math.floor(cell / nx) - goalJ) ** 2);
    open.push(total + left, state);
  };
  for (const [state, piece] of starts) reach(state, -1, steps(piece));

  for (let state = open.pop(); state !== goal; state = open.pop()) {
    if (state === undefined) return null;
    if (closed[state]) continue;
    closed[state] = 1;
    const exit = exits.get(state);
    if (exit) reach(goal, state, cost[state] + steps(exit));
    const cell = state % cells;
    const [i, j] = [cell % nx, Math.floor(cell / nx)];
    for (const [di, dj] of MOVES) {
      if (i + di < 0 || i + di >= nx || j + dj < 0 || j + dj >= ny) continue;
      const next = state + dj * nx + di;
      const total = cost[state] + (di && dj ? DIAGONAL : 1);
      if (closed[next] || total >= cost[next] || !space.usable(next, net)) continue;
      if (di && dj && !(space.usable(state + di, net) && space.usable(state + dj * nx, net))) continue;
      if (space.stepIsClear(state, next, net)) reach(next, state, total);
    }
    const across = (state + cells) % goal;
    const onPad = onPads.includes(cell);
    if (!closed[across] && space.usable(across, net) && space.takesVia(cell, net, onPad))
      reach(across, state, cost[state] + viaCost + (onPad ? VIA_IN_PAD / space.sizes.pitch : 0));
  }

  const path: number[] = [];
  for (let state = previous[goal]; state >= 0; state = previous[state]) path.push(state);
  path.reverse();
  const runs: Run[] = [{ layer: space.layerOf(path[0]), points: starts.get(path[0])!.slice(0, -1) }];
  for (const state of path) {
    if (space.layerOf(state) !== runs.at(-1)!.layer) runs.push({ layer: space.layerOf(state), points: [] });
    runs.at(-1)!.points.push(space.pointOf(state));
  }
  runs.at(-1)!.points.push(...exits.get(path.at(-1)!)!.slice(0, -1).reverse());
  return runs;
}
