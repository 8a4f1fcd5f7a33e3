// Runs the strategy of an operation, and keeps its toolpath or its failure on the operation.
import { isTurning } from './kinds';
import { STRATEGIES } from './strategies/table';
import { toolOf } from './tools';
import type { CamOperation, MachiningContext, Toolpath } from './types';

import.meta.glob(['./strategies/*.ts', '!./strategies/*.test.ts'], { eager: true });

const NO_FLOOR =
  'Nothing to cut — this clears pocket and slot floors, and the part has none (or pick the floor faces on the Geometry tab)';

/** A picked face is known by its point, and is not found again once it has moved. */
function lostFaces({ faces, faceSel }: CamOperation): string | null {
  const [found, picked] = [faces?.length ?? 0, faceSel?.length ?? 0];
  if (found >= picked) return null;
  const lost =
    picked - found > 1
      ? `${picked - found} picked faces have moved or are gone`
      : 'A picked face has moved or is gone';
  return `${lost}, so ${found ? 'only the rest is' : 'the automatic geometry is'} cut. Pick again on the Geometry tab`;
}

function run(op: CamOperation, ctx: MachiningContext): Toolpath {
  const tool = toolOf(op, ctx.tools);
  if (!tool) throw new Error('The tool library is empty. Add a tool, or restore the sample library.');
  if (!(tool.dia > 0) && !isTurning(op.type) && op.type !== 'profile2d')
    throw new Error(`Tool ${tool.n} has no diameter. Pick another, or give it one in the Tool Library.`);
  const start = performance.now();
  const path = STRATEGIES.get(op.type)!(op, tool, ctx);
  const warnings = [
    lostFaces(op),
    op.faces?.some(({ loops }) => !loops) && 'A picked face is not level, so it is left out',
    tool.id !== op.tool &&
      `Its tool is no longer in the library, so it was made with #${tool.n} ${tool.desc}`,
    path.warning,
  ];
  const warning = warnings.filter(Boolean).join('. ') || undefined;
  return { ...path, warning, ms: Math.round(performance.now() - start), tool: tool.id };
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
