// Finds the curve pieces that end at a point, for joining pieces end to end.
import { SAME_IN_SKETCHES } from '../../base/same-point';
import { cellsAround } from '../../base/cells';
import { addTo } from '../../base/maps';
import type { Vec2 } from '../../base/vec';
import type { CurveSegment } from './types';

const TOL = SAME_IN_SKETCHES;
const CELL = 0.01;

export const near = (p: Vec2, q: Vec2): boolean => Math.abs(p[0] - q[0]) < TOL && Math.abs(p[1] - q[1]) < TOL;

export interface PieceEnd {
  piece: number;
  at: 'p0' | 'p1';
}

/** The ends of all pieces by place; each list comes in the order of the pieces. */
export class Joints {
  private cells = new Map<number, PieceEnd[]>();

  constructor(private pieces: CurveSegment[]) {
    pieces.forEach((seg, piece) => {
      for (const at of ['p0', 'p1'] as const)
        this.eachCell(seg[at], key => addTo(this.cells, key, { piece, at }));
    });
  }

  /** An end lies in every cell within the tolerance, so that a look-up needs only one. */
  private eachCell([x, y]: Vec2, visit: (key: number) => void): void {
    for (const i of cellsAround(x, TOL, CELL))
      for (const j of cellsAround(y, TOL, CELL)) visit(cellKey(i, j));
  }

  at(p: Vec2): PieceEnd[] {
    const cell = this.cells.get(cellKey(Math.floor(p[0] / CELL), Math.floor(p[1] / CELL))) ?? [];
    return cell.filter(end => near(this.pieces[end.piece][end.at], p));
  }
}

/** Two cells may share a key: whoever looks up compares the points as well. */
const cellKey = (i: number, j: number): number => i * 1000003 + j;
