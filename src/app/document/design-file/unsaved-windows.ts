// The windows whose design is not saved, so that the next start can say what became of their work if
// they end without being closed.
import { isRecord } from '../../../base/checks';
import { random36 } from '../../../base/ids';
import { readJson, writeStore } from '../../shell/store';

/** Each window holds a lock of this name for as long as it lives. */
export const WINDOW_LOCK = `kelderon.window.${random36(8)}`;

export interface UnsavedWindow {
  window: string;
  /** Of its design. */
  name: string;
  /** When it was first changed after it was opened or saved, in milliseconds since 1970. */
  since: number;
}

const isEntry = (one: unknown): one is UnsavedWindow => isRecord(one) && typeof one.window === 'string';
const listed = (): UnsavedWindow[] => {
  const list = readJson('unsaved');
  return Array.isArray(list) ? list.filter(isEntry) : [];
};
const list = (windows: UnsavedWindow[]) => writeStore('unsaved', JSON.stringify(windows));
const isOwn = ({ window }: UnsavedWindow) => window === WINDOW_LOCK;

/** The design of this window has changes that are not saved. */
export function unsavedHere(name: string): void {
  const windows = listed();
  const known = windows.find(isOwn);
  if (known?.name === name) return;
  const own = { window: WINDOW_LOCK, name, since: known?.since ?? Date.now() };
  list([...windows.filter(one => !isOwn(one)), own]);
}

/** Once the design is saved or its window closed. */
export function savedHere(): void {
  const windows = listed();
  if (windows.some(isOwn)) list(windows.filter(one => !isOwn(one)));
}

/** The windows that ended without being closed. Each is told once. */
export function lostWindows(alive: Set<string | undefined>): UnsavedWindow[] {
  const windows = listed();
  const lost = windows.filter(({ window }) => !alive.has(window));
  if (lost.length) list(windows.filter(one => !lost.includes(one)));
  return lost;
}
