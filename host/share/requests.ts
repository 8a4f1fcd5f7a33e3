// The store as the windows see it. Each window is a session of its own and holds one lock at most.
import type { ShareAnswer, ShareFailure, ShareFields, ShareOp, ShareRequest } from '../../contract/share';
import { random36 } from '../../src/base/ids';
import type { Handlers } from '../bridge';
import { releases } from '../ending';
import { HOME_DIR } from '../place';
import { readVersion, versions } from './history';
import { acquire, beat, DEVICE, locksIn, readLock, release } from './locks';
import { revOf } from './revision';
import { save } from './save';

/**
 * As much of a window as the store needs: an id for the session name and the two events that end a
 * hold.
 */
interface Window {
  id: string;
  on(event: 'closed' | 'crashed', act: () => void): unknown;
}
interface Holder {
  session: string;
  /** The design whose lock the window holds. */
  file: string | null;
}

const holders = new Map<Window, Holder>();

/**
 * Made at a window's first request. Later requests return early, so the listeners are added once.
 */
function holderOf(window: Window): Holder {
  const known = holders.get(window);
  if (known) return known;
  // The process id must stay in front: isLeftover in locks.ts reads the leading digits, 4120 from
  // 4120-2-x, to see whether that program still runs.
  const holder: Holder = { session: `${process.pid}-${window.id}-${random36(8)}`, file: null };
  holders.set(window, holder);
  // A crash frees the lock but keeps the entry, so a page loaded again goes on under the same
  // session.
  window.on('crashed', () => letGo(holder));
  window.on('closed', () => {
    letGo(holder);
    holders.delete(window);
  });
  return holder;
}

/**
 * Release removes the lock file only while it still names this session, so a lock that someone
 * took over stays.
 */
function letGo(holder: Holder): void {
  if (holder.file) release(holder.file, holder.session);
  holder.file = null;
}

releases.push(() => holders.forEach(letGo));

const ANSWERS: { [Op in ShareOp]: (fields: ShareFields<Op>, holder: Holder) => ShareAnswer<Op> } = {
  open({ file, who, force }, holder) {
    // Another design frees the earlier one first, even if the new lock is then refused. The same
    // design keeps its lock and its since.
    if (holder.file !== file) letGo(holder);
    const answer = acquire(file, who ?? {}, holder.session, force);
    if (answer.ok) holder.file = file;
    return { ...answer, rev: revOf(file), device: DEVICE };
  },
  beat({ file }, holder) {
    if (!file) return { ok: false };
    // Only the design this window holds is renewed; for another one it just learns who has the
    // lock.
    const answer = holder.file === file ? beat(file, holder.session) : { ok: false, lock: readLock(file) };
    return { ...answer, rev: revOf(file) };
  },
  close(_, holder) {
    letGo(holder);
    return { ok: true };
  },
  save: ({ file, data, who, base, force }) =>
    save(file, data, who ?? {}, base, { force, fallback: HOME_DIR }),
  // The path stays on this side; a window asks for a version by its id.
  versions: ({ file }) => ({ ok: true, list: versions(file).map(({ path: _, ...version }) => version) }),
  version: ({ file, id }) => ({ ok: true, text: readVersion(file, id) }),
  locks: ({ dir }, { session }) => ({ ok: true, locks: locksIn(dir, session) }),
};

export function share(request: ShareRequest, from: Window): ShareAnswer | ShareFailure {
  // Own keys only, so an inherited name such as toString is refused, as is a request that is null.
  if (!Object.hasOwn(ANSWERS, request?.op)) return { ok: false, error: 'Unknown request' };
  try {
    return ANSWERS[request.op](request as never, holderOf(from));
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  }
}

export const shareHandlers = { share } satisfies Partial<Handlers>;
