import type { SelectionItem } from '../../../selection/types';
import type { ManipHandle } from '../../types';

/** An arrow on the first picked face that drags `distance`. */
export const faceHandle = ([face]: SelectionItem[], tip: string): ManipHandle[] =>
  face?.kind === 'face'
    ? [{ o: face.point, n: face.normal ?? [0, 0, 1], key: 'distance', tip, unit: 'mm' }]
    : [];
