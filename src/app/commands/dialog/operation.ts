// A new solid is joined to the one body that it touches. Where that is several and nobody chose Join, it
// becomes a body of its own: a post between tray and board must not weld them together.
import type { FeatureRecord } from '../../../engine/kernel/types';
import { listInWords } from '../../../base/words';
import { A } from '../../state';
import type { Command } from '../types';

/** True when the dialog has turned to another operation, and needs another preview. */
export function turnedOperation(cmd: Command): boolean {
  const { values, preview } = cmd;
  if (!preview || cmd.editId || cmd.chosenOp || !['join', 'new'].includes(values.op)) return false;
  const several = (A.result.notes[preview.id]?.touched?.length ?? 0) > 1;
  if (several === !!cmd.apart || (values.op === 'new' && !cmd.apart)) return false;
  cmd.apart = several;
  values.op = several ? 'new' : 'join';
  cmd.redraw();
  return true;
}

/** What it touches later on is not taken in. */
export function settleJoins(record: FeatureRecord): void {
  if (record.op === 'new') delete record.joins;
  else record.joins = A.result.notes[record.id]?.touched ?? [];
}

/** Bodies that nobody sees may lie within the reach of a hole or a join. */
function hiddenChanges(id: string): string {
  const keys = A.result.notes[id]?.changed?.filter(key => A.hidden.bodies.has(key)) ?? [];
  const nameOf = (key: string) => A.names[key] || A.result.bodies.find(body => body.key === key)?.name || key;
  if (!keys.length) return '';
  return `This also changes ${listInWords(keys.map(nameOf))}, which ${keys.length > 1 ? 'are' : 'is'} hidden`;
}

/** What the dialog says of its preview. */
export const previewText = (id: string): string =>
  A.result.errors[id] ?? [A.result.warnings[id], hiddenChanges(id)].filter(Boolean).join(' · ');
