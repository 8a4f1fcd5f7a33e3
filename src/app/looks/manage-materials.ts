// The window MANAGE MATERIALS.
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { isKey } from '../../base/checks';
import { field } from '../../ui/form';
import { closeModal, modal, toast } from '../../ui/messages';
import { markChanged } from '../document/title';
import { A } from '../state';
import { keepMaterial, loadCustomMats } from './custom-materials';
import './looks.css';
import { BUILTIN_MATS } from './materials';

const densityIn = (box: HTMLInputElement) => Number.parseFloat(box.value.replace(',', '.'));
const isDensity = (value: number) => value > 0 && Number.isFinite(value);

function keep(name: string, density?: number): void {
  keepMaterial(name, density);
  if (Object.values(A.looks).some(look => look.material === name)) markChanged();
}

function add(): void {
  const [nameBox, densityBox] = document.querySelectorAll<HTMLInputElement>('#modal .new-material input');
  const name = nameBox.value.trim();
  const density = densityIn(densityBox);
  if (!isKey(name)) return void toast('Type a material name', 'err');
  if (!isDensity(density)) return void toast('Type the density in g/cm³', 'err');
  if (BUILTIN_MATS.has(name)) return void toast('That name is already a built-in material', 'err');
  keep(name, density);
  nameBox.value = densityBox.value = '';
  manageMaterials();
  toast(`Added ${name}`);
}

function row([name, density]: [string, number]) {
  const change = ({ target }: Event) => {
    const typed = densityIn(target as HTMLInputElement);
    if (isDensity(typed)) keep(name, typed);
  };
  const remove = () => {
    keep(name);
    manageMaterials();
  };
  return html`
    <tr>
      <td>${name}</td>
      <td><label class="well"><input aria-label="Density" .value=${String(density)} @change=${change}
        @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && event.stopPropagation()}></label></td>
      <td class="num"><button class="btn" @click=${remove}>Delete</button></td>
    </tr>`;
}

const box = (placeholder: string) =>
  html`<span class="well"><input placeholder=${placeholder} spellcheck="false"></span>`;

export function manageMaterials(): void {
  const library = Object.entries(loadCustomMats()).sort(([a], [b]) => (a < b ? -1 : 1));
  modal(
    'MANAGE MATERIALS',
    html`
      <div class="mbody scroll materials">
        <p class="dim">Add your own materials with their density; they show in Physical Material for every design on this computer, and travel inside designs that use them.</p>
        <table class="table">
          <thead><tr><th>Material</th><th>Density (g/cm³)</th><th></th></tr></thead>
          <tbody>
            ${library.length ? repeat(library, ([name]) => name, row) : html`<tr><td colspan="3" class="faint">No custom materials yet</td></tr>`}
          </tbody>
        </table>
        <div class="new-material">${field('New material', box('e.g. 6061-T6 Aluminum'))}${field('Density (g/cm³)', box('2.70'))}</div>
        <p class="faint">Built in: ${[...BUILTIN_MATS].join(', ')}.</p>
      </div>
      <footer class="mfoot">
        <button class="btn primary" @click=${add}>Add</button>
        <button class="btn" @click=${closeModal}>Close</button>
      </footer>`,
  );
}
