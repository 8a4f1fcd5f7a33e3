// The history of a set of drawings.
import { html } from 'lit-html';
import { row, table } from '../../../ui/table';
import { nextRevision } from '../../../engine/panel';
import { CLOSE, field, form, typed } from '../../../ui/form';
import { ui } from '../core';
import { refuse } from '../logic/parts';
import { bold, entry } from './parts';

function change(edit: () => unknown): void {
  ui.snap();
  edit();
  ui.render();
  ctRevisions();
}

/** The window stays for the next one. */
function add(): false {
  const [rev, date, desc, by] = ['rev', 'date', 'desc', 'by'].map(key => typed(`rv-${key}`).trim());
  if (!desc) return refuse('Describe what changed');
  const revision = { rev: rev || nextRevision(ui.proj), date, desc, by };
  change(() => (ui.proj.revisions = [...(ui.proj.revisions ?? []), revision]));
  return false;
}

export function ctRevisions(): void {
  const { revisions = [], drawnBy } = ui.proj;
  const rows = revisions.map(({ rev, date, desc, by }, i) => {
    const remove = html`<button class="btn" @click=${() => change(() => revisions.splice(i, 1))}>Remove</button>`;
    return row([bold(rev), date, desc, by, remove]);
  });
  const body = html`
    ${table(['Rev', 'Date', 'Description', 'By', ''], rows, 'No revisions yet')}
    <h3>Add a revision</h3>
    <div>
      ${field('Rev', entry('rv-rev', nextRevision(ui.proj)))}
      ${field('Date', entry('rv-date', new Date().toLocaleDateString()))}
      ${field('Description', entry('rv-desc', '', { placeholder: 'e.g. Added conveyor motor' }))}
      ${field('By', entry('rv-by', drawnBy))}
    </div>`;
  form('REVISIONS', body, add, 'Add revision', { style: 'scroll electrical revisions', others: [CLOSE] });
}
