// The windows whose design is not saved, so that the next start can say what became of their work if
// they end without being closed. They are kept in the page's database: its plain store reaches the disk up
// to a minute late, and after a power cut would tell of work that is long saved.
import { random36 } from '../../../base/ids';
import { report } from '../../../ui/errlog';

/** Each window holds a lock of this name for as long as it lives. */
export const WINDOW_LOCK = `kelderon.window.${random36(8)}`;

export interface UnsavedWindow {
  window: string;
  /** Of its design. */
  name: string;
  /** When it was first changed after it was opened or saved, in milliseconds since 1970. */
  since: number;
  /** The host has a copy of it, and whoever takes that tells of it. */
  left?: boolean;
}

const STORE = 'unsaved';
let db: IDBDatabase | undefined;
let own: UnsavedWindow | null = null;

/** The design of this window has changes that are not saved. */
export function unsavedHere(name: string): void {
  if (own?.name === name) return;
  own = { since: Date.now(), ...own, window: WINDOW_LOCK, name };
  void keepOwn();
}

/** Its changes are saved, or given up. Resolves when a start after a power cut would know it, too. */
export async function savedHere(): Promise<void> {
  if (!own) return;
  own = null;
  await Promise.all([keepOwn(), takeCopyBack()]);
}

/** Leaves a copy of the changes for the next start, which may be unable to read the database of this program. */
export async function leaveCopy(copy: object): Promise<void> {
  const host = globalThis.kelderonHost;
  if (!host || !own) return;
  await host.leaveCopy({ window: WINDOW_LOCK, copy });
  // Saved meanwhile.
  if (!own) return takeCopyBack();
  own.left = true;
  await keepOwn();
}

async function takeCopyBack(): Promise<void> {
  try {
    await globalThis.kelderonHost?.leaveCopy({ window: WINDOW_LOCK });
  } catch (error) {
    report('recovery', error);
  }
}

/** Sent at once: what was changed is built next, and that may hang or crash the window. */
function keepOwn(): Promise<unknown> | undefined {
  const transaction = db?.transaction(STORE, 'readwrite', { durability: 'strict' });
  const store = transaction?.objectStore(STORE);
  if (own) store?.put(own);
  else store?.delete(WINDOW_LOCK);
  transaction?.commit();
  return transaction && new Promise(done => (transaction.oncomplete = transaction.onabort = done));
}

/** The windows that ended without being closed, and left no copy with the host. Each is told once. */
export async function lostWindows(alive: Set<string | undefined>): Promise<UnsavedWindow[]> {
  const request = indexedDB.open('kelderon.windows', 1);
  request.onupgradeneeded = () => request.result.createObjectStore(STORE, { keyPath: 'window' });
  db = await answerOf(request);
  if (own) void keepOwn();
  const store = db.transaction(STORE, 'readwrite').objectStore(STORE);
  const all: UnsavedWindow[] = await answerOf(store.getAll());
  const ended = all.filter(({ window }) => !alive.has(window));
  for (const { window } of ended) store.delete(window);
  return ended.filter(({ left }) => !left);
}

const answerOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
