// The small windows behind the navigation bar: grid, steps of handles, height of the ground.
import { html, type TemplateResult } from 'lit-html';
import { closeModal, modal } from '../../ui/messages';
import { evalNum } from '../commands/numbers';
import { A } from '../state';
import { gridShown, showGrid } from './view-settings';

const field = (label: string, control: TemplateResult) =>
  html`<label class="field"><span>${label}</span>${control}</label>`;
const box = (id: string, value: number, unit = '') => html`
  <span class="well"><input id=${id} .value=${String(value)} spellcheck="false" autocomplete="off"><span class="unit">${unit}</span></span>`;
const tick = (id: string, on: boolean) =>
  html`<span class="check"><input type="checkbox" id=${id} .checked=${on}></span>`;

const typed = (id: string) => (document.getElementById(id) as HTMLInputElement).value;
const ticked = (id: string) => (document.getElementById(id) as HTMLInputElement).checked;
/** What cannot be read, and zero, count as `otherwise`. */
const number = (id: string, otherwise: number) => evalNum(typed(id)) || otherwise;

function settings(title: string, rows: TemplateResult[], keep: () => void): void {
  const ok = () => {
    keep();
    closeModal();
  };
  modal(
    title,
    html`<div class="mbody settings">${rows}</div>
      <footer class="mfoot">
        <button class="btn primary" @click=${ok}>OK</button>
        <button class="btn" @click=${closeModal}>Cancel</button>
      </footer>`,
  );
  setTimeout(() => document.querySelector<HTMLInputElement>('#modal .well input')?.select(), 20);
}

export function gridSettings(): void {
  const { viewer, sketcher } = A;
  const fixed = A.gridMode === 'fixed';
  const mode = html`
    <select class="choice" id="gridmode">
      <option value="adaptive" ?selected=${!fixed}>Adaptive</option>
      <option value="fixed" ?selected=${fixed}>Fixed</option>
    </select>`;
  const rows = [
    field('Grid', mode),
    field('Major grid spacing', box('gridmajor', viewer.gridMajor || 50, 'mm')),
    field('Minor subdivisions', box('gridminor', A.gridMinor || 5)),
    field('Layout Grid', tick('gridshown', gridShown())),
    ...(sketcher ? [field('Snap to Grid', tick('gridsnap', sketcher.snapGrid))] : []),
  ];
  settings('GRID SETTINGS', rows, () => {
    A.gridMode = typed('gridmode') as 'adaptive' | 'fixed';
    A.gridMinor = Math.max(1, Number.parseInt(typed('gridminor'), 10) || 5);
    const major = Math.max(1, number('gridmajor', 50));
    if (sketcher) sketcher.snapGrid = ticked('gridsnap');
    viewer.gridFixed = A.gridMode === 'fixed';
    viewer.setGridSpacing(major, major / A.gridMinor);
    showGrid(ticked('gridshown'));
  });
}

export const setIncrements = (): void =>
  settings(
    'SET INCREMENTS',
    [
      field('Move distance', box('incdist', A.incDist || 1, 'mm')),
      field('Rotate angle', box('incang', A.incAng || 15, 'deg')),
    ],
    () => {
      A.incDist = number('incdist', 1);
      A.incAng = number('incang', 15);
    },
  );

export const groundPlaneOffset = (): void =>
  settings('GROUND PLANE OFFSET', [field('Offset', box('ground', A.groundOffset, 'mm'))], () => {
    A.groundOffset = number('ground', 0);
    if (A.viewer.grid) A.viewer.grid.position.z = A.groundOffset;
    A.viewer.requestRender();
  });
