// Equations that share numbers, directly or through others, belong together.
import type { Equation, Equations } from './equations';

export function groups({ list, numbers }: Equations): Equation[][] {
  const parent = new Int32Array(numbers.x.length);
  for (let i = 0; i < parent.length; i++) parent[i] = i;
  const root = (i: number): number => {
    while (parent[i] !== i) i = parent[i] = parent[parent[i]];
    return i;
  };
  for (const { terms } of list)
    for (let t = 3; t < terms.length; t += 3) parent[root(terms[t])] = root(terms[0]);
  const byRoot = new Map<number, Equation[]>();
  for (const eq of list) {
    if (!eq.terms.length) continue; // nothing that it speaks of can move
    const key = root(eq.terms[0]);
    const group = byRoot.get(key);
    if (group) group.push(eq);
    else byRoot.set(key, [eq]);
  }
  return [...byRoot.values()];
}
