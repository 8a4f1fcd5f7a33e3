// Runs the strategy of an operation, and keeps its toolpath or its failure on the operation.
import { isTurning } from './kinds';
import { STRATEGIES } from './strategies/table';
import { toolOf } from './tools';
import type { CamOperation, MachiningContext, Toolpath } from './types';

import.meta.glob(['./strategies/*.ts', '!./strategies/*.test.ts'], { eager: true });

const NO_FLOOR =
  'Nothing to cut — this clears pocket and slot floors, and the part has none (or pick the floor faces on the Geometry tab)';

function run(op: CamOperation, ctx: MachiningContext): Toolpath {
  const tool = toolOf(op, ctx.tools);
  if (!tool) throw new Error('The tool library is empty. Add a tool, or restore the sample library.');
  if (!(tool.dia > 0) && !isTurning(op.type) && op.type !== 'profile2d')
    throw new Error(`Tool ${tool.n} has no diameter. Pick another, or give it one in the Tool Library.`);
  const start = performance.now();
  return {
    ...STRATEGIES.get(op.type)!(op, tool, ctx),
    ms: Math.round(performance.now() - start),
    tool: tool.id,
  };
}

/** Never throws. */
export function generate(op: CamOperation, ctx: MachiningContext): CamOperation {
  try {
    op.toolpath = run(op, ctx);
    const empty = op.toolpath.moves.length < 2 && !op.toolpath.lathe?.transfer;
    op.error = !empty ? null : op.type === 'pocket2d' || op.type === 'slot' ? NO_FLOOR : 'Nothing to cut';
  } catch (error) {
    op.toolpath = null;
    op.error = (error as Error).message || String(error);
    console.warn('cam', op.error);
  }
  return op;
}
