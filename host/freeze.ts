// The way out of a window that does not answer: Wait or Stop. A page that hangs again after Stop is loaded anew,
// and gets its design back.
import { setTimeout as wait } from 'node:timers/promises';
import type { WaitingDesign } from '../contract/bridge';
import { push } from './bridge';
import { log } from './log';
import type { Shell } from './shell/shell';
import type { ShellWindow } from './shell/window';

/** No step of a page that puts itself in order takes so long that it is silent for this time. */
const SILENT_MS = 4_000;
/** Until it has started a fresh kernel and drawn a frame, on a slow machine. */
const IN_ORDER_MS = 30_000;

/** The designs of pages that are being loaded anew. */
export const rescued = new WeakMap<ShellWindow, WaitingDesign>();

const stopping = new WeakMap<ShellWindow, Promise<void>>();

/** Breaks off what the page is computing, and has it put itself in order. */
export function stopWork(window: ShellWindow, reason: string): Promise<void> {
  const work = stopping.get(window) ?? stop(window, reason).finally(() => stopping.delete(window));
  stopping.set(window, work);
  return work;
}

async function stop(window: ShellWindow, reason: string): Promise<void> {
  const answer = new Promise<boolean>(resolve => window.once('afterStop', resolve));
  const brokenOff = await window.breakOff(broken => push(window, 'onStopped', { reason, brokenOff: broken }));
  log('work stopped:', reason, brokenOff ? '(broken off)' : '(it was waiting)');
  if (!brokenOff || (await comesBack(window, answer)) || window.closed) return;
  const design = await window.seize('globalThis.kelderonRescue?.() ?? null');
  log('the page hangs again and is loaded anew', design ? 'with its design' : 'without its design');
  if (design) rescued.set(window, design);
  await window.loadAnew();
}

async function comesBack(window: ShellWindow, answer: Promise<boolean>): Promise<boolean> {
  for (let ms = 0; ms < IN_ORDER_MS && !window.closed; ms += 250) {
    const inOrder = await Promise.race([answer, wait(250)]);
    if (inOrder !== undefined) return inOrder;
    if (window.silentMs >= SILENT_MS) return false;
  }
  return false;
}

/** Asks each time that the window has been silent for long enough; a window that answers takes the question back. */
export function offerStop(shell: Shell, window: ShellWindow): void {
  let asking = false;
  window.on('frozen', async () => {
    if (asking) return;
    asking = true;
    try {
      if ((await waitOrStop(shell, window)) === 'Stop' && window.frozen)
        await stopWork(window, 'Stopped by the user');
    } catch (error) {
      log('could not offer to stop', error);
    }
    asking = false;
    window.waitAgain();
  });
}

async function waitOrStop(shell: Shell, window: ShellWindow): Promise<string | null> {
  const { answer, withdraw } = await shell.ask({
    title: 'Kelderon is still working',
    text:
      'This step is taking a long time, and may never end. Stop breaks it off. ' +
      'Your design stays open, and a recovery copy of it is kept.',
    captions: ['Wait', 'Stop'],
    theme: window.theme,
    over: await window.bounds(),
  });
  if (!window.frozen || window.closed) withdraw();
  window.once('responsive', withdraw).once('closed', withdraw);
  return answer.finally(() => window.off('responsive', withdraw).off('closed', withdraw));
}
