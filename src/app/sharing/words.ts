// How times, sizes and holders are put into words.
import type { EditLock } from '../../../contract/share';
import { user } from '../shell/user';
import { A } from '../state';

const day = (date: Date): string => `${date.getMonth() + 1}/${date.getDate()}/${date.getFullYear()}`;
const time = (date: Date): string => date.toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' });

export const dayAndTime = (ms: number): string => `${day(new Date(ms))} ${time(new Date(ms))}`;

export const shareWhen = (ms: number): string =>
  day(new Date(ms)) === day(new Date()) ? `Today ${time(new Date(ms))}` : dayAndTime(ms);

const MB = 1024 * 1024;

export const fileSize = (bytes: number): string =>
  bytes > MB ? `${(bytes / MB).toFixed(1)} MB` : `${Math.max(1, Math.round(bytes / 1024))} KB`;

/** One person can have a design open twice. */
export const isOwnWindow = (lock: EditLock | null): boolean => {
  const { name, email } = user();
  return !!lock?.device && lock.device === A.share.device && lock.name === name && lock.email === email;
};

export const holderName = (lock: EditLock | null): string =>
  isOwnWindow(lock) ? 'Your other window' : lock?.name || 'Someone';

export const onDevice = (lock: EditLock | null): string =>
  lock?.device && !isOwnWindow(lock) ? ` on ${lock.device}` : '';
