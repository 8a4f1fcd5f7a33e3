// The properties of a part: its name, value and package.
import { html, nothing } from 'lit-html';
import { renamePart } from '../../../engine/elec/edit/names';
import { deviceById, footprintOf } from '../../../engine/elec/library/registry';
import { syncBoard } from '../../../engine/elec/sync';
import type { SchematicPart } from '../../../engine/elec/types';
import { valueProblem } from '../../../engine/spice/values';
import { choice, field, form, textBox, typed } from '../../../ui/form';
import { checkedField } from '../../../ui/number-field';
import { isTaken } from '../sheet/schematic-tools';
import type { ElecUI } from '../sheet/ui';

/**
 * Opens the form for one part; a part whose device is not in the registry gets none.
 */
export function elecPartProps(ui: ElecUI, part: SchematicPart): void {
  const device = deviceById(part.dev);
  if (!device) return;
  const packages = device.footprints.map(({ id, name }): [string, string] => [id, name || id]);
  const rows = html`
    ${field('Name', textBox('elecName', part.ref))}
    ${field('Value', checkedField('elecValue', part.value, valueProblem))}
    ${packages.length ? field('Package', choice('elecPackage', packages, footprintOf(part)!.id)) : nothing}
    ${field('Device', html`<span>${device.name}</span>`)}`;

  form('PROPERTIES', rows, () => {
    // A name left blank keeps the old one.
    const ref = typed('elecName').trim() || part.ref;
    // A taken name ends the handler before anything is changed.
    if (isTaken(ui, part, ref)) return false;
    // Name, value and package change in one edit. `syncBoard` comes last, so that the board is
    // matched to the new entries and not the old. The package is read only if the device has
    // footprints, since its row is not in the form otherwise.
    ui.edit(() => {
      renamePart(ui.doc, part, ref);
      part.value = typed('elecValue');
      if (packages.length) part.fp = typed('elecPackage');
      syncBoard(ui.sch, ui.brd);
    });
  });
}
