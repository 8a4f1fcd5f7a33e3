// The commands that make a machine, find one, and give it its example program.
import { html } from 'lit-html';
import { type MachineSheet, newSTSheet, sheetsOf } from '../../../engine/controls';
import { newMachine, PRESETS } from '../../../engine/machine';
import { closeModal, modal, toast } from '../../../ui/messages';
import { ui } from '../core';
import { named, showKind } from '../logic';
import { editParts } from './parts-dialog';

export const NO_MACHINE = 'Make a machine first: Machine › New Virtual Machine';

/** The machine on show; else the project's first, which is then shown. */
export const mcSheet = (): MachineSheet | null =>
  showKind(ui, 'machine') ? (ui.sheet as MachineSheet) : null;

/**
 * Finds the first machine made from this preset, or undefined when the project has none.
 */
export const machineOf = (preset: string): MachineSheet | undefined =>
  sheetsOf(ui.proj, 'machine').find(sheet => sheet.preset === preset);

/**
 * The simulation is stopped before the project gains a sheet. An empty preset makes a blank
 * machine under a name from named(), and its parts dialog opens at once because there is nothing
 * on it yet.
 */
function mcAdd(preset = ''): MachineSheet {
  ui.stopSim();
  const sheet = ui.addSheet(preset ? newMachine(1, preset) : named(ui.proj, newMachine()));
  if (!sheet.preset) editParts(sheet);
  return sheet;
}

/**
 * Shows the machine already made from this preset instead of adding a second one; mcAdd runs only
 * when machineOf finds none.
 */
export function mcOpen(preset: string): MachineSheet {
  const sheet = machineOf(preset);
  if (!sheet) return mcAdd(preset);
  ui.stopSim();
  ui.show(sheet);
  return sheet;
}

export function mcNew(): void {
  const card = (preset: string, name: string, job: string) => {
    const pick = () => {
      // The picker closes before the machine is added, because for a blank machine mcAdd goes
      // straight on to the parts dialog.
      closeModal();
      mcAdd(preset);
    };
    return html`<button class="btn" @click=${pick}><b>${name}</b><span class="dim">${job}</span></button>`;
  };
  modal(
    'NEW VIRTUAL MACHINE',
    html`
      <div class="mbody scroll mcpick">
        <p class="dim">
          A machine gives your program something to control. Pick one: each comes with a job to do and an example
          program you can open if you get stuck.
        </p>
        ${[...PRESETS].map(([key, { name, task }]) => card(key, name, task))}
        ${card('', 'Blank machine', 'Start empty and add your own parts.')}
      </div>
      <footer class="mfoot"><button class="btn" @click=${closeModal}>Cancel</button></footer>`,
  );
}

/**
 * With no machine in the project this offers the picker of mcNew instead of an error, unlike
 * mcExample.
 */
export function mcParts(): void {
  const sheet = mcSheet();
  if (!sheet) return void mcNew();
  ui.stopSim();
  editParts(sheet);
}

export function mcExample(): void {
  const machine = mcSheet();
  if (!machine) return void toast(NO_MACHINE, 'err');
  const preset = PRESETS.get(machine.preset ?? '');
  if (!preset) return void toast('Only the ready-made machines come with an example program', 'err');
  ui.stopSim();
  const name = `${machine.name} program`;
  // The routine is recognised by name alone. A second request shows the earlier routine with
  // whatever the user changed in it; after the machine or the routine is renamed, a fresh copy is
  // added.
  const earlier = sheetsOf(ui.proj, 'st').find(sheet => sheet.name === name);
  if (earlier) return void ui.show(earlier);
  // The name and code come after the spread so that they replace those of the new sheet.
  ui.addSheet({ ...newSTSheet(), name, code: preset.example });
  toast(
    'Added the example as a Structured Text routine. Press Run, then go back to the machine to watch it work.',
  );
}
