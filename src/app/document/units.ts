// The window in which the active unit is chosen.
import { html } from 'lit-html';
import { hook } from '../../base/hook';
import { closeModal, modal } from '../../ui/messages';
import { renderDialog } from '../commands/dialog';
import { A } from '../state';
import { drawBrowser } from './hooks';
import { massFor } from './parts';
import { markChanged } from './title';
import type { LengthUnit } from './types';

const UNITS: [LengthUnit, string][] = [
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
  let unit = A.units || 'mm';
  let always = false;
  const accept = () => {
    closeModal();
    if (always) setDefaultUnit(unit);
    if (unit === A.units) return;
    A.units = unit;
    A.massUnit = massFor(unit);
    markChanged();
    drawBrowser();
    if (A.cmd) renderDialog();
  };
  modal(
    'CHANGE ACTIVE UNITS',
    html`
      <div class="mbody">
        <div class="field"><span>Unit Type</span>
          <label class="choice"><select @change=${(event: Event) => {
            unit = (event.target as HTMLSelectElement).value as LengthUnit;
          }}>
            ${UNITS.map(([id, name]) => html`<option value=${id} .selected=${id === unit}>${name}</option>`)}
          </select></label>
        </div>
        <div class="field"><span>Set as Default</span>
          <label class="check"><input type="checkbox" @change=${(event: Event) => {
            always = (event.target as HTMLInputElement).checked;
          }}></label>
        </div>
        <p class="message info">Kelderon stores geometry in millimeters. The unit here changes how values are shown and typed.</p>
      </div>
      <footer class="mfoot">
        <button class="btn primary" @click=${accept}>OK</button>
        <button class="btn" @click=${closeModal}>Cancel</button>
      </footer>`,
  );
}
