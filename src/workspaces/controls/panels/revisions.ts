// The history of a set of drawings.
import { html } from 'lit-html';
import { row, table } from '../../../app/reports/report';
import { nextRevision } from '../../../engine/panel';
import { field, typed } from '../../../ui/form';
import { toast } from '../../../ui/messages';
import { ui } from '../core';
import { bold, CLOSE, entry, showWindow } from './parts';

function change(edit: () => unknown): void {
  ui.snap();
  edit();
  ui.render();
  ctRevisions();
}

function add(): void {
  const [rev, date, desc, by] = ['rev', 'date', 'desc', 'by'].map(key => typed(`rv-${key}`).trim());
  if (!desc) return void toast('Describe what changed', 'err');
  const revision = { rev: rev || nextRevision(ui.proj), date, desc, by };
  change(() => (ui.proj.revisions = [...(ui.proj.revisions ?? []), revision]));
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
  showWindow('REVISIONS', 'revisions', body, ['Add revision', add], CLOSE);
}
