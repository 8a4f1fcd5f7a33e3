// Who sits at the program, as the window shows it.
import { provided } from './actions';

export const user = (): { name: string; email: string } =>
  provided('currentUser')?.() ?? { name: globalThis.kelderonHost?.osUser || 'Kelderon user', email: '' };

/** First letters of at most two words. */
export const initials = (name = user().name): string =>
  name
    .trim()
    .split(/\s+/)
    .slice(0, 2)
    .map(word => word[0]?.toUpperCase() ?? '')
    .join('') || '?';
