// The command table. Each family of commands adds its own entries.
import type { FeatureRecord, FieldsOf, MadeOf } from '../../engine/kernel/types';
import { ownIcon } from '../../ui/icon';
import type { CommandDef } from './types';

export const CMDS = new Map<string, CommandDef>();

/** What is known of a command before its editor has loaded. */
interface Declared {
  name: string;
  icon: string;
  /** Whose editor adds it. */
  workspace: string;
}
export const DECLARED = new Map<string, Declared>();

export function declareCommand(id: string, declared: Declared): void {
  DECLARED.set(id, { ...declared, icon: ownIcon(id, declared.icon) });
}

export const hasCommand = (id: string): boolean => CMDS.has(id) || DECLARED.has(id);

/** Commands that a manifest has declared take their names and icons from there. */
export function addCommands(defs: Record<string, CommandDef>): void {
  for (const [id, def] of Object.entries(defs)) {
    const { name, icon = id } = DECLARED.get(id) ?? {};
    CMDS.set(id, { name, ...def, icon: ownIcon(id, def.icon ?? icon) });
  }
}

/** Of the commands that make its type, the one that claims the record, else the one that claims none. */
export function makerOf(record: FeatureRecord): [id: string, def: CommandDef] | undefined {
  const makers = [...CMDS].filter(([, def]) => def.feature === record.type);
  return makers.find(([, def]) => def.edits?.(record)) ?? makers.find(([, def]) => !def.edits);
}

/** Checks a definition against the values `V` of its dialog and the type `T` of its feature. */
export const command = <V, T extends string = string>(def: CommandDef<V, T>) => def as unknown as CommandDef;

/** What a builder answers. Written so, a field that the type of feature does not have fails the check. */
export const made = <T extends string>(type: T, fields: NoInfer<FieldsOf<T>>) =>
  ({ type, ...fields }) as MadeOf<T>;
