// While the board is shown it sees the keys before the window does: whatever is typed is a command.
import { stopJobs } from '../../app/jobs';
import { screenOpen } from '../../app/shell/keys/keys';
import { A } from '../../app/state';
import { menuOpen } from '../../ui/menu';
import { modalOpen } from '../../ui/messages';
import { TOGGLES, toggle } from './bars';
import type { DraftUI } from './command-line';
import { copyClip } from './commands/blocks';
import type { Surface } from './surface';

function withControl(ui: DraftUI, { key, shiftKey, altKey }: KeyboardEvent): boolean {
  const acts: Record<string, () => unknown> = {
    z: () => ui.run(shiftKey ? 'REDO' : 'UNDO'),
    y: () => ui.run('REDO'),
    a: ui.selectAll,
    c: () => copyClip(ui),
    v: () => ui.run('PASTECLIP'),
    1: () => ui.run('PROPERTIES'),
  };
  const act = altKey ? undefined : acts[key.toLowerCase()];
  act?.();
  return !!act;
}

/** True when the key was taken. */
function take(ui: DraftUI, surface: Surface, event: KeyboardEvent): boolean {
  const { input } = surface;
  const { key } = event;
  const typed = input.value;
  const setting = TOGGLES.find(one => one.key === key);
  if ((event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph'))
    return !typed && withControl(ui, event);
  if (setting) toggle(ui, setting);
  else if (key === 'Escape') {
    input.value = '';
    surface.pointer.drop();
    if (!stopJobs()) ui.escape();
  } else if (key === 'Enter' || (key === ' ' && !(typed && ui.wait?.kind === 'string'))) {
    input.value = '';
    surface.focus();
    ui.submit(typed.trim());
  } else if ((key === 'Delete' || key === 'Backspace') && !typed) {
    if (key === 'Delete' && !ui.cmd && ui.selected().length) void ui.run('ERASE');
  } else if (event.target === input) return key === 'Tab';
  else if (key.length === 1 && (!event.altKey || event.ctrlKey)) {
    input.focus({ preventScroll: true });
    input.value += key;
  } else return false;
  return true;
}

export function onKey(ui: DraftUI, surface: Surface, event: KeyboardEvent): void {
  const field = (event.target as Element).closest?.('input, textarea, select, [contenteditable], dialog');
  if ((field && field !== surface.input) || event.isComposing) return;
  if (modalOpen() || menuOpen() || screenOpen() || A.cmd || !take(ui, surface, event)) return;
  event.preventDefault();
  event.stopPropagation();
}
