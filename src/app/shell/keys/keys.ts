// The one key handler of the page. The order of its steps is what makes the keys reliable: what is
// typed into a field stays there, then the editor on show, then Escape and the keys of the window,
// and the table of shortcuts last.
import { hook } from '../../../base/hook';
import { closeMenus, menuOpen } from '../../../ui/menu';
import { closeModal, modalOpen } from '../../../ui/messages';
import { closeCommand } from '../../commands/dialog/open';
import { lastCommand } from '../../commands/last-command';
import { newDesign, openDoc, saveDesign } from '../../document/commands';
import { deleteFeature } from '../../document/features';
import { finishCommand } from '../../document/hooks';
import { mayLeave, reloadPage } from '../../document/leave';
import { redo, undo } from '../../document/undo';
import { deleteSelection, toggleVisSelected } from '../../selection/bodies';
import { select } from '../../selection/select';
import { A } from '../../state';
import { computeAll } from '../../timeline/menus';
import { provided } from '../actions';
import { uiSize, uiSizeStep } from '../interface-size';
import { keyMatch, keyPlace, keysNow } from './keymap';
import { setNavOverride } from '../bars/nav-drag';
import { runCommand } from '../run';
import { closeSearch, openSearch, searchOpen } from './search';
import { type Layout, saveUi } from '../state';
import { fitView, toggleFullScreen, uiToggle } from '../bars/view-settings';
import { stopJobs } from '../../jobs';
import { setWorkspace } from '../../workspace/switch';
import { currentWorkspace, editorNow, manifestNow, workspaceRing } from '../../workspace/table';

/** A screen that covers the window keeps the keys for itself. */
export const screenOpen = hook(() => false);

/** Delete is for a chip only as long as nothing else is clicked. */
let lastPressed: Element | null = null;
/** The button that has the focus because it was clicked. To Chromium, any key makes its focus a visible one. */
let clicked: Element | null = null;

export function bindKeys(): void {
  addEventListener(
    'pointerdown',
    ({ target }) => {
      lastPressed = target as Element;
      clicked = buttonAt(lastPressed);
    },
    true,
  );
  addEventListener('focusin', ({ target }) => target !== clicked && (clicked = null), true);
  for (const type of ['pointerdown', 'keydown']) addEventListener(type, finishCommand, true);
  addEventListener('keydown', event => {
    if (event.defaultPrevented || event.isComposing) return;
    if ((event.ctrlKey || event.metaKey ? withControl : plain)(event)) event.preventDefault();
  });
  // Before any window or field: the status line promises it.
  addEventListener('keydown', stopByEscape, true);
}

function stopByEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.isComposing || menuOpen() || !stopJobs()) return;
  event.preventDefault();
  event.stopPropagation();
}

/** A field that Enter has just closed with its dialog takes no more text: the next key is a command's. */
const typing = ({ target }: KeyboardEvent): boolean =>
  target instanceof HTMLElement &&
  target.isConnected &&
  (target.isContentEditable ||
    target.matches('input:not([type=checkbox], [type=radio], [type=range]), textarea, select'));

/** A list takes letters, but none with Control: the browser's undo would go on to the text typed last, wherever. */
const onList = ({ target }: KeyboardEvent) => !A.cmd && target instanceof HTMLSelectElement;

/** A window or a screen lies over the design, and the keys with it. */
const covered = () => modalOpen() || screenOpen();

// ---------- with Control

const PANEL_KEYS: Record<string, keyof Layout> = {
  V: 'cube',
  B: 'browser',
  A: 'comments',
  N: 'navbar',
  P: 'data',
};

/** True when the key was taken. */
function withControl(event: KeyboardEvent): boolean {
  if (zoomKey(event)) return true;
  if (modalOpen()) return browserKey(event);
  // New, Open and Save need no view of the design.
  if (screenOpen()) return fileKey(event, false) || browserKey(event);
  const free = !typing(event) || onList(event);
  if (event.altKey && free && layoutKey(keyPlace(event))) return true;
  if (free && (event.key === '[' || event.key === ']')) {
    nextWorkspace(event.key === ']' ? 1 : -1);
    return true;
  }
  if (free && !A.cmd && editorNow()?.onControlKey?.(event)) return true;
  if (free && !A.cmd && manifestNow()?.controlKeys && keyDispatch(event)) return true;
  return fileKey(event, free) || browserKey(event);
}

/** What the browser would do with them (save the page, print it, search it) has no place here. */
const browserKey = ({ altKey, key }: KeyboardEvent) => !altKey && /^[sonfghjpu]$/i.test(key);

function zoomKey({ altKey, key }: KeyboardEvent): boolean {
  if (altKey || A.cmd || !globalThis.kelderonHost?.uiZoom || !/^[=+\-_0]$/.test(key)) return false;
  if (key === '0') uiSize('auto', false);
  else uiSizeStep(key === '-' || key === '_' ? -1 : 1);
  return true;
}

function layoutKey(key: string): boolean {
  if (PANEL_KEYS[key]) uiToggle(PANEL_KEYS[key]);
  else if (key === 'C') runCommand('scripts');
  else if (key === 'R') resetLayout();
  else return false;
  return true;
}

/** All panels back, in their places. */
export async function resetLayout(): Promise<void> {
  if (!(await mayLeave('The window loads anew.'))) return;
  for (const key of Object.keys(A.ui) as (keyof Layout)[]) A.ui[key] = true;
  saveUi(A.ui);
  reloadPage();
}

function nextWorkspace(step: 1 | -1): void {
  const ring = workspaceRing();
  if (ring.length < 2) return;
  const at = ring.indexOf(currentWorkspace());
  // From a workspace outside the ring, forward leads to design and back to the one before the last.
  const next = at < 0 ? (step > 0 ? 0 : ring.length - 2) : at + step;
  setWorkspace(ring[(next + ring.length) % ring.length]);
}

function fileKey(event: KeyboardEvent, free: boolean): boolean {
  const { shiftKey, altKey } = event;
  if (altKey) return false;
  const act: Record<string, (() => void) | false> = {
    z: free && (shiftKey ? redo : undo),
    y: free && redo,
    s: () => saveDesign(shiftKey),
    o: openDoc,
    n: newDesign,
    b: free && computeAll,
    f: shiftKey && toggleFullScreen,
    a: free && selectAll,
  };
  const run = act[event.key.toLowerCase()];
  if (run) run();
  return !!run;
}

function selectAll(): void {
  if (A.mode === 'sketch') return;
  select(
    A.result.bodies
      .filter(body => !A.hidden.bodies.has(body.key))
      .map(body => ({ kind: 'body', body: body.key })),
  );
}

// ---------- without Control

function plain(event: KeyboardEvent): boolean {
  const free = !typing(event);
  const onView = free && !A.cmd && !covered();
  if (onView && editorNow()?.onKey?.(event)) return true;
  if (event.key === 'Escape') return onEscape(free);
  if (!free || covered()) return false;
  if (/^(Tab|Enter)$/.test(event.key) && A.mode === 'sketch' && A.sketcher.onKey(event)) return true;
  const pressed = pressedBy(event);
  if (pressed && pressed !== clicked && !(event.key === 'Enter' && isHeading(pressed))) return false;
  if (event.key === 'Tab') return stayInView(event);
  if (event.key === 'Enter' && A.cmd) closeCommand(true);
  else if (event.key === 'F6') fitView();
  else if (event.key === ' ' && A.spaceRepeat !== false && !A.cmd) {
    const last = lastCommand();
    if (last) runCommand(last);
  } else if (A.mode === 'sketch' && A.sketcher.onKey(event)) return true;
  else if (event.key === 'Delete' || event.key === 'Backspace') remove();
  else return letterKey(event) || !!pressed;
  return true;
}

const buttonAt = (target: Element): Element | null => target.closest('button, a[href], summary');

/** The button that Enter and Space would press: the one with the focus. One that was clicked is not meant. */
const pressedBy = ({ key, target }: KeyboardEvent): Element | null =>
  (key === 'Enter' || key === ' ') && target instanceof Element ? buttonAt(target) : null;

/** Where Tab ends after the last value, Enter is the dialog's OK. Space opens the group. */
const isHeading = (button: Element): boolean => button.matches('#dialog .group');

/** Tab leads from the view into the open dialog, and nowhere while a tool waits for the pointer. */
function stayInView({ target }: KeyboardEvent): boolean {
  const from = target as Element;
  if ((from !== clicked && from !== document.body) || from.closest('#dialog')) return false;
  const field = A.cmd && document.querySelector<HTMLElement>('#dialog :is(input, select):enabled');
  field?.focus();
  return !!field || toolWaits();
}

function toolWaits(): boolean {
  if (A.mode === 'sketch') return A.sketcher.tool !== 'select';
  return A.mode === 'pickPlane' || !!editorNow()?.toolWaits?.();
}

function onEscape(free: boolean): boolean {
  if (searchOpen()) closeSearch();
  else if (modalOpen()) closeModal();
  else if (screenOpen() && menuOpen()) closeMenus();
  else if (screenOpen() || (!free && provided('scriptsOpen')?.())) return false;
  else if (menuOpen()) closeMenus();
  else {
    closeMenus();
    stepBack();
  }
  return true;
}

/** Ends the innermost thing that is going on. */
function stepBack(): void {
  if (A.pickOrbit) A.pickOrbit = false;
  else if (A.cmd) closeCommand(false);
  else if (A.mode === 'sketch') A.sketcher.escape();
  else if (A.mode === 'pickPlane') A.sketcher.cancelPlanePick();
  else if (A.viewer?.navOverride) setNavOverride(null);
  else if (!editorNow()?.escape?.()) select([]);
}

function remove(): void {
  if (A.mode === 'sketch') A.sketcher.deleteSelected();
  else if (editorNow()?.remove) editorNow()!.remove!();
  else if (A.tlSel && !A.tlSel2 && !A.cmd && lastPressed?.closest('.chip[aria-pressed=true]'))
    deleteFeature(A.tlSel);
  else deleteSelection();
}

function letterKey(event: KeyboardEvent): boolean {
  const { altKey, shiftKey } = event;
  const key = keyPlace(event);
  if (shiftKey && !altKey && key === 'S') runCommand('scripts');
  else if (shiftKey && key === 'F' && A.mode !== 'sketch' && currentWorkspace() === 'design')
    runCommand('meshgroups');
  else if (keyDispatch(event)) return true;
  else if (key === 'S' && !shiftKey && !altKey) openSearch();
  else return false;
  return true;
}

// ---------- the table of shortcuts

function keyDispatch(event: KeyboardEvent): boolean {
  const found = Object.entries(keysNow()).find(([, key]) => keyMatch(event, key));
  if (!found) return false;
  event.preventDefault();
  keyRun(found[0]);
  return true;
}

/** Four of them are no commands to repeat or refuse. */
const DIRECT: Record<string, () => void> = {
  computeall: computeAll,
  showhide: toggleVisSelected,
  delete: deleteSelection,
  sk_delete: () => A.sketcher.deleteSelected(),
};

function keyRun(id: string): void {
  if (Object.hasOwn(DIRECT, id)) DIRECT[id]();
  else runCommand(id);
}
