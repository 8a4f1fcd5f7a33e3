// The timeline as a list.
import { html } from 'lit-html';
import { modal } from '../../../ui/messages';
import { addCommands } from '../../commands/table';
import { A } from '../../state';

export function showHistory(): void {
  const rows = A.features.map(
    ({ id, name, type, suppressed }, i) => html`
      <tr>
        <td>${i + 1}. ${name || type}</td>
        <td>${type}${suppressed ? ' (suppressed)' : ''}${A.result.errors[id] ? ' — error' : ''}</td>
      </tr>`,
  );
  const body = rows.length ? html`<table class="table">${rows}</table>` : 'No features yet.';
  modal('HISTORY', html`<div class="mbody scroll">${body}</div>`);
}

addCommands({ history: { name: 'History', icon: 'history', run: showHistory } });
