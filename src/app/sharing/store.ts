// The way to the host's store of locks and saves.
import type { ShareAnswer, ShareFields, ShareOp, ShareRequest } from '../../../contract/share';

export const shareOn = (): boolean => !!globalThis.kelderonHost?.share;

/** Rejects with the host's reason when the request could not be carried out. */
export async function askStore<Op extends ShareOp>(
  op: Op,
  fields: ShareFields<Op>,
): Promise<ShareAnswer<Op>> {
  const answer = await kelderonHost!.share({ op, ...fields } as ShareRequest);
  if ('error' in answer) throw new Error(answer.error);
  return answer as ShareAnswer<Op>;
}

/** For what is asked again soon, or only informs: a failure is no answer. */
export const tryStore = <Op extends ShareOp>(
  op: Op,
  fields: ShareFields<Op>,
): Promise<ShareAnswer<Op> | null> =>
  askStore(op, fields).catch(error => {
    console.warn(`The shared folder gave no answer to "${op}":`, error);
    return null;
  });
