// What a simulation has taken off the part itself, and not only off its stock.
import { heightField } from './geometry/fields';
import { taps } from './cycles';
import type { OpKind } from './kinds';
import { lowest, removes, StockSim } from './stock';
import { toolOf } from './tools';
import type { CamOperation, MachiningContext } from './types';

/** They are there to cut below the surface of the model. */
const INTO_PART: OpKind[] = ['engrave', 'trace', 'project', 'deburr', 'thread'];
const isMeant = ({ type, toolpath }: CamOperation) =>
  INTO_PART.includes(type) || taps(toolpath?.cycleMode) || !!toolpath?.breaksEdges;

/** Grids of heights, drills that are a little wider than their hole, and scallops are off by less. */
const TOLERANCE = 0.2;

export class Gouges {
  /** As the part is to be: lower where an operation cuts into it on purpose. */
  private readonly part: Float32Array;

  constructor(
    private readonly sim: StockSim,
    ops: CamOperation[],
    ctx: Pick<MachiningContext, 'bodies' | 'tools'>,
  ) {
    const { nx, ny, stock, cell } = sim;
    const field = heightField(ctx.bodies, stock, cell);
    const wanted = new StockSim(stock, cell);
    for (let k = 0; k < wanted.h.length; k++)
      wanted.h[k] =
        field.H[Math.min(field.ny - 1, Math.floor(k / nx)) * field.nx + Math.min(field.nx - 1, k % nx)];
    for (const op of ops.filter(isMeant)) {
      const [moves, tool] = [op.toolpath?.moves ?? [], toolOf(op, ctx.tools)!];
      if (!removes({ op, tool })) continue;
      for (let i = 1; i < moves.length; i++)
        if (moves[i].k !== 'r') wanted.cutSegment(lowest(moves[i - 1], tool), lowest(moves[i], tool), tool);
    }
    // Right at a wall, a point of the grid may lie on either side of it.
    this.part = wanted.h.map((_, k) => {
      const [i, j] = [k % nx, Math.floor(k / nx)];
      let least = Infinity;
      for (let y = Math.max(0, j - 1); y <= Math.min(ny - 1, j + 1); y++)
        for (let x = Math.max(0, i - 1); x <= Math.min(nx - 1, i + 1); x++)
          least = Math.min(least, wanted.h[y * nx + x]);
      return least;
    });
  }

  /** How deep the part is cut into at a point of the grid; 0 where it is not. */
  at(k: number): number {
    const deep = this.part[k] - this.sim.h[k];
    return deep > TOLERANCE ? deep : 0;
  }
}
