// A recess that a late change closes in is a hollow that nobody sees. One that was closed from the start is meant.
import type { FeatureRecord } from '../../../engine/kernel/types';
import { A } from '../../state';
import { designChanged } from '../hooks';

/** The features that have left no closed hollow when they were built last, each with those that had failed then. */
const open = new Map<string, string[]>();
designChanged.push(() => open.clear());

/** The feature was edited, and its dialog has told: what it makes now is meant. */
export const hollowIsMeant = (id: string): void => void open.delete(id);

/** Empty unless the feature leaves a closed hollow that was open before. */
export function closedIn({ id, suppressed }: FeatureRecord): string {
  const { errors, notes } = A.result;
  if (suppressed || errors[id] || !notes[id]?.changed?.length) return '';
  // What opens a hollow leaves fewer.
  if ((notes[id].hollows ?? 0) <= 0) {
    if (!A.cmd?.preview) open.set(id, Object.keys(errors));
    return '';
  }
  // A hollow may only have been missing, since what makes it had failed.
  return open.get(id)?.every(other => errors[other]) ? TEXT : '';
}
const TEXT =
  'It leaves a closed hollow inside the part, which was open to the outside before — move its sketch or make it longer, or edit it and press OK if the hollow is meant';
