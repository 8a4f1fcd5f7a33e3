// The window MANAGE MATERIALS.
import { html } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { isKey } from '../../base/checks';
import { CLOSE, field, liveWindow } from '../../ui/form';
import { toast } from '../../ui/messages';
import { fieldsReady, numberField, numberIn } from '../../ui/number-field';
import { markChanged } from '../document/title';
import { A } from '../state';
import { keepMaterial, loadCustomMats } from './custom-materials';
import './looks.css';
import { BUILTIN_MATS } from './materials';

const DENSITY = { unit: 'g/cm³', above: 0 };

/**
 * Called without a density by the Delete button of a row. The open design is marked as changed
 * only when one of its looks names the material; otherwise the edit concerns the user's library
 * alone.
 */
function keep(name: string, density?: number): void {
  keepMaterial(name, density);
  if (Object.values(A.looks).some(look => look.material === name)) markChanged();
}

/**
 * Each check that fails returns before anything is kept, so the dialog and what was typed stay as
 * they are. A name the user already has is not refused here and goes on to `keep` like a new one.
 */
function add(): void {
  const nameBox = document.getElementById('newmaterial') as HTMLInputElement;
  const name = nameBox.value.trim();
  if (!isKey(name)) return void toast('Type a material name', 'err');
  if (!fieldsReady(document.getElementById('modal')!)) return;
  const density = numberIn('newdensity');
  // Catches 0 as well as a missing number.
  if (!density) return void toast('Type the density in g/cm³', 'err');
  // The match is exact, so "Steel" is refused while "steel" passes.
  if (BUILTIN_MATS.has(name)) return void toast('That name is already a built-in material', 'err');
  keep(name, density);
  // Must grow before the redraw: `keyed` compares it there, and with the old number the boxes
  // would keep the text just added.
  adding++;
  manageMaterials();
  toast(`Added ${name}`);
}

/** Grows with each material added, so that the next one gets fresh boxes. */
let adding = 0;

function row([name, density]: [string, number]) {
  // Deleting redraws the window so that the row goes. `adding` stays the same, so a new material
  // half typed below is not lost.
  const remove = () => {
    keep(name);
    manageMaterials();
  };
  return html`
    <tr>
      <td>${name}</td>
      <td>${numberField({ label: 'Density' }, density, DENSITY, typed => keep(name, typed))}</td>
      <td class="num"><button class="btn" @click=${remove}>Delete</button></td>
    </tr>`;
}

const newMaterial = () => html`
  <div class="new-material" data-waits @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && add()}>
    ${field('New material', html`<span class="well"><input id="newmaterial" placeholder="e.g. 6061-T6 Aluminum" spellcheck="false"></span>`)}
    ${field('Density (g/cm³)', numberField({ id: 'newdensity', example: '2.70' }, undefined, DENSITY))}
  </div>`;

export function manageMaterials(): void {
  // Compares by character code: "Zinc" comes before "brass". Names are keys of one object, so no
  // two are equal.
  const library = Object.entries(loadCustomMats()).sort(([a], [b]) => (a < b ? -1 : 1));
  liveWindow(
    'MANAGE MATERIALS',
    'materials',
    html`
        <p class="dim">Add your own materials with their density; they show in Physical Material for every design on this computer, and travel inside designs that use them.</p>
        <table class="table">
          <thead><tr><th>Material</th><th>Density (g/cm³)</th><th></th></tr></thead>
          <tbody>
            ${library.length ? repeat(library, ([name]) => name, row) : html`<tr><td colspan="3" class="faint">No custom materials yet</td></tr>`}
          </tbody>
        </table>
        ${keyed(adding, newMaterial())}
        <p class="faint">Built in: ${[...BUILTIN_MATS].join(', ')}.</p>`,
    [['Add', add], CLOSE],
  );
}
