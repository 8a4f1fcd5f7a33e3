// Scripts, and calls that replace or write the design, go one after the other: they share one design and
// one interpreter. A Stop answers the one that is at work, which may never come back itself.
import { kernelSettled, whenStopped } from '../app/document/fresh-kernel';
import { finishCommand } from '../app/document/hooks';
import { Queue } from '../base/queue';
import { cancelFileDialog, fileDialogOpened, openFileDialog } from '../ui/filedialog';

export class Stopped extends Error {}

type Work<T> = (stop: AbortSignal) => T | Promise<T>;

const atWork = new Set<AbortController>();
const turns = new Queue();
/** Work in the middle of a call that may open a file dialog. */
const asking = new Set<AbortSignal>();
/** Whose file dialog is open; nobody's when the user opened it, which concerns no script. */
let asker: AbortSignal | undefined;

export async function mayAsk<T>(stop: AbortSignal, answer: T | Promise<T>): Promise<T> {
  asking.add(stop);
  try {
    return await answer;
  } finally {
    asking.delete(stop);
  }
}

/** Rejects with `Stopped` when all work is stopped, or this alone by `cancel`. */
export async function stoppable<T>(work: Work<T>, cancel?: AbortSignal): Promise<T> {
  await kernelSettled();
  if (cancel?.aborted) throw new Stopped('Stopped');
  const own = new AbortController();
  const { signal } = own;
  const stopping = new Promise<never>((_, reject) =>
    signal.addEventListener('abort', () => reject(signal.reason)),
  );
  const giveUp = () => own.abort(new Stopped('Stopped'));
  cancel?.addEventListener('abort', giveUp);
  atWork.add(own);
  try {
    // Begun a moment later: a function that is broken off never goes on, and this one has to.
    const begun = Promise.resolve(signal).then(stop => {
      finishCommand();
      return work(stop);
    });
    return await Promise.race([stopping, begun]);
  } finally {
    cancel?.removeEventListener('abort', giveUp);
    atWork.delete(own);
    asking.delete(signal);
    await kernelSettled();
  }
}

/** Whose turn has not come; each is told when the one at work begins to wait for the user. */
const inLine = new Set<(why: string) => void>();
let atTurn: AbortSignal | undefined;

const waitsFor = (title: string) =>
  `The window is asking its user ("${title}"), and what is at work waits for the answer. Answer there, then call again`;

/** Work whose turn comes after `until` is not begun: its caller has given up. */
export function takeTurn<T>(work: Work<T>, until = Infinity, cancel?: AbortSignal): Promise<T> {
  const title = atTurn && atTurn === asker && openFileDialog();
  if (title) return Promise.reject(new Stopped(waitsFor(title)));
  return new Promise((resolve, reject) => {
    const giveUp = (why: string) => {
      inLine.delete(giveUp);
      reject(new Stopped(why));
    };
    inLine.add(giveUp);
    const begin = async () => {
      if (!inLine.delete(giveUp)) return;
      if (Date.now() > until) throw new Stopped('Timed out');
      const atWork = (stop: AbortSignal) => {
        atTurn = stop;
        return work(stop);
      };
      try {
        resolve(await stoppable(atWork, cancel));
      } finally {
        atTurn = undefined;
      }
    };
    turns.add(begin).catch(reject);
  });
}

/** Without a display nobody could answer a dialog that a script opens. */
const isUnseen = () => globalThis.navigator?.userAgent.includes('Headless');
const NO_WINDOW = 'Name a path: Kelderon runs without a window in which one could be chosen';

fileDialogOpened.push(title => {
  asker = [...asking].at(-1);
  if (!asker) return;
  if (isUnseen()) {
    for (const work of atWork) if (work.signal === asker) work.abort(new Stopped(NO_WINDOW));
    cancelFileDialog();
  } else if (atTurn === asker) for (const giveUp of [...inLine]) giveUp(waitsFor(title));
});

whenStopped.push(why => {
  for (const work of atWork) work.abort(new Stopped(why));
});
