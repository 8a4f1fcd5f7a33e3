// The declarations of a whole project, and how they enter a running program without disturbing it.
import { entryOf, type FunctionBlockDef, type Member, type PlcSimState } from '../tags/state';
import type { ControlProject } from '../types';
import { type DataDeclarations, parseData } from './declarations';
import { fbDefs } from './function-blocks';

/** Changes whenever the interface of a block does. */
export const fbSig = (defs: Map<string, FunctionBlockDef>): string =>
  [...defs.values()]
    .map(def => `${def.name}:${def.vars.map(v => `${v.n} ${v.t} ${v.dir}`).join(',')}`)
    .join(';');

let last: (DataDeclarations & { key: string }) | undefined;

/** Function blocks count as structure types here. */
export function dataOf(project: ControlProject): DataDeclarations & { key: string } {
  const [text, blocks] = [project.dataText ?? '', fbDefs(project)];
  const key = `${text}\u0001${fbSig(blocks)}`;
  if (last?.key !== key) last = { ...parseData(text, blocks), key };
  // A body or a starting value may have changed under the same key.
  last.blocks = blocks;
  for (const [name, def] of blocks) last.types.set(name, def.vars);
  return last;
}

/** The members of a variable that is a structure or an instance. */
export const membersOf = (data: DataDeclarations, name: string): Member[] | undefined =>
  data.types.get(data.vars.get(name)?.t ?? '');

export function applyData(project: ControlProject, st: PlcSimState): void {
  const data = dataOf(project);
  st.fbs = data.blocks;
  if (st.dataSig === data.key) return;
  st.dataSig = data.key;
  for (const table of [st.udtT, st.fbInst, st.whole]) table.clear();
  for (const [name, { t, init, fb }] of data.vars) {
    const members = data.types.get(t);
    if (fb) st.fbInst.set(name, t);
    if (members) {
      st.udtT.set(name, new Map(members.map(member => [member.n, member.t])));
      const values = entryOf(st.udt, name, () => new Map());
      for (const member of members)
        if (typeof values.get(member.n) !== typeof member.init) values.set(member.n, member.init);
    } else if (typeof init === 'string') {
      entryOf(st.strs, name, () => init);
      st.nums.delete(name);
    } else if (typeof init === 'number') {
      entryOf(st.nums, name, () => init);
      if (t !== 'REAL') st.whole.add(name);
    } else if (init && !st.inputs.has(name)) entryOf(st.bits, name, () => true);
  }
}
