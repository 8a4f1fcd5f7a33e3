// Components that keep their positions to each other. What no joint holds goes with a part of the group that has one.
import { feature } from '../registry';
import type { Held } from '../../types';
import { bodiesIn } from './components';
import { goAlong } from './lay';

feature('rigidgroup', (f, bodies, _sketches, ctx) => {
  if (!f.asPlaced) return;
  const comps = f.comps.filter(comp => bodiesIn(bodies, comp).length);
  const lead = comps.find(comp => joinedWith(comp, ctx.held).size > 1) ?? comps[0];
  const joined = joinedWith(lead, ctx.held);
  for (const comp of comps)
    if (!joined.has(comp))
      goAlong(
        { id: f.id, comp1: lead, comp2: comp, carries: 'groups' },
        bodiesIn(bodies, lead)[0],
        bodies,
        ctx,
      );
  ctx.rigid.push([...f.comps]);
});

/** The component and all that joints and constraints hold to it, also by way of others or of the ground (null). */
function joinedWith(comp: string, held: Record<string, Held>): Set<string | null> {
  const pairs = Object.values(held).map(({ one, two }) => [one?.comp ?? null, two.comp ?? null]);
  const all = new Set<string | null>([comp]);
  for (const one of all)
    for (const pair of pairs) if (pair.includes(one)) for (const other of pair) all.add(other);
  return all;
}
