// Generates some operations of one setup away from the window.
import { job } from '../../base/job';
import { makeContext } from './context';
import { generate } from './generate';
import type { CamBody, CamSetup, CamTool } from './types';

export const toolpaths = job(
  'toolpaths',
  ({ setup, bodies, tools }: { setup: CamSetup; bodies: CamBody[]; tools: CamTool[] }, progress) => {
    const ctx = makeContext(setup, bodies, tools);
    return setup.ops.map((op, i) => {
      progress(i / setup.ops.length, `Generating ${op.name}`);
      const { toolpath, error } = generate(op, ctx);
      return { toolpath, error };
    });
  },
);
