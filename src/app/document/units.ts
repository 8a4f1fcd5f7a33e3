// The window in which the active unit is chosen.
import { html } from 'lit-html';
import { hook } from '../../base/hook';
import { choice, field, form, tick, ticked, typed } from '../../ui/form';
import { renderDialog } from '../commands/dialog/dialog';
import { displaySketches } from '../display/sketches';
import { A } from '../state';
import { drawBrowser } from './hooks';
import { massFor } from './design-file/parts';
import { markChanged } from './title';
import type { LengthUnit } from './types';

export const LENGTH_UNITS: [LengthUnit, string][] = [
  ['mm', 'Millimeter'],
  ['cm', 'Centimeter'],
  ['m', 'Meter'],
  ['in', 'Inch'],
  ['ft', 'Foot'],
];

/** New designs start with it. Whoever keeps the user's preferences stores it there. */
export const setDefaultUnit = hook((unit: LengthUnit): void => {
  A.defaultUnits = unit;
});

export function changeUnits(): void {
  const rows = [
    field('Unit Type', choice('unittype', LENGTH_UNITS, A.units)),
    field('Set as Default', tick('unitdefault')),
    html`<p class="dim">Kelderon stores geometry in millimeters. The unit here changes how values are shown and typed.</p>`,
  ];
  form('CHANGE ACTIVE UNITS', rows, () => {
    const unit = typed('unittype') as LengthUnit;
    if (ticked('unitdefault')) setDefaultUnit(unit);
    if (unit === A.units) return;
    A.units = unit;
    A.massUnit = massFor(unit);
    markChanged();
    drawBrowser();
    displaySketches(); // with the values of their dimensions
    if (A.cmd) renderDialog();
  });
}
