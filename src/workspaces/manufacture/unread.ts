// Settings that a script gives, and that its operation does not look at.
import { OP_TYPES, type OpKind, WATERLINES } from '../../engine/cam/kinds';
import { type CamOperation, OP_NUMBERS } from '../../engine/cam/types';
import { isIdle } from '../../app/commands/dialog/numbers';
import { opFields } from './operation-fields';

const rowsOf = (kind: OpKind) => [0, 1, 2, 3, 4].flatMap(tab => opFields(kind, { tab }));

/** They have no row, and yet the path changes a little with them. */
const UNSEEN: Partial<Record<OpKind, string[]>> = {
  ...Object.fromEntries(WATERLINES.map(kind => [kind, ['stepover']])),
  turnthread: ['feedRev'],
  mclearing: ['rampAngle'],
};

/** What a row can be set to, where there is a choice. */
function choicesOf({ key, type, options }: ReturnType<typeof opFields>[number]): [string, unknown][] {
  const values = type === 'check' ? [true] : Array.isArray(options) ? options.map(([value]) => value) : [];
  return values.map(value => [key!, value]);
}

/** What a strategy reads has a row that acts. A setting without a row in any dialog is for scripts alone. */
export function unreadSettings(op: CamOperation, given: string[]): string | undefined {
  const [own, unseen] = [rowsOf(op.type).filter(row => !isIdle(row, op)), UNSEEN[op.type] ?? []];
  const isRead = (key: string, by = op) =>
    own.some(row => row.key === key && (!row.when || row.when(by, undefined as never)));
  const isShown = (key: string) =>
    [...OP_TYPES.keys()].some(kind => rowsOf(kind).some(row => row.key === key));
  const texts = given
    .filter(
      key => OP_NUMBERS.some(one => one === key) && !unseen.includes(key) && !isRead(key) && isShown(key),
    )
    .map(key => {
      const awaited = own.flatMap(choicesOf).find(([name, value]) => isRead(key, { ...op, [name]: value }));
      const unless = awaited && `unless ${awaited[0]} is ${JSON.stringify(awaited[1])}`;
      return `${key} has no effect ${unless ?? 'on this operation as it is set'}`;
    });
  return texts.join('. ') || undefined;
}
