// The design windows: the first one, which automation talks to, and those that a page opens beside it.
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import { OPERATIONS, type UiZoomState } from '../contract/bridge';
import { type Handlers, push } from './bridge';
import { hostReport } from './errorlog';
import { readTextIn } from './filein';
import { offerStop, rescued } from './freeze';
import { log } from './log';
import { projectDir } from './place';
import { relayTo } from './relay';
import type { Shell } from './shell/shell';
import { userName } from './shell/system';
import type { Receiver, ShellWindow } from './shell/window';

/**
 * Both are set by `createWindow`, which therefore has to run before an extra window is opened or a
 * zoom is set.
 */
let shell: Shell;
let receive: Receiver;
/** The design that waits for a window's page. */
const pendingOpen = new Map<ShellWindow, string>();

/**
 * Built anew for each window, so `receive` and the values are those of the moment it opens.
 */
const page = () => ({
  table: OPERATIONS,
  values: { portable: !!projectDir(), osUser: userName() },
  receive,
});

export async function createWindow(on: Shell, answers: Receiver, headless: boolean) {
  shell = on;
  receive = answers;
  log('createWindow');
  const window = await shell.open({ width: 1600, height: 950 }, page());
  if (!headless) await window.setBounds({ windowState: 'maximized' });
  follow(window);
  followFirst(window);
  relayTo(window);
  // The first two arguments are the runtime and its script. Of the rest, the first that ends in
  // `.kelderon` counts, in upper or lower case.
  const design = process.argv.slice(2).find(arg => /\.kelderon$/i.test(arg));
  // Noted before `load`, so that the path is there when the page asks through `takeOpenFile`.
  if (design) expectDesign(window, resolve(design));
  log('maximized, loading page');
  await window.load();
}

async function openExtraWindow(path: string | null) {
  const window = await shell.open({ width: 1400, height: 880 }, page());
  follow(window);
  if (path) expectDesign(window, path);
  await window.load();
  log('extra window opened', ...(path ? ['for', path] : []));
  return true as const;
}

/**
 * A path where no file exists is not noted, and the page then gets no design from here. The entry
 * goes with the window, so a page that never asks leaves nothing behind.
 */
function expectDesign(window: ShellWindow, path: string) {
  if (existsSync(path)) pendingOpen.set(window, path);
  window.on('closed', () => pendingOpen.delete(window));
}

function follow(window: ShellWindow) {
  // The page is only told that closing is wanted; it can answer with `closeWindow` once its work
  // is dealt with.
  window.on('closeWanted', () => push(window, 'onCloseWanted', undefined));
  offerStop(shell, window);
  window.watch();
}

/**
 * Only the first window gets these: its loading, crashes, freezes and console go to the log, and
 * its size is pushed to the page.
 */
function followFirst(window: ShellWindow) {
  window.on('loaded', () => {
    log('page loaded');
    void sayResized(window);
  });
  window.on('failed', (reason, address) => log('PAGE FAILED TO LOAD', reason, address));
  window.on('crashed', (reason, code) => {
    log('RENDERER GONE', { reason, code });
    hostReport('crash', `The Kelderon window crashed (${reason}, exit code ${code})`);
  });
  window.on('frozen', () => {
    log('RENDERER NOT RESPONDING');
    hostReport('freeze', 'Kelderon stopped responding (Windows would show "Not Responding")');
  });
  window.on('responsive', () => log('renderer responsive again'));
  window.on('console', (level, text, source, line) => {
    if (level === 'error' || /uncaught|failed|exception/i.test(text))
      log(`page ${level}:`, text, `${source}:${line}`);
  });
  // Each event restarts the 60 ms wait, so dragging an edge leads to one push after the last event
  // rather than to dozens.
  let burst: NodeJS.Timeout;
  window.on('resized', () => {
    clearTimeout(burst);
    burst = setTimeout(() => void sayResized(window), 60);
  });
  // Closing the first window starts closing all the others.
  window.on('closed', closeNext);
}

/** One after the other, since each may ask about its unsaved work. Who keeps one keeps the rest. */
function closeNext() {
  const [next] = shell.windows;
  if (!next) return void shell.quit(); // some systems keep a browser without windows
  // Registered before `close` so that the event cannot be missed. If the user keeps that window,
  // the event does not come and the chain rests until the window does close.
  next.once('closed', closeNext);
  next.close().catch(error => log('could not close', error));
}

async function sayResized(window: ShellWindow) {
  // The delayed call may arrive after the window has gone.
  if (window.closed) return;
  const { w, h } = await window.content();
  push(window, 'onResize', { w, h });
}

/** The size at which toolbars and panels, which need about 1600 points, fit a screen. */
const fittingZoom = (width: number) => Math.min(1, Math.max(0.75, Math.round((width / 1600) * 20) / 20));

async function uiZoom(value: unknown, from: ShellWindow): Promise<UiZoomState> {
  // If the display cannot be read, a width of 1920 is assumed, which gives an automatic zoom of 1.
  const { width: screen, scale } = await from.display().catch(() => ({ width: 1920, scale: 1 }));
  // Steps of 0.05 between 0.75 and 1: a width of 1366 gives 17.075, rounded to 17, and so 0.85;
  // 1920 would give 1.2 and is held at 1.
  const auto = fittingZoom(screen);
  // No value means automatic. Text that is no number, and zero, count as 1.
  const wanted = value === 'auto' || value == null ? auto : Number(value) || 1;
  // Holds a chosen zoom between 0.6 and 1.6, so a wish for 3 gives 1.6.
  const factor = Math.min(1.6, Math.max(0.6, wanted));
  try {
    const { zoom } = await from.content();
    // A difference of up to 0.005 counts as already set, which leaves room for rounding in the
    // reported zoom.
    if (Math.abs(zoom - factor) > 0.005) await shell.setZoom(factor);
  } catch (error) {
    log('could not set the zoom', error);
  }
  // The factor is answered even when setting it failed; that failure is only logged.
  return { factor, auto, screen, scale };
}

export const windowHandlers = {
  openWindow: path => openExtraWindow(path ? String(path) : null),
  // A rescued design goes before a file that waits to be opened. Each is removed as it is handed
  // over, so a page that loads again does not receive the same one twice.
  takeOpenFile(_, from) {
    // Fetched before `delete`, which tells only whether there was an entry.
    const design = rescued.get(from);
    if (rescued.delete(from)) return design!;
    const path = pendingOpen.get(from);
    pendingOpen.delete(from);
    // The file is read when the page asks, not when the path was noted, so the text is current.
    return path ? { path, text: readTextIn(path) } : null;
  },
  uiZoom,
  afterStop: (inOrder, from) => void from.emit('afterStop', inOrder),
  closeWindow: (_, from) => from.close(),
} satisfies Partial<Handlers>;
