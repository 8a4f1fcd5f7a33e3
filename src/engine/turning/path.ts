// A lathe's path in the half-plane of radius and Z, and what each kind of turning is given to build one.
import type { CamOperation, CamTool, LatheBlock } from '../cam/types';
import type { extent, Stations } from './profile';

export interface LatheMove {
  k: 'r' | 'c';
  /** From the axis; negative past the centre line. */
  x: number;
  z: number;
  thread?: boolean;
  pitch?: number;
}

const MOST_MOVES = 1e6;

export class Path2 {
  readonly moves: LatheMove[] = [];
  readonly lengths = { r: 0, c: 0 };

  rapid(x: number, z: number): void {
    this.add({ k: 'r', x, z });
  }

  cut(x: number, z: number, extra?: Pick<LatheMove, 'thread' | 'pitch'>): void {
    this.add({ k: 'c', x, z, ...extra });
  }

  private add(move: LatheMove): void {
    const { moves } = this;
    if (!Number.isFinite(move.x + move.z)) throw new Error('A setting of this operation is no number');
    if (moves.length > MOST_MOVES) throw new Error('That takes too many passes. Use a larger step.');
    const [before, last] = [moves.at(-2), moves.at(-1)];
    const length = last ? Math.hypot(move.x - last.x, move.z - last.z) : 0;
    if (last && length < 1e-9) return;
    this.lengths[move.k] += length;
    if (before && last && carriesOn(before, last, move)) moves.pop();
    moves.push(move);
  }
}

/** Whether two plain cuts are one straight line. */
function carriesOn(a: LatheMove, b: LatheMove, c: LatheMove): boolean {
  if ([b, c].some(({ k, thread }) => k !== 'c' || thread)) return false;
  const [ux, uz, vx, vz] = [b.x - a.x, b.z - a.z, c.x - b.x, c.z - b.z];
  return Math.abs(ux * vz - uz * vx) < 1e-9 && ux * vx + uz * vz >= 0;
}

export interface Turning extends ReturnType<typeof extent> {
  op: CamOperation;
  tool: CamTool;
  P: Stations;
  path: Path2;
  rStock: number;
  /** What stands in front of the front face. */
  frontStock: number;
  /** The radius of the drilled hole that boring goes on from; 0 for none. */
  drilled: number;
  /** Clear of the stock. */
  safeX: number;
  safeZ: number;
}

export type TurnFacts = Omit<LatheBlock, 'type' | 'cx' | 'cy' | 'zFront' | 'feedRev' | 'css' | 'rStock'> & {
  warning?: string;
};
export type Turn = (turning: Turning) => TurnFacts;

/** Off the part along X, then to the front. */
export function pullOut({ path, safeX, safeZ }: Turning): void {
  path.rapid(safeX, path.moves.at(-1)!.z);
  path.rapid(safeX, safeZ);
}
