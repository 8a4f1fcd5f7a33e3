// The bill of materials, as a window and as a table for spreadsheets.
import { html } from 'lit-html';
import { csvText } from '../../base/csv';
import { safeName } from '../../base/file-names';
import { roundTo } from '../../base/numbers';
import { countParts } from '../../engine/kernel/bodies/equal-parts';
import type { BodyRecord, ComponentEntry } from '../../engine/kernel/types';
import { closeModal, modal } from '../../ui/messages';
import { bodyName, tellingBodyName } from '../document/names';
import { orSay } from '../document/say';
import { exportFile } from '../document/write';
import { A } from '../state';
import { countedAsOne } from './counted-as-one';
import './report.css';
import { bodyMass } from '../looks/mass';

/**
 * Lists components and bodies with quantity, material, mass and volume, once as a table in a
 * window and once as CSV. Both are made from the same lines: a component counts its bodies, and a
 * body counts its equal pieces. The order differs, as the window puts bodies under their
 * component, while the CSV gives all components first and then all bodies. Everything is read from
 * `A.result` at the moment of the call.
 */
type Line = [name: string, quantity: number, material: string, grams: string, volume: number | ''];

/**
 * Called with undefined, it gives the bodies that belong to no component.
 */
const bodiesIn = (comp?: string) => A.result.bodies.filter(body => body.comp === comp);
/**
 * Only a component that is marked as emptied and has no bodies is left out. One that has no bodies
 * but lacks the mark stays, with quantity 0.
 */
const parts = () => A.result.comps.list.filter(({ id, emptied }) => !emptied || bodiesIn(id).length);
const componentLine = ({ id, name }: ComponentEntry): Line => [name, bodiesIn(id).length, '', '', ''];

/** Mass and volume are those of one piece. */
function bodyLine(body: BodyRecord): Line {
  const { material, mass, volume } = bodyMass(body);
  // Mass and volume come for the whole body and are divided by this. A body of 30 g that counts as
  // 4 pieces gives quantity 4 and "7.50".
  const count = countParts(body.shape).listed;
  return [bodyName(body), count, material, (mass / count).toFixed(2), roundTo(volume / count, 3)];
}

export function bomCSV(): string {
  const lines = [...parts().map(componentLine), ...A.result.bodies.map(bodyLine)];
  // Where there are no lines to write, the filter drops the empty text, so that the header does
  // not end in a line break.
  return ['Part,Qty,Material,Mass (g),Volume (mm3)', csvText(lines)].filter(Boolean).join('\n');
}

const exportCSV = () =>
  exportFile({ name: `${safeName(A.docName)} BOM.csv`, data: bomCSV(), said: 'BOM exported' });

/**
 * An empty `grams` marks the line of a component and leaves both the mass and the volume cell
 * blank. A mass of zero is the text "0.00", which is not empty, so it is shown.
 */
const row = ([name, quantity, material, grams, volume]: Line, indent = '') => html`
  <tr>
    <td>${indent}${name}</td><td class="num">${quantity}</td><td>${material}</td>
    <td class="num">${grams && `${grams} g`}</td><td class="num">${grams && `${volume} mm³`}</td>
  </tr>`;

export function showBOM(): void {
  const list = parts();
  // Bodies without a component, or whose component is not in the list, follow at the end without
  // an indent, so that no body is missing from the window.
  const loose = A.result.bodies.filter(body => !list.some(({ id }) => id === body.comp));
  const rows = [
    ...list.flatMap(comp => [
      row(componentLine(comp)),
      ...bodiesIn(comp.id).map(body => row(bodyLine(body), '   ')),
    ]),
    ...loose.map(body => row(bodyLine(body))),
  ];
  const uncounted = countedAsOne(tellingBodyName); // the row of its component counts all bodies in there
  modal(
    'BILL OF MATERIALS',
    html`
      <div class="mbody scroll bom">
        <table class="table">
          <thead><tr><th>Part Name</th><th class="num">Qty</th><th>Material</th><th class="num">Mass</th><th class="num">Volume</th></tr></thead>
          <tbody>${rows.length ? rows : html`<tr><td colspan="5" class="faint">No bodies yet.</td></tr>`}</tbody>
        </table>
        ${uncounted && html`<p class="message warn">${uncounted}</p>`}
      </div>
      <footer class="mfoot">
        <button class="btn" @click=${() => orSay(exportCSV())}>Export CSV</button>
        <button class="btn primary" @click=${closeModal}>Close</button>
      </footer>`,
  );
}
