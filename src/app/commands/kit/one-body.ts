// Commands that begin with the one body that they work on.
import type { FieldsOf } from '../../../engine/kernel/types';
import type { SelectionItem } from '../../selection/types';
import { command, made } from '../table';
import type { CommandDef, Edited, FieldOf } from '../types';
import { bodiesFor, pickedBody, storedBody } from './picks';
import { pickOne } from './rows';

type WithBody<V> = V & { body: SelectionItem[] };

/** Label and hint of the body's field, and what is said while it is empty. */
export type BodyTexts = [label: string, hint: string, missing: string];

/** What such a command has beside its body. */
interface Settings<V, T extends string> {
  /** Of the record, where that is not the command's. */
  name?: string;
  defaults(record: Edited<T>): V;
  fields: FieldOf<WithBody<NoInfer<V>>>[];
  record(values: NoInfer<V>): FieldsOf<T>;
}

export function oneBodyCommand<T extends string, V extends object>(
  type: T,
  [label, hint, missing]: BodyTexts,
  def: CommandDef<NoInfer<WithBody<V>>, NoInfer<T>>,
  settings?: Settings<V, NoInfer<T>>,
): CommandDef {
  const name = settings?.name ?? def.name;
  return command<WithBody<V>, T>({
    feature: type,
    presel: bodiesFor('body'),
    defaults: record => ({ ...settings?.defaults(record), body: storedBody(record?.body) }) as WithBody<V>,
    fields: () => [
      pickOne('body', label, 'bodies', hint) as FieldOf<WithBody<V>>,
      ...(settings?.fields ?? []),
    ],
    build: v => made(type, { name, body: pickedBody(v, missing), ...settings?.record(v) } as FieldsOf<T>),
    ...def,
  });
}
