// Finds a body by its name, and shows it alone.
import { holdsText } from '../../../base/names';
import { html } from 'lit-html';
import { micon } from '../../../ui/icon';
import { modal, toast } from '../../../ui/messages';
import { addCommands } from '../../commands/table';
import { drawBrowser } from '../../document/hooks';
import { bodyName } from '../../document/names';
import { rebuild } from '../../document/rebuild';
import { doneAside } from '../../document/undo';
import { A } from '../../state';
import { select } from '../../selection/select';

let search = '';

function navigatorModal() {
  if (!A.result.bodies.length) return toast('No bodies yet');
  draw();
  const field = document.querySelector<HTMLInputElement>('#finder')!;
  field.focus();
  field.setSelectionRange(search.length, search.length);
}

function draw(): void {
  const found = A.result.bodies.filter(body => holdsText(bodyName(body), search));
  modal(
    'Navigator',
    html`
      <div class="mbody">
        <label class="well">
          ${micon('search', 14)}
          <input id="finder" .value=${search} placeholder="Find a body…" spellcheck="false" @input=${type}>
        </label>
      </div>
      <div class="mbody scroll">
        <table class="table">
          <thead><tr><th>Body</th><th>Visible</th><th></th></tr></thead>
          <tbody>
            ${found.length ? found.map(body => row(body.key, bodyName(body))) : html`<tr><td colspan="3">No match</td></tr>`}
          </tbody>
        </table>
      </div>
      <footer class="mfoot"><button class="btn" @click=${showAll}>Show All</button></footer>`,
  );
}

function type(event: Event): void {
  search = (event.target as HTMLInputElement).value;
  draw();
}

const row = (key: string, name: string) => html`
  <tr>
    <td>${name}</td>
    <td>${A.hidden.bodies.has(key) ? 'Hidden' : 'Shown'}</td>
    <td class="num">
      <button class="btn" @click=${() => zoomTo(key)}>Zoom To</button>
      <button class="btn" @click=${() => select([{ kind: 'body', body: key }])}>Select</button>
      <button class="btn" @click=${() => isolate(key)}>Isolate</button>
    </td>
  </tr>`;

/** The view has to show the body before it can be framed. */
const frameSoon = (key: string) => setTimeout(() => A.viewer.fitBody(key), 50);

function zoomTo(key: string): void {
  if (A.hidden.bodies.delete(key)) redraw();
  frameSoon(key);
}

function isolate(key: string): void {
  for (const body of A.result.bodies) A.hidden.bodies.add(body.key);
  A.hidden.bodies.delete(key);
  redraw();
  frameSoon(key);
}

function showAll(): void {
  for (const body of A.result.bodies) A.hidden.bodies.delete(body.key);
  redraw();
}

function redraw(): void {
  doneAside();
  rebuild();
  drawBrowser();
  draw();
}

addCommands({ navigator: { name: 'Navigator', icon: 'navigator', run: navigatorModal } });
