// A feature that only gets another name is not built anew: what it has made is called otherwise in the states since.
import type { RegenResult } from '../types';

type State = Pick<
  RegenResult,
  'bodies' | 'errors' | 'warnings' | 'planes' | 'axes' | 'points' | 'held' | 'comps'
>;
interface Renamed {
  id: string;
  from?: string;
  to?: string;
}

/** False where a text or a body goes by the old name: then the feature has to be built again. */
export function callAnew(states: readonly State[], { id, from, to }: Renamed): boolean {
  if (!from || !to || states.some(state => textsOf(state).some(text => text.includes(from)))) return false;
  const renamed = <T extends { name?: string }>(made: T): T =>
    made.name?.startsWith(from) ? { ...made, name: to + made.name.slice(from.length) } : made;
  const rename = (table: Record<string, { name?: string }>) => {
    for (const key of Object.keys(table))
      if (key === id || key.startsWith(`${id}_`)) table[key] = renamed(table[key]);
  };
  for (const { planes, axes, points, held, comps } of states) {
    for (const table of [planes, axes, points, held]) rename(table);
    comps.list = comps.list.map(one => (one.id === id ? renamed(one) : one));
  }
  return true;
}

const textsOf = ({ errors, warnings, bodies }: State): string[] => [
  ...Object.values(errors),
  ...Object.values(warnings),
  ...bodies.map(({ name }) => name),
];
