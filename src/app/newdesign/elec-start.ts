// The card that a new electronics design opens behind.
import { html, render } from 'lit-html';
import { art } from '../../ui/icon';
import { modal } from '../../ui/messages';
import { designChanged } from '../document/hooks';
import { tabChanged } from '../workspace/table';
import './newdesign.css';

const showImport = () =>
  modal(
    'IMPORT',
    html`
      <div class="mbody reading">
        <p>Kelderon cannot yet import the schematics and boards of other electronics programs (.sch / .brd), nor those of KiCad.</p>
        <p>Start with <b>New Schematic</b> and place parts from the library (A).</p>
      </div>`,
  );

const showGuide = () =>
  modal(
    'ELECTRONICS — GETTING STARTED',
    html`
      <div class="mbody reading"><ol>
        <li><b>Schematic</b>: A places a part, R draws a net; with a part selected, R rotates and M mirrors.</li>
        <li><b>2D PCB</b>: draw the board outline, place parts, route (Space changes layer and drops a via) or use the Autorouter.</li>
        <li><b>Check</b>: ERC on the schematic, DRC on the board.</li>
        <li><b>Output</b>: Gerber ZIP for JLCPCB / PCBWay, or <b>3D PCB</b> to push the board into the design.</li>
      </ol></div>`,
  );

export function showElecStart(): void {
  hideElecStart();
  const card = Object.assign(document.createElement('section'), { id: 'elecstart', className: 'elecstart' });
  render(
    html`
      <h2>New Electronics Design</h2>
      ${art('elec', 200)}
      <p class="dim">Start with a schematic</p>
      <button class="btn primary" @click=${hideElecStart}>New Schematic</button>
      <button class="btn" @click=${showImport}>Import Non-Kelderon File</button>
      <button class="btn" @click=${showGuide}>Learning Resources</button>`,
    card,
  );
  document.getElementById('view')!.append(card);
}

const hideElecStart = (): void => document.getElementById('elecstart')?.remove();

for (const moment of [tabChanged, designChanged]) moment.push(hideElecStart);
