// A controller that works an L5X program off: one instruction after the other, and never backwards.
import { conducts, execute, newSimState, type PlcSimState } from '../controls';
import { cellOf, parseRung } from '.';
import { readL5X } from './l5x-file';
import { isOutput, type RungItem } from './parse-rung';

function workOff(items: RungItem[], on: boolean, st: PlcSimState): boolean {
  for (const item of items) {
    if (Array.isArray(item)) on = item.map(branch => workOff(branch, on, st)).includes(true);
    else if (isOutput(item)) execute(cellOf(item)!, on, st, 50);
    else {
      const [e, left] = [cellOf(item)!, on];
      on &&= conducts(e, st);
      if (e.type === 'ons') st.ons.set(e.tag, left);
    }
  }
  return on;
}

/** Its first routine alone: no other may be called there. */
export function controllerWith(text: string) {
  const st = newSimState();
  const rungs = readL5X(text).routines[0].rungs.map(rung => parseRung(rung.text));
  const scan = () => {
    for (const rung of rungs) workOff(rung, true, st);
  };
  return { st, scan };
}
