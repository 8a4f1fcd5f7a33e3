// Equations that share numbers, directly or through others, belong together.
import type { Equation, Equations } from './equations';

/** The groups that hold a wanted equation; what nothing can move is in none. */
export function groups({ list, numbers }: Equations, wanted: (eq: Equation) => boolean): Equation[][] {
  const chosen = list.map(wanted);
  if (!chosen.includes(true)) return [];
  const parent = new Int32Array(numbers.x.length);
  for (let i = 0; i < parent.length; i++) parent[i] = i;
  const root = (i: number): number => {
    while (parent[i] !== i) i = parent[i] = parent[parent[i]];
    return i;
  };
  const roots = list.map(({ args }) => {
    let first = -1;
    for (const arg of args)
      numbers.eachMover(arg, place => {
        if (first < 0) first = place;
        else parent[root(place)] = root(first);
      });
    return first;
  });
  const byRoot = new Map<number, Equation[]>();
  list.forEach((_, i) => {
    if (chosen[i] && roots[i] >= 0) byRoot.set(root(roots[i]), []);
  });
  list.forEach((eq, i) => {
    if (roots[i] >= 0) byRoot.get(root(roots[i]))?.push(eq);
  });
  return [...byRoot.values()];
}
