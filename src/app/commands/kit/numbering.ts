// The numbers in names such as "Plane3".
import '../../document/state';
import { A } from '../../state';

/** The smallest number from 1 that no feature of the type has behind `base` in its name. */
export function constructNo(type: string, base: string): number {
  const taken = new Set(A.features.filter(f => f.type === type).map(f => f.name));
  let n = 1;
  while (taken.has(base + n)) n++;
  return n;
}
