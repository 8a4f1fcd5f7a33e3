// What a tree holds: all its nodes, and the tags and calls among them.
import type { StNode } from './tree';

export type StTagUse =
  | { name: string; mem: string | null; array: boolean; write: boolean }
  | { call: string; first: string | null };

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
