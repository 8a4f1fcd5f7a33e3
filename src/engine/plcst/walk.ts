// What a tree holds: all its nodes, and the tags and calls among them.
import type { StNode } from './tree';

/**
 * Either one mention of a tag or one call. `first` is the name of the first positional argument
 * when that is a plain reference, otherwise null.
 */
export type StTagUse =
  | { name: string; mem: string | null; array: boolean; write: boolean }
  | { call: string; first: string | null };

/**
 * The direct children of a node. Else branches come before the arms, so the order is not that of
 * the source text.
 */
function partsOf(node: StNode): StNode[] {
  switch (node.k) {
    case 'ref':
      return node.idx ? [node.idx] : [];
    case 'call':
      return [...node.args, ...(node.named ?? []).map(pin => ('e' in pin ? pin.e : pin.out))];
    case 'neg':
    case 'not':
      return [node.a];
    case 'bin':
      return [node.a, node.b];
    case 'set':
      return [node.target, node.e];
    case 'do':
      return [node.call];
    case 'if':
      return [...(node.els ?? []), ...node.arms.flatMap(arm => [arm.cond, ...arm.body])];
    case 'case':
      return [node.sel, ...(node.els ?? []), ...node.arms.flatMap(arm => arm.body)];
    case 'for':
      return [node.v, node.from, node.to, node.by, ...node.body];
    case 'while':
    case 'repeat':
      return [node.cond, ...node.body];
    default:
      return [];
  }
}

/** Each node before its parts. */
export function nodesOf(tree: StNode | StNode[]): StNode[] {
  const nodes: StNode[] = [];
  const visit = (node: StNode) => {
    nodes.push(node);
    partsOf(node).forEach(visit);
  };
  [tree].flat().forEach(visit);
  return nodes;
}

/**
 * Gives one entry for each mention, in the order of `nodesOf`, without removing duplicates.
 */
export function tagsOf(tree: StNode | StNode[]): StTagUse[] {
  const uses: StTagUse[] = [];
  const written = new Set<StNode>();
  for (const node of nodesOf(tree)) {
    if (node.k === 'set') written.add(node.target);
    else if (node.k === 'for') written.add(node.v);
    else if (node.k === 'ref')
      uses.push({ name: node.name, mem: node.mem, array: !!node.idx, write: written.has(node) });
    else if (node.k === 'call') {
      uses.push({ call: node.name, first: node.args[0]?.k === 'ref' ? node.args[0].name : null });
      for (const pin of node.named ?? []) if ('out' in pin) written.add(pin.out);
    }
  }
  return uses;
}

/** A copy of a tree in which each tag has the name that `nameOf` gives it. */
export function renamed<Tree>(tree: Tree, nameOf: (name: string) => string): Tree {
  // Copies arrays and objects down to their plain values, so the tree passed in stays unchanged.
  // Names of calls and pins are kept, since `nameOf` is asked for `ref` nodes alone.
  const copy = (part: unknown): unknown => {
    if (Array.isArray(part)) return part.map(copy);
    if (!part || typeof part !== 'object') return part;
    const node = Object.fromEntries(Object.entries(part).map(([key, value]) => [key, copy(value)]));
    return node.k === 'ref' ? { ...node, name: nameOf(node.name as string) } : node;
  };
  return copy(tree) as Tree;
}
