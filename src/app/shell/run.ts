// Every way to start a command ends here: toolbar, menus, keys, the search, the marking menu, scripts.
import { crumb } from '../../ui/errlog';
import { ownIcon } from '../../ui/icon';
import { closeMenus, type MenuEntry, menuHooks } from '../../ui/menu';
import { toast, toastWhile } from '../../ui/messages';
import { openCommand } from '../commands/dialog/open';
import { commandPlace, rememberCommand } from '../commands/last-command';
import { CMDS, DECLARED, hasCommand } from '../commands/table';
import type { CommandDef } from '../commands/types';
import { A } from '../state';
import { withEditor } from '../workspace/editors';
import { keyFor } from './keys/keymap';

/** These run while a sketch or form is open, too. */
export const ANY_MODE = new Set(['scripts', 'measure', 'params', 'properties', 'showall', 'newview']);
/** Space does not repeat these. */
const NOT_REPEATED = new Set([
  'scripts',
  'mselect',
  'showhide',
  'showall',
  'isolate',
  'unisolate',
  'properties',
  'params',
  'finish',
  'finishauto',
  'construction',
  'sk_delete',
  'select',
  'undo',
  'redo',
]);

export function runCommand(id: string): void {
  const def = CMDS.get(id);
  const home = DECLARED.get(id)?.workspace;
  if (!def && home) return void withEditor(home, () => CMDS.has(id) && runCommand(id));
  crumb(`run ${def?.name ?? id}`);
  if (!def) return;
  if (id === 'move' && A.mode === 'sketch') {
    closeMenus();
    A.sketcher.setTool('skmove');
    rememberCommand(id);
    return;
  }
  const refusal = refuse(id, def);
  if (refusal !== null) {
    if (refusal) toastWhile(() => refuse(id, def) === refusal, refusal);
    return;
  }
  closeMenus();
  def.prepare?.();
  if (def.run) {
    const place = commandPlace();
    def.run();
    if (!NOT_REPEATED.has(id)) rememberCommand(id, place);
  } else {
    if (A.mode === 'pickPlane') A.sketcher.cancelPlanePick();
    openCommand(id);
  }
}

/** Why a command does not fit what the user is doing; an empty text is not worth a message. */
function refuse(
  id: string,
  { sketch, form, refusal, anyMode = ANY_MODE.has(id) }: CommandDef,
): string | null {
  const own = refusal?.();
  if (own) return own;
  if (A.mode === 'sketch') return sketch || anyMode ? null : 'Finish the sketch first';
  if (sketch) return A.mode === 'pickPlane' ? 'Select a plane or a flat face to sketch on first' : '';
  if (A.mode === 'form') return form || anyMode ? null : 'Finish the form first (Finish Form)';
  return form ? 'Create Form first' : null;
}

export interface CommandInfo {
  id: string;
  name: string;
  icon: string;
  key: string;
  tip?: string;
  /** What it switches is on. */
  pressed: boolean;
  available: boolean;
}

/** What menus and the toolbar show of a command. */
export function cmdInfo(id: string): CommandInfo {
  const def = CMDS.get(id);
  const known = def ?? DECLARED.get(id);
  return {
    id,
    name: known?.name ?? id,
    icon: known?.icon ?? ownIcon(id, 'box'),
    key: keyFor(id),
    tip: def?.tip,
    pressed: !!def?.pressed?.(),
    available: hasCommand(id),
  };
}

menuHooks.command.fill(id => {
  const info = cmdInfo(id);
  const { name: label, icon, key, available } = info;
  return { label, icon, key, na: !available, run: () => choose(info) };
});

/** A menu entry that runs a command under a label of its own. */
export function entryFor(id: string, label: string, more: MenuEntry = {}): MenuEntry {
  const info = cmdInfo(id);
  return { label, na: !info.available, run: () => choose(info), ...more };
}

/** What a click on a command's button or menu entry does. */
export function choose({ id, name, available }: CommandInfo): void {
  if (available) runCommand(id);
  else toast(`${name} is coming in a later Kelderon update.`);
}
