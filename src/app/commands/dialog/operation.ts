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

const nameOf = (key: string): string =>
  A.names[key] || A.result.bodies.find(body => body.key === key)?.name || key;

/** Bodies that nobody sees may lie within the reach of a hole or a join. */
function hiddenChanges(keys: string[]): string {
  const hidden = keys.filter(key => A.hidden.bodies.has(key));
  if (!hidden.length) return '';
  return `This also changes ${listInWords(hidden.map(nameOf))}, which ${hidden.length > 1 ? 'are' : 'is'} hidden`;
}

/** Holes go through all that lies in their way, also far behind the body on which they were put. */
function drilledBehind(keys: string[], home: string[] = []): string {
  const others = keys.filter(key => !home.includes(key) && !A.hidden.bodies.has(key));
  if (!home.length || !others.length) return '';
  return `This also drills ${listInWords(others.map(nameOf))} — give a depth to end it sooner`;
}

/** What the dialog says of its preview. */
export function previewText(id: string): string {
  const { changed = [], home } = A.result.notes[id] ?? {};
  const said = [A.result.warnings[id], hiddenChanges(changed), drilledBehind(changed, home)];
  return A.result.errors[id] ?? said.filter(Boolean).join(' · ');
}
