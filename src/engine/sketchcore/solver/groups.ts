// Equations that share numbers, directly or through others, belong together.
import type { Equation, Equations } from './equations';
import { Sets } from '../../../base/sets';

/** The groups that hold a wanted equation; what nothing can move is in none. */
export function groups({ list, numbers }: Equations, wanted: (eq: Equation) => boolean): Equation[][] {
  const chosen = list.map(wanted);
  if (!chosen.includes(true)) return [];
  const sets = new Sets(numbers.x.length);
  const places = list.map(({ args }) => {
    let first = -1;
    for (const arg of args)
      numbers.eachMover(arg, place => {
        if (first < 0) first = place;
        else sets.join(place, first);
      });
    return first;
  });
  const bySet = new Map<number, Equation[]>();
  places.forEach((place, i) => {
    if (chosen[i] && place >= 0) bySet.set(sets.root(place), []);
  });
  places.forEach((place, i) => {
    if (place >= 0) bySet.get(sets.root(place))?.push(list[i]);
  });
  return [...bySet.values()];
}
