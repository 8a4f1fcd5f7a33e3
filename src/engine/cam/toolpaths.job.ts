// Generates some operations of one setup away from the window.
import { job } from '../../base/job';
import { makeContext } from './context';
import { checkReach, generate } from './generate';
import type { CamBody, CamSetup, CamTool } from './types';

interface Work {
  /** With the toolpaths of those operations whose cuts matter to the wanted ones. */
  setup: CamSetup;
  bodies: CamBody[];
  tools: CamTool[];
  /** Identifiers. One that comes with its toolpath is only held against the stock again. */
  wanted: string[];
}

export const toolpaths = job('toolpaths', ({ setup, bodies, tools, wanted }: Work, progress) => {
  const ctx = makeContext(setup, bodies, tools);
  const ops = setup.ops.filter(({ id }) => wanted.includes(id));
  return ops.map((op, i) => {
    progress(i / ops.length, `Generating ${op.name}`);
    if (op.toolpath) checkReach(op, ctx);
    else generate(op, ctx);
    return { toolpath: op.toolpath, error: op.error };
  });
});
