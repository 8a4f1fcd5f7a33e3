// Round walls out of other programs mostly come in halves, side by side along straight lines.
import { curveType, edgesOf, isSameWall } from '../../../occt';
import type { KernelShape } from '../../../types';
import { wallAt } from './end-layer';

export function lacksOtherHalf(
  shape: KernelShape,
  face: KernelShape,
  picked: ReadonlySet<KernelShape>,
): boolean {
  const besides = edgesOf(face).filter(edge => curveType(edge) === 'LINE').map(edge => wallAt(shape, face, edge)); // biome-ignore format: one list
  return besides.some(beside => beside && !picked.has(beside) && isSameWall(beside, face));
}
