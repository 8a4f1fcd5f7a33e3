// Virtual machines in the editor and in the run.
import { machineSize, machineSVG, stepMachines } from '../../../engine/machine';
import { addActions, addSheetKind, on, ui } from '../core';
import { mcFaults } from './faults';
import './machine.css';
import { mcExample, mcNew, mcParts } from './machines';
import { renderMachine } from './panel';
import { releaseAll } from './strip';

addSheetKind('machine', {
  icon: 'mc_new',
  note: () => 'machine',
  size: machineSize,
  // On the screen the panel takes the page's place.
  svg: (sheet, print) => (print ? machineSVG(sheet, true) : ''),
  hint: 'Virtual machine: drag the picture to turn it, wheel to zoom, right-drag to slide. Write a ladder or Structured Text program that uses its tags, then press Run.',
  liveHint:
    'The machine is live: use its buttons under the picture. Your ladder or Structured Text program is what drives it.',
  tick: renderMachine,
});

on.rendered.push(renderMachine);
on.letGo.push(releaseAll);
on.stepMachines.push((sim, dtMs) => stepMachines(ui.proj, sim.st, dtMs));

addActions({ mc_new: mcNew, mc_example: mcExample, mc_parts: mcParts, mc_faults: () => mcFaults() });
