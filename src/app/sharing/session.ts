// The open design among others who may have it open too: its lock, the heartbeat that keeps the lock
// and brings the news, and reloading. Every answer may come after the window has moved on.
import { BEAT_MS, type DiskRevision, type EditLock, type LockAnswer } from '../../../contract/share';
import { isDesignFile } from '../../base/file-names';
import { hook } from '../../base/hook';
import { toast } from '../../ui/messages';
import { designSession, loadDoc } from '../document/file';
import { hasUnsavedWork } from '../document/leave';
import { orSay } from '../document/say';
import { changeCount } from '../document/state';
import type { ShareSession } from '../document/types';
import { provided } from '../shell/actions';
import { user } from '../shell/user';
import { A } from '../state';
import { shareOn, tryStore } from './store';
import { holderName } from './words';

export const drawBar = hook((): void => undefined);

export function shareBar(state: ShareSession['state']): void {
  A.share.state = state;
  drawBar();
}

/** A reload would end an open sketch, form or command, whether it has changed the design yet or not. */
export const workInHand = (): boolean => hasUnsavedWork() || A.mode !== 'model' || !!A.cmd;

/** Takes the lock of the open design, or learns who has it; lets go of the one before. */
export async function attach(force = false): Promise<void> {
  const { share, path } = A;
  const seq = ++share.seq;
  share.base = A.rev?.id ?? null;
  share.ro = null;
  shareBar(null);
  if (share.timer) clearInterval(share.timer);
  share.timer = null;
  if (!shareOn()) return;
  if (!isDesignFile(path)) return void (await tryStore('close', {}));

  const answer = await tryStore('open', { file: path, who: user(), force });
  if (seq !== share.seq) return;
  share.device = answer?.device;
  if (answer && !answer.ok && answer.lock) readOnly(answer.lock, 'ro');
  else if (force && answer?.tookFrom && !answer.tookFrom.stale)
    toast(`You are editing now. ${answer.tookFrom.name} is told within a minute.`);
  // Also without an answer: a newer save must be noticed all the same.
  share.timer = setInterval(shareTick, BEAT_MS);
  if (A.dpTab === 'data') provided('renderDataPanel')?.();
}

function readOnly(holder: EditLock, state: 'ro' | 'taken'): void {
  A.share.ro = holder;
  shareBar(state);
}

export async function shareTick(): Promise<void> {
  const { path: file } = A;
  const { seq, base } = A.share;
  if (!shareOn() || !file) return;
  const answer = await tryStore('beat', { file });
  if (!answer || seq !== A.share.seq) return;
  // A save of this window may have crossed the heartbeat on its way.
  const { rev } = answer;
  const newer = rev?.id && ![base, A.share.base, A.rev?.id].includes(rev.id) ? rev : null;
  if (A.share.ro) await whileReading(A.share.ro, answer, newer);
  else if (answer.gone) await tryStore('open', { file, who: user() });
  else if (!answer.ok && answer.lock) readOnly(answer.lock, 'taken');
  else if (newer) showNewer(newer.by ?? 'Someone');
}

async function whileReading(holder: EditLock, { lock }: LockAnswer, newer: DiskRevision): Promise<void> {
  const free = !lock || lock.stale;
  const saver = newer?.by ?? holder.name;
  const { seq } = A.share;
  if ((free || newer) && !workInHand()) {
    if (await shareReload(workInHand))
      return toast(
        free ? `${holderName(holder)} closed it. You can edit now.` : `${saver} saved. Showing the newest.`,
      );
    if (seq !== A.share.seq) return;
  }
  if (free) shareBar('free');
  else if (newer) showNewer(saver);
  else if (lock.session !== holder.session || A.share.state === 'free') readOnly(lock, 'ro');
}

function showNewer(by: string): void {
  A.share.newerBy = by;
  shareBar('newer');
}

/** True when the design is now what its file holds. What the user begins while the file is read keeps it open. */
export async function shareReload(begun = (): boolean => false): Promise<boolean> {
  const { path } = A;
  if (!path || !globalThis.kelderonHost) return false;
  const [session, changes] = [designSession, changeCount()];
  const reload = async () => {
    const text = await kelderonHost!.readText(path);
    if (session !== designSession || path !== A.path || changes !== changeCount() || begun()) return false;
    loadDoc(text, path);
    return true;
  };
  return !!(await orSay(reload(), 'Could not reload: '));
}
