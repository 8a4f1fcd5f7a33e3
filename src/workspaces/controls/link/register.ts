// The live link in the editor: real inputs into the simulator, the operator's doings out to the controller.
import { A } from '../../../app/state';
import { addActions, isLinked, on } from '../core';
import { onOperator } from '../hmi/screens';
import { connectDialog } from './connect-dialog';
import './link.css';
import './monitor';
import { ctEasy } from './program-sheet';
import { drawLink, plc, tableNow } from './session';

addActions({ ct_plclink: () => (plc ? drawLink() : connectDialog()), ct_easy: ctEasy });

isLinked.fill(() => !!plc);

on.readInputs.push(({ st }) => {
  if (!plc?.opts.inputs || !plc.link.isFresh('I')) return;
  for (const { tag, n } of tableNow().rows.I) {
    const real = plc.link.values.I[n - 1];
    if (real !== undefined) st.inputs.set(tag, !!real !== !!A.controls?.linkInv?.[`I${n}`]);
  }
});

onOperator.push(action => plc?.writer.operate(action));

on.designChanged.push(() => {
  if (!plc?.writer.isWriting) return;
  plc.writer.endWriting();
  plc.link.notes.add(
    'Another design is open, so screen buttons are no longer sent. Connect again to send them.',
  );
});
