// The command table. Each family of commands adds its own entries; the order of adding is the
// order of the search list.
import { ownIcon } from '../../ui/icon';
import type { CommandDef } from './types';

export const CMDS = new Map<string, CommandDef>();

export function addCommands(defs: Record<string, CommandDef>): void {
  for (const [id, def] of Object.entries(defs)) {
    CMDS.set(id, { ...def, icon: ownIcon(id, def.icon ?? id) });
  }
}
