// How times, sizes and holders are put into words.
import type { EditLock } from '../../../contract/share';

const day = (date: Date): string => `${date.getMonth() + 1}/${date.getDate()}/${date.getFullYear()}`;
const time = (date: Date): string => date.toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' });

export const dayAndTime = (ms: number): string => `${day(new Date(ms))} ${time(new Date(ms))}`;

export const shareWhen = (ms: number): string =>
  day(new Date(ms)) === day(new Date()) ? `Today ${time(new Date(ms))}` : dayAndTime(ms);

const MB = 1024 * 1024;

export const fileSize = (bytes: number): string =>
  bytes > MB ? `${(bytes / MB).toFixed(1)} MB` : `${Math.max(1, Math.round(bytes / 1024))} KB`;

export const onDevice = (lock: EditLock | null): string => (lock?.device ? ` on ${lock.device}` : '');
