import { countParts } from '../../engine/kernel/bodies/equal-parts';
import { partName } from '../document/names';
import { A } from '../state';

/** Empty, or names what a list counts as one although the workshop makes several: as that list calls it. */
export function countedAsOne(nameOf = partName): string {
  const body = A.result.bodies.find(({ shape }) => countParts(shape).variants > 1);
  return body
    ? `${nameOf(body)} is ${countParts(body.shape).variants} parts that are not all alike: the list counts them as 1`
    : '';
}
