// What rows without an effect must leave alone, whatever is chosen in them.
import { isActing, isIdle, shownPicks, typeNumber, unreadable } from './numbers';
import type { Command, DialogField } from '../types';

const choicesOf = ({ type, options }: DialogField, cmd: Command): unknown[] =>
  type === 'check'
    ? [true, false]
    : ((typeof options === 'function' ? options(cmd) : options) ?? []).map(([value]) => value);

/** Each trouble in a sentence: a row that acts goes or comes, a pick goes into the group, OK has to wait. */
export function idleTroubles(cmd: Command): string[] {
  const acting = () => cmd.fields.filter(field => isActing(field, cmd)).map(({ key }) => key);
  const before = acting().join();
  return cmd.fields
    .filter(field => isIdle(field, cmd.values))
    .flatMap(field => {
      const own = cmd.values[field.key];
      const troubles = choicesOf(field, cmd).flatMap(value => {
        cmd.values[field.key] = value;
        field.onChange?.(value, cmd);
        return acting().join() === before ? [] : [`${field.key} ${value} changes the rows that act`];
      });
      if (field.type === 'number' && typeNumber(cmd, field.key, 'qq')) troubles.push(`${field.key} takes qq`);
      if (unreadable(cmd) === field) troubles.push(`${field.key} holds OK back`);
      if (shownPicks(cmd).includes(field)) troubles.push(`${field.key} takes picks`);
      cmd.values[field.key] = own;
      return troubles;
    });
}
