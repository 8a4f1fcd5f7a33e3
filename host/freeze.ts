// The way out of a window that does not answer: Wait or Stop.
import { push } from './bridge';
import { log } from './log';
import type { Shell } from './shell/shell';
import type { ShellWindow } from './shell/window';

/** Breaks off what the page is computing, and has it put itself in order. */
export async function stopWork(window: ShellWindow, reason: string): Promise<void> {
  const brokenOff = await window.breakOff();
  log('work stopped:', reason, brokenOff ? '(broken off)' : '(it was waiting)');
  push(window, 'onStopped', { reason, brokenOff });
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
