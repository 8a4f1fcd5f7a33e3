// Operating the field devices of a running ladder with the pointer.
import { isField, type LadderDevice } from '../../../engine/controls';
import { ui } from '../core';

/** The tag of the pushbutton under the pointer's button. */
let held: string | null = null;

export const isPushbutton = ({ type }: LadderDevice): boolean => type === 'pbno' || type === 'pbnc';

/** True when the device took the press. */
export function simPress(e: LadderDevice | null | undefined): boolean {
  const inputs = ui.sim?.st.inputs;
  if (!inputs || !e?.tag || !isField(e.type)) return false;
  if (isPushbutton(e)) {
    letGoOfButton();
    held = e.tag;
    inputs.set(held, true);
  } else if (e.type === 'ss3') inputs.set(e.tag, (Number(inputs.get(e.tag) ?? 1) + 1) % 3);
  else inputs.set(e.tag, !inputs.get(e.tag));
  // A click may be over before the next tick.
  ui.tickNow();
  return true;
}

export function letGoOfButton(): void {
  if (held !== null) ui.sim?.st.inputs.set(held, false);
  held = null;
}
