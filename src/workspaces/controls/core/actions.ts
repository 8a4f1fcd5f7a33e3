// Every command of the workspace goes one road: into the workspace first, then its action.
import { addCommands } from '../../../app/commands/table';
import { showWorkspace } from '../../../app/workspace/switch';
import { currentWorkspace } from '../../../app/workspace/table';

function ctCmd(action: () => unknown): void {
  if (currentWorkspace() !== 'controls') showWorkspace('controls');
  if (currentWorkspace() === 'controls') action();
}

/** By command id; names and icons are in names.ts. `pressed` lights a command's button. */
export function addActions(actions: Record<string, () => unknown>, pressed?: (id: string) => boolean): void {
  for (const [id, action] of Object.entries(actions))
    addCommands({ [id]: { run: () => ctCmd(action), pressed: pressed && (() => pressed(id)) } });
}
