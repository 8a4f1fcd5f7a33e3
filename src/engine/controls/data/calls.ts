// Calls of timers, counters and edges that run, but not as whoever wrote them will expect.
import { type CallNode, nodesOf, type StNode } from '../../plcst';
import { presetOf } from '../ladder/instructions';
import { hasMemory, ST_BLOCKS } from './environment';

/**
 * Walks a parsed tree for calls that keep a memory and turns the first oddity of each into a
 * warning on that call's line. The checks in oddityOf run in a fixed order, because later ones
 * read the memory's name and the condition that earlier ones have found present.
 */
export interface CallWarning {
  line: number;
  msg: string;
}

function oddityOf({ name, args: [memory, condition, preset], named }: CallNode): string | undefined {
  const family = ST_BLOCKS.get(name);
  const form = `write ${name}(${family === 'timer' ? 'TR1, condition, ms' : family ? 'CT1, condition, count' : 'NAME, condition'})`;
  if (named) return `${name} takes no named pins: ${form}`;
  if (memory?.k !== 'ref') return `${name} has no name to remember by: ${form}`;
  if (!condition) return `${name}(${memory.name}) has no condition, so it is never on: ${form}`;
  // With a third argument, 0 or 1 may stand as the condition: TON(T1, 1, 500) passes, while
  // TON(T1, 500) and TON(T1, 500, 1) are both reported.
  if (condition.k === 'num' && (!preset || condition.v > 1))
    return `${condition.v} stands where the condition of ${name} belongs, so that is always ${condition.v ? 'on' : 'off'}: ${form}`;
  if (family === 'timer' && !preset)
    return `${name}(${memory.name}, …) has no time, and takes ${presetOf({ type: name === 'TON' ? 'tcoil' : name.toLowerCase(), tag: '' })} ms: ${form}`;
}

/** The program runs as it stands; these are for its writer. */
export const callWarnings = (tree: StNode | StNode[]): CallWarning[] =>
  nodesOf(tree).flatMap(node => {
    const msg = node.k === 'call' && hasMemory(node.name) && oddityOf(node);
    return msg ? [{ line: node.line, msg }] : [];
  });
