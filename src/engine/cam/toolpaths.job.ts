// Generates some operations of one setup away from the window.
import { job } from '../../base/job';
import { makeContext } from './context';
import { checkReach, generate } from './generate';
import { packed } from './packed-moves';
import { printedBeside } from './strategies/printing';
import type { CamBody, CamSetup, CamTool, MachiningContext } from './types';

interface Work {
  /** With the toolpaths of those operations whose cuts matter to the wanted ones. */
  setup: CamSetup;
  bodies: CamBody[];
  tools: CamTool[];
  threads?: MachiningContext['threads'];
  /** Identifiers. One that comes with its toolpath is only held against the stock again. */
  wanted: string[];
}

export const toolpaths = job(
  'toolpaths',
  async ({ setup, bodies, tools, threads, wanted }: Work, progress, spread) => {
    const ctx = makeContext(setup, bodies, tools, threads);
    const ops = setup.ops.filter(({ id }) => wanted.includes(id));
    const results = [];
    for (const [i, op] of ops.entries()) {
      const within = (done: number) => progress((i + done) / ops.length, `Generating ${op.name}`);
      within(0);
      if (op.toolpath) checkReach(op, ctx);
      else if (op.type === 'additive') generate(op, ctx, await printedBeside(op, ctx, spread, within));
      else generate(op, ctx);
      results.push({ toolpath: op.toolpath && packed(op.toolpath), error: op.error });
    }
    return results;
  },
);
