// Copies of work that is not saved yet, one for each design that was open in a window. They lie in the
// page's database, since its plain store holds less than one imported file.
import { report } from '../../ui/errlog';
import { toast } from '../../ui/messages';
import { A } from '../state';
import { designSession, docJSON } from './file';
import { hasUnsavedWork } from './leave';

export interface RecoveryEntry {
  session: string;
  name: string;
  /** Milliseconds since 1970. */
  t: number;
  doc: string;
}

const KEPT = 10;
const STORE = 'copies';
let told = false;

let timer: ReturnType<typeof setInterval> | undefined;

/** Begins to keep copies; called again, it changes how often. */
export function startAutosave(minutes = 5): void {
  clearInterval(timer);
  timer = setInterval(autosaveTick, minutes * 60_000);
}

/** One step of the autosave timer. */
export async function autosaveTick(): Promise<void> {
  if (!hasUnsavedWork()) return;
  try {
    const entry: RecoveryEntry = { session: designSession, name: A.docName, t: Date.now(), doc: docJSON() };
    await inStore('readwrite', store => store.put(entry));
    const old = (await copies()).slice(0, -KEPT);
    for (const { session } of old) await inStore('readwrite', store => store.delete(session));
  } catch (error) {
    report('recovery', error);
    if (!told) toast('Kelderon could not keep a recovery copy of your work. Save it to be safe.', 'err');
    told = true;
  }
}

/** Every copy, oldest first. */
export async function copies(): Promise<RecoveryEntry[]> {
  const all = await inStore<RecoveryEntry[]>('readonly', store => store.getAll());
  return all.sort((a, b) => a.t - b.t);
}

async function inStore<T>(mode: IDBTransactionMode, run: (store: IDBObjectStore) => IDBRequest): Promise<T> {
  const db = await openStore();
  try {
    const transaction = db.transaction(STORE, mode);
    const request = run(transaction.objectStore(STORE));
    return await new Promise<T>((resolve, reject) => {
      transaction.oncomplete = () => resolve(request.result);
      transaction.onabort = () => reject(transaction.error);
    });
  } finally {
    db.close();
  }
}

const openStore = (): Promise<IDBDatabase> =>
  new Promise((resolve, reject) => {
    const request = indexedDB.open('kelderon.recover', 1);
    request.onupgradeneeded = () => request.result.createObjectStore(STORE, { keyPath: 'session' });
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
