// The menu that breaks parts of a running machine, for practice in finding faults.
import {
  FAULTS,
  fieldsOf,
  type MachinePart,
  type MachinePartState,
  PARTS2,
  runningState,
  stateOf,
} from '../../../engine/machine';
import { type MenuEntry, openMenu } from '../../../ui/menu';
import { toast } from '../../../ui/messages';
import { ui } from '../core';
import { NO_MACHINE, mcSheet } from './machines';

/** The slots by whose tag a part is known. */
const NAMING = ['tag', 'run', 'ext', 'fill', 'up', 'heat', 'enable'];

/**
 * Makes one entry for each fault that FAULTS lists for the part's type. A type with none gives an
 * empty list, which flatMap in mcFaults drops.
 */
function entries(part: MachinePart, s: MachinePartState): MenuEntry[] {
  // The first slot in NAMING order that is filled in gives the tag, so a part with both 'tag' and
  // 'run' goes by 'tag'.
  const tag = NAMING.map(field => fieldsOf(part)[field]).find(Boolean);
  const name = PARTS2[part.type].name + (tag ? ` ${tag}` : '');
  return Object.entries(FAULTS[part.type] ?? {}).map(([fault, label]) => ({
    label: `${s.fault === fault ? '✓ ' : ''}${name}: ${label}`,
    run() {
      // A part holds one fault at a time: picking another replaces it, and picking the ticked one
      // clears it.
      s.fault = s.fault === fault ? '' : fault;
      ui.redraw();
    },
  }));
}

export function mcFaults(button?: HTMLElement): void {
  const sheet = mcSheet();
  if (!sheet) return void toast(NO_MACHINE, 'err');
  if (!ui.sim)
    return void toast(
      'Press Run first: a fault is something that goes wrong while the machine is working',
      'err',
    );
  const state = runningState(ui.sim.st, sheet);
  const items = sheet.parts.flatMap(part => entries(part, stateOf(state, part)));
  if (!items.length) return void toast('Nothing on this machine can break', 'err');
  const fixAll = () => {
    // Goes through the running state rather than the menu entries, so it needs no list of which
    // faults are set.
    for (const s of state.parts.values()) s.fault = '';
    ui.redraw();
  };
  // Without a button the menu opens at half the window's width, a third of the way down.
  const { left, bottom } = button?.getBoundingClientRect() ?? {
    left: innerWidth / 2,
    bottom: innerHeight / 3,
  };
  openMenu([...items, '-', { label: 'Fix everything', run: fixAll }], left, bottom + 4, { by: button });
}
