// What can be told of a diagram without running it: its tags and its mistakes.
import type { FbdBlock, FbdSheet, Problem } from '../controls/types';
import {
  blocksById,
  blockType,
  constVal,
  feedsOf,
  insOf,
  kindIn,
  kindOut,
  namesTag,
  type PinKind,
} from './blocks';

export interface FbdTag {
  name: string;
  /** Absent where the diagram does not tell. */
  kind?: 'bit' | 'number';
  write: boolean;
  /** The tag whose value it gets as it is, whatever that may be. */
  copies?: string;
}

const tagOf = (block: FbdBlock) => (block.tag ?? '').trim().toUpperCase();

/** A constant of 0 or 1 can be either. */
function sentKind(from: FbdBlock, o: number): PinKind {
  const value = from.type === 'const' && constVal(from);
  return typeof value === 'number' && value !== 0 && value !== 1 ? 'n' : kindOut(from, o);
}

export function fbdTags(sheet: FbdSheet): FbdTag[] {
  const blocks = blocksById(sheet);
  // By block: the kind of the first pin at the other end of its wires that tells.
  const kinds = new Map<FbdBlock, PinKind>();
  const copied = new Map<FbdBlock, string>();
  const KINDS = { a: undefined, b: 'bit', n: 'number' } as const;
  for (const { a, o, b, i } of sheet.wires) {
    const [from, to] = [blocks.get(a), blocks.get(b)];
    if (!from || !to) continue;
    const negated = to.neg?.includes(i);
    if (from.type === 'in' && (kinds.get(from) ?? 'a') === 'a')
      kinds.set(from, negated ? 'b' : kindIn(to, i));
    if (to.type !== 'out' || kinds.has(to)) continue;
    kinds.set(to, negated ? 'b' : sentKind(from, o));
    if (from.type === 'in' && !negated) copied.set(to, tagOf(from));
  }
  return sheet.blocks
    .filter(block => namesTag(block) && tagOf(block))
    .map(block => ({
      name: tagOf(block),
      kind: KINDS[kinds.get(block) ?? 'a'],
      write: block.type === 'out',
      copies: copied.get(block),
    }));
}

export function checkFBD(sheet: FbdSheet): Problem[] {
  const feedOf = feedsOf(sheet);
  const sources = new Set(sheet.wires.map(wire => wire.a));
  const problems: Problem[] = [];
  for (const block of sheet.blocks) {
    const { name, group, outs, multi } = blockType(block);
    const report = (msg: string) => problems.push({ id: block.id, msg });
    const tag = block.tag?.trim() && block.tag;
    if (namesTag(block) && !tag) report(`A ${name} block has no tag. Double-click it.`);
    if (block.type === 'out' && !feedOf(block, 0))
      report(`${tag || 'A Tag out block'} has nothing wired to it.`);
    if (group === 'io') continue;
    if (outs.length && !sources.has(block.id)) report(`The output of a ${name} block goes nowhere.`);
    if (multi) continue;
    insOf(block).forEach((pin, i) => {
      if (!feedOf(block, i) && block.def?.[i] === undefined)
        report(`${name}: the ${pin || (i ? 'bottom' : 'top')} input is not wired.`);
    });
  }
  return problems;
}
