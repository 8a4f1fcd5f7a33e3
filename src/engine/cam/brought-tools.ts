// The tools that come with a design, beside the library of the computer that opens it.
import { highestNumber } from './sample-tools';
import type { CamSetup, CamTool } from './types';

const SHAPE = ['type', 'dia', 'cornerR', 'tipAngle', 'taperAngle', 'pitch'] as const;

/** Speeds and texts may differ: they are this computer's. */
const cutsAlike = (a: CamTool, b: CamTool, keys: readonly (keyof CamTool)[]) =>
  keys.every(key => a[key] === b[key]);

/**
 * Hands the operations the library's own tool for each that came along, and answers the tools that the library
 * lacks. One number may mean another tool on each computer.
 */
export function takeIn(brought: CamTool[], library: CamTool[], setups: CamSetup[]): CamTool[] {
  const added: CamTool[] = [];
  const ids = new Map<string, string>();
  for (const tool of brought) {
    const namesake = library.find(({ id }) => id === tool.id);
    const own =
      (namesake && cutsAlike(namesake, tool, ['type', 'dia']) && namesake) ||
      library.find(one => cutsAlike(one, tool, SHAPE));
    const n = highestNumber([...library, ...added]) + 1;
    if (!own) added.push({ ...tool, id: namesake ? `tool${n}` : tool.id, n });
    ids.set(tool.id, (own ?? added.at(-1)!).id);
  }
  for (const op of setups.flatMap(({ ops }) => ops)) op.tool = ids.get(op.tool) ?? op.tool;
  return added;
}
