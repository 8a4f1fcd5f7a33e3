// The windows whose design is not saved, so that the next start can say what became of their work if
// they end without being closed. They are kept in the page's database: its plain store reaches the disk up
// to a minute late, and after a power cut would tell of work that is long saved.
import { random36 } from '../../../base/ids';

/** Each window holds a lock of this name for as long as it lives. */
export const WINDOW_LOCK = `kelderon.window.${random36(8)}`;

export interface UnsavedWindow {
  window: string;
  /** Of its design. */
  name: string;
  /** When it was first changed after it was opened or saved, in milliseconds since 1970. */
  since: number;
}

const STORE = 'unsaved';
let db: IDBDatabase | undefined;
let own: UnsavedWindow | null = null;

/** The design of this window has changes that are not saved. */
export function unsavedHere(name: string): void {
  if (own?.name === name) return;
  own = { window: WINDOW_LOCK, name, since: own?.since ?? Date.now() };
  void keepOwn();
}

/** Its changes are saved, or given up. Resolves when a start after a power cut would know it, too. */
export async function savedHere(): Promise<void> {
  if (!own) return;
  own = null;
  await keepOwn();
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

/** The windows that ended without being closed. Each is told once. */
export async function lostWindows(alive: Set<string | undefined>): Promise<UnsavedWindow[]> {
  const request = indexedDB.open('kelderon.windows', 1);
  request.onupgradeneeded = () => request.result.createObjectStore(STORE, { keyPath: 'window' });
  db = await answerOf(request);
  if (own) void keepOwn();
  const store = db.transaction(STORE, 'readwrite').objectStore(STORE);
  const all: UnsavedWindow[] = await answerOf(store.getAll());
  const ended = all.filter(({ window }) => !alive.has(window));
  for (const { window } of ended) store.delete(window);
  return ended;
}

const answerOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
