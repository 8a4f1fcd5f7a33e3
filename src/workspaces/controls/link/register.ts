// The live link in the editor: real inputs into the simulator, the operator's doings out to the controller.
import { A } from '../../../app/state';
import { sheetsOf, writeBool } from '../../../engine/controls';
import { inputStates } from '../../../engine/plclink';
import { addActions, isLinked, on, ui } from '../core';
import { onOperator } from '../hmi/screens';
import { connectDialog } from './connect-dialog';
import './link.css';
import './monitor';
import { ctEasy } from './program-sheet';
import { drawLink, type LiveLink, plc, tableNow } from './session';

addActions({ ct_plclink: () => (plc ? drawLink() : connectDialog()), ct_easy: ctEasy });

isLinked.fill(() => !!plc);

on.readInputs.push(({ st }) => {
  if (!plc?.opts.inputs || !plc.link.isFresh('I')) return;
  const real = plc.link.values.I;
  const isOn = (n: number) =>
    real[n - 1] === undefined ? undefined : !!real[n - 1] !== !!A.controls?.linkInv?.[`I${n}`];
  for (const [tag, state] of inputStates(tableNow(), isOn)) st.inputs.set(tag, state);
});

onOperator.push(action => plc?.writer.operate(action));

/** By the tags of a run: the link whose markers its switches have taken over. */
const matched = new WeakMap<object, LiveLink>();

// A run starts with all off. A switch would then show OFF beside a running machine, and a flip would send ON.
on.ticked.push(() => {
  const { st } = ui.sim!;
  if (!plc?.writer.isWriting || !plc.link.isFresh('M') || matched.get(st) === plc) return;
  matched.set(st, plc);
  for (const { type, mode = '', tag = '' } of sheetsOf(ui.proj, 'hmi').flatMap(({ widgets }) => widgets)) {
    const latches = type === 'sw' || (type === 'button' && ['toggle', 'set', 'reset'].includes(mode));
    const state = plc.writer.markerState(tag.toUpperCase());
    if (latches && state !== undefined) writeBool(st, tag, state);
  }
});

on.designChanged.push(() => {
  if (!plc?.writer.isWriting) return;
  plc.writer.endWriting();
  plc.link.notes.add(
    'Another design is open, so screen buttons are no longer sent. Connect again to send them.',
  );
});
