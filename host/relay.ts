// Hands automation calls to the page of the first window and waits for its answers.
import type { ApiCallReply } from '../contract/bridge';
import { type Handlers, push } from './bridge';
import { stopWork } from './freeze';
import type { ShellWindow } from './shell/window';

export type RelayAnswer = { result?: any; error?: string | null };

const START_MS = 90_000;
const CALL_MS = 120_000;
const FRAME_MS = 4_000;

/** Other windows take no calls: a script would change a design that it was not meant for. */
const CLOSED =
  'The window that takes calls from outside was closed. Close the others too and start Kelderon again.';

let first: ShellWindow | undefined;
const CRASHED =
  'The window of Kelderon has crashed. Load it again there, or start Kelderon again: it then says what File › Recover Documents holds of the work.';

/** Why nobody can answer: the window is closed, or stands there without its page. */
let gone: string | undefined;
let last = 0;
const waiting = new Map<number, (answer: RelayAnswer) => void>();

function answerAll(error: string): void {
  for (const settle of [...waiting.values()]) settle({ error });
}

const STARTED_OVER =
  'The window of Kelderon hung, and was loaded anew with its design. Look at the design, then call again.';

/** Open once the page listens; a page that loads closes it again. */
const gate = { open: false, queue: [] as (() => void)[] };
function openGate() {
  gate.open = true;
  release();
}
/** Lets go of those who wait for the page. */
function release() {
  for (const go of gate.queue.splice(0)) go();
}

/** The window that takes automation calls. */
export function relayTo(window: ShellWindow) {
  first = window;
  gone = undefined;
  window.on('closed', () => {
    gone = CLOSED;
    answerAll(CLOSED);
  });
  window.on('crashed', () => {
    gone = CRASHED;
    answerAll(CRASHED);
    release();
  });
  window.on('startedOver', () => answerAll(STARTED_OVER));
  let listened = false;
  window.on('loading', () => {
    gone = undefined;
    listened ||= gate.open;
    gate.open = false;
  });
  // A load that was given up leaves the page that was listening.
  window.on('stayed', () => listened && openGate());
  window.on('loaded', () => {
    listened = false;
  });
}

export async function askRenderer(kind: string, payload: object, timeoutMs = CALL_MS): Promise<RelayAnswer> {
  const listens = gone ? false : await pageListens();
  if (gone) return { error: gone };
  if (!listens) return { error: 'Kelderon is still starting up. Try again in a moment.' };
  const id = ++last;
  return new Promise(resolve => {
    const settle = (answer: RelayAnswer) => {
      clearTimeout(timer);
      waiting.delete(id);
      resolve(answer);
    };
    const timer = setTimeout(async () => {
      // Calls take turns, so the oldest is the one at work. A frame is merely hoped for, and an export
      // without a path waits for the user.
      const asks = kind === 'export' && !('path' in payload && payload.path);
      const [oldest] = waiting.keys();
      if (id === oldest && kind !== 'frame' && !asks) await stopWork(first!, 'Timed out');
      settle({ error: 'Timed out' });
    }, timeoutMs);
    waiting.set(id, settle);
    push(first!, 'onApiCall', { id, kind, payload, until: Date.now() + timeoutMs });
  });
}

function pageListens(): Promise<boolean> {
  if (gate.open) return Promise.resolve(true);
  return new Promise(resolve => {
    const timer = setTimeout(() => resolve(false), START_MS);
    gate.queue.push(() => {
      clearTimeout(timer);
      resolve(true);
    });
  });
}

/** The first window as it looks once its camera has come to rest. */
export async function freshCapture(): Promise<Buffer> {
  await askRenderer('frame', {}, FRAME_MS);
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(new Error(gone ?? 'Timed out'));
    if (gone) return giveUp();
    const window = first!.once('crashed', giveUp).once('closed', giveUp);
    const timer = setTimeout(giveUp, CALL_MS);
    const done = () => {
      clearTimeout(timer);
      window.off('crashed', giveUp).off('closed', giveUp);
    };
    window.capture().then(resolve, reject).finally(done);
  });
}

export const relayHandlers = {
  apiReply({ id, result, error }: ApiCallReply) {
    waiting.get(id)?.({ result, error });
  },
  rendererReady(_, from) {
    if (from !== first) return;
    // The page that was there before the load will not answer any more.
    if (!gate.open) answerAll('Timed out');
    openGate();
  },
  capture: async (_, from) => new Uint8Array(await from.capture()),
} satisfies Partial<Handlers>;
