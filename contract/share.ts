// What a page asks of the store in a shared project folder, and what the store answers.

/** Stamped on every save, so that two people who share a folder notice each other's work. */
export interface RevisionStamp {
  id: string;
  n: number;
  by?: string;
  at: number;
}
/** What a file on disk says of its last save; null when it carries no stamp. */
export type DiskRevision = (Partial<RevisionStamp> & { missing?: true; unreadable?: true }) | null;

export interface Person {
  name: string;
  email: string;
}

/** Who holds a design open. Times are milliseconds since 1970. */
export interface EditLock extends Person {
  app: 'Kelderon';
  file: string;
  session: string;
  device: string;
  since: number;
  beat: number;
  /** Worked out when the lock is read; never written. */
  stale?: boolean;
}
export type LockHolder = Pick<EditLock, 'name' | 'email' | 'device' | 'since'> & { mine: boolean };

/** One kept save. */
export interface HistoryVersion {
  id: string;
  by: string;
  at: number;
  size: number;
}

export interface LockAnswer {
  ok: boolean;
  lock?: EditLock | null;
  tookFrom?: { name: string; stale: boolean } | null;
  /** The folder takes no lock; the window carries on without one. */
  unwritable?: true;
  /** The lock file of this window has vanished. */
  gone?: true;
}

export interface SaveAnswer {
  ok: true;
  path: string;
  version?: string | null;
  /** Written as a copy beside the design, since that is no longer the one the saver opened. */
  conflict?: true;
  theirs?: DiskRevision;
}

/** The fields of each request, and its answer. */
export interface ShareOperations {
  open: [{ file: string; who: Person; force?: boolean }, LockAnswer & { rev: DiskRevision; device: string }];
  beat: [{ file?: string }, LockAnswer & { rev?: DiskRevision }];
  close: [object, { ok: true }];
  /** `base` is the revision that the saver began with; without it nothing is compared. */
  save: [{ file: string; data: string; who: Person; base?: string | null; force?: boolean }, SaveAnswer];
  versions: [{ file: string }, { ok: true; list: HistoryVersion[] }];
  version: [{ file: string; id: string }, { ok: true; text: string }];
  locks: [{ dir: string }, { ok: true; locks: Record<string, LockHolder> }];
}
export type ShareOp = keyof ShareOperations;
export type ShareFields<Op extends ShareOp> = ShareOperations[Op][0];
export type ShareAnswer<Op extends ShareOp = ShareOp> = ShareOperations[Op][1];
export type ShareRequest = { [Op in ShareOp]: { op: Op } & ShareFields<Op> }[ShareOp];
export type ShareFailure = { ok: false; error: string };

/** How often the holder of a lock renews it. */
export const BEAT_MS = 30_000;
/** How many saves of a design the history holds. */
export const KEEP = 30;
