// The windows whose recovery copy is needed if they end without being closed.
import { random36 } from '../../../base/ids';
import { readJson, writeStore } from '../../shell/store';

/** Each window holds a lock of this name for as long as it lives. */
export const WINDOW_LOCK = `kelderon.window.${random36(8)}`;

const listed = (): string[] => readJson('unsaved') ?? [];
const list = (windows: string[]) => writeStore('unsaved', JSON.stringify(windows));

export function needCopy(): void {
  if (!listed().includes(WINDOW_LOCK)) list([...listed(), WINDOW_LOCK]);
}

/** Once the design is saved or its window closed. */
export function needNoCopy(): void {
  if (listed().includes(WINDOW_LOCK)) list(listed().filter(name => name !== WINDOW_LOCK));
}

/** Whether a window ended without being closed. That is told once. */
export function lostWindow(alive: Set<string | undefined>): boolean {
  const left = listed().filter(name => alive.has(name));
  const lost = left.length < listed().length;
  if (lost) list(left);
  return lost;
}
