import { bboxOverlap, compound, fuse } from '../occt';
import type { KernelShape } from '../types';

/**
 * Several solids as one shape. Only those whose boxes meet go through a boolean: the letters of a
 * text are apart already.
 */
export function unite(solids: readonly KernelShape[]): KernelShape {
  const groups: KernelShape[][] = [];
  for (const solid of solids) {
    const met = groups.filter(group => group.some(other => bboxOverlap(solid, other)));
    for (const group of met) groups.splice(groups.indexOf(group), 1);
    groups.push([...met.flat(), solid]);
  }
  const apart = groups.map(group => fuse(group));
  return apart.length > 1 ? compound(apart) : apart[0];
}
