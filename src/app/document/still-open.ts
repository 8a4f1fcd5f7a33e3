// For whatever waits and then acts on the open design: the user may have gone on to another one by then.
import { toast } from '../../ui/messages';
import { designChanged } from './hooks';

let designs = 0;
designChanged.push(() => designs++);

/**
 * Taken before the wait. Asked after it, the answer is false when another design is open, and what came
 * to nothing is said: "The export was stopped".
 */
export function stillOpen(): (lost?: string) => boolean {
  const before = designs;
  return lost => {
    if (before === designs) return true;
    if (lost) toast(`${lost}: another design was opened`, 'err');
    return false;
  };
}
