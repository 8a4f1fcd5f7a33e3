// Windows about the program itself: the state of the design, the messages so far, and add-ins.
import { html, nothing } from 'lit-html';
import { countOf } from '../../../engine/inspect/ray-tree';
import { closeModal, modal, notes } from '../../../ui/messages';
import { runCommand } from '../run';
import { A } from '../../state';
import { table } from '../../../ui/table';
import { trianglesOf } from '../../inspect/shown';

const CLOSE = html`<button class="btn" @click=${closeModal}>Close</button>`;

function commandButton(caption: string, id: string) {
  const run = () => {
    closeModal();
    runCommand(id);
  };
  return html`<button class="btn primary" @click=${run}>${caption}</button>`;
}

const show = (title: string, content: unknown, buttons: unknown) =>
  modal(
    title,
    html`<div class="mbody scroll findings">${content}</div><footer class="mfoot">${buttons}</footer>`,
  );

export function showDiagnostics(): void {
  const triangles = A.viewer.bodies.reduce((sum, body) => sum + countOf(trianglesOf(body)), 0);
  const stages = Object.entries(A.lastTimes ?? {}).map(([stage, time]) => `${stage} ${time}`);
  const facts = [
    ['Features', `${A.features.length}${A.marker === null ? '' : ` (timeline rolled back to ${A.marker})`}`],
    ['Bodies', A.result.bodies.length],
    ['Components', A.result.comps.list.length],
    ['Triangles on screen', triangles.toLocaleString()],
    ['Last rebuild', `${A.lastRebuildMs ?? '—'} ms${stages.length ? ` (${stages.join(', ')})` : ''}`],
    ['Units', A.units || 'mm'],
  ];
  const errors = Object.entries(A.result.errors).map(([id, text]) => {
    const feature = A.features.find(f => f.id === id);
    return [feature ? feature.name || feature.type : id, text];
  });
  const content = html`${table([], facts)}
    <h3>${errors.length ? 'Features with errors' : 'No feature errors'}</h3>
    ${errors.length ? table(['Feature', 'Message'], errors) : nothing}`;
  show('DIAGNOSTICS', content, [commandButton('Compute All', 'computeall'), CLOSE]);
}

export function showLog(): void {
  const rows = notes.slice(-200).map(text => [text]);
  show('LOG', rows.length ? table([], rows.reverse()) : html`<p>Nothing logged yet.</p>`, CLOSE);
}

export function showAddIns(): void {
  const text = html`<p>Kelderon add-ins are scripts. Open <b>Scripts and Add-Ins</b> (Shift+S) to run the samples,
    write your own in JavaScript or Python, or load a script file someone sent you.</p>`;
  show('Add-ins', text, commandButton('Open Scripts and Add-Ins', 'scripts'));
}
