// Who has a design open. A lock is advice: it may reach other computers late, and it blocks no write.
import { copyFileSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { basename, dirname, join } from 'node:path';
import type { EditLock, LockAnswer, LockHolder, Person } from '../../contract/share';
import { random36 } from '../../src/base/ids';
import { makeDir } from '../fileout';
import { lockFile, locksFolder, makeStore, namesIn, remove } from './folder';

/** Ten heartbeats: after so long the holder has crashed or lost the folder. */
const STALE_MS = 300_000;

export const DEVICE = computerName();

function computerName(): string {
  try {
    return hostname().slice(0, 80);
  } catch {
    return '';
  }
}

const text = (value: unknown): string => (typeof value === 'string' ? value : '');

/** Other people's programs write these files; what cannot be read is no lock. */
function readLockFile(path: string): EditLock | null {
  try {
    const { file, session, name, email, device, since, beat } = JSON.parse(readFileSync(path, 'utf8'));
    if (!text(session)) return null;
    return {
      app: 'Kelderon',
      file: text(file),
      session,
      name: text(name) || 'Someone',
      email: text(email),
      device: text(device),
      since: Number(since) || 0,
      beat: Number(beat) || 0,
      stale: !(Date.now() - beat <= STALE_MS),
    };
  } catch {
    return null;
  }
}

export const readLock = (file: string): EditLock | null => readLockFile(lockFile(file));

/** False when the folder does not take it. */
function writeLock(file: string, lock: EditLock): boolean {
  const target = lockFile(file);
  const beside = `${target}.${process.pid}.${random36(6)}.tmp`;
  try {
    makeStore(file);
    makeDir(dirname(target));
    writeFileSync(beside, JSON.stringify({ ...lock, stale: undefined }, null, 1));
    try {
      renameSync(beside, target);
    } catch {
      // Some synchronised folders refuse to rename onto a file.
      copyFileSync(beside, target);
    }
    return true;
  } catch {
    return false;
  } finally {
    remove(beside);
  }
}

/** What a crash has left behind: this person's own, of a program on this computer that no longer runs. */
function isLeftover({ device, name, email, session }: EditLock, who: Partial<Person>): boolean {
  if (!device || device !== DEVICE || name !== nameOf(who) || email !== emailOf(who)) return false;
  const pid = Number(/^\d+/.exec(session)?.[0]);
  if (!(pid > 0)) return false;
  try {
    process.kill(pid, 0); // sends nothing
    return false;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ESRCH';
  }
}

const nameOf = (who: Partial<Person>) => (who.name || 'Someone').slice(0, 80);
const emailOf = (who: Partial<Person>) => (who.email ?? '').slice(0, 120);

export function acquire(file: string, who: Partial<Person>, session: string, force = false): LockAnswer {
  const old = readLock(file);
  const other = old && old.session !== session && !isLeftover(old, who) ? old : null;
  if (other && !other.stale && !force) return { ok: false, lock: other };
  const now = Date.now();
  const lock: EditLock = {
    app: 'Kelderon',
    file: basename(file),
    session,
    name: nameOf(who),
    email: emailOf(who),
    device: DEVICE,
    since: old?.session === session ? old.since : now,
    beat: now,
  };
  if (!writeLock(file, lock)) return { ok: true, lock, unwritable: true };
  return { ok: true, lock, tookFrom: other && { name: other.name, stale: !!other.stale } };
}

export function beat(file: string, session: string): LockAnswer {
  const lock = readLock(file);
  if (!lock) return { ok: false, gone: true };
  if (lock.session !== session) return { ok: false, lock };
  writeLock(file, { ...lock, beat: Date.now() });
  return { ok: true };
}

/** Only its holder removes a lock. */
export const release = (file: string, session: string): boolean =>
  readLock(file)?.session === session && remove(lockFile(file));

/** The live locks of a folder, by the file name of the design. */
export function locksIn(dir: string, session: string): Record<string, LockHolder> {
  const folder = locksFolder(dir);
  const locks = namesIn(folder)
    .filter(name => name.endsWith('.json'))
    .flatMap(name => readLockFile(join(folder, name)) ?? [])
    .filter(lock => lock.file && !lock.stale);
  return Object.fromEntries(
    locks.map(({ file, name, email, device, since, session: holder }) => [
      file,
      { name, email, device, since, mine: holder === session },
    ]),
  );
}
