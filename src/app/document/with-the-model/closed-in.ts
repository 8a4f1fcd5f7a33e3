// A recess that a late change closes in is a hollow that nobody sees. One that was closed from the start is meant.
import type { FeatureRecord } from '../../../engine/kernel/types';
import { A } from '../../state';
import { designChanged } from '../hooks';

/** The features that have left no closed hollow when they were built last. */
const open = new Set<string>();
designChanged.push(() => open.clear());

/** The feature was edited, and its dialog has told: what it makes now is meant. */
export const hollowIsMeant = (id: string): void => void open.delete(id);

/** Empty unless the feature leaves a closed hollow that was open before. */
export function closedIn({ id, suppressed }: FeatureRecord): string {
  const { errors, notes } = A.result;
  if (suppressed || errors[id] || !notes[id]?.changed?.length) return '';
  if (!notes[id].hollows) {
    if (!A.cmd?.preview) open.add(id);
    return '';
  }
  return open.has(id) ? TEXT : '';
}
const TEXT =
  'It leaves a closed hollow inside the part, which was open to the outside before — move its sketch or make it longer, or edit it and press OK if the hollow is meant';
