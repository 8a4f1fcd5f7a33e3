// The history of a set of drawings.
import { html } from 'lit-html';
import { row, table } from '../../../ui/table';
import type { DrawingRevision } from '../../../engine/controls';
import { nextRevision } from '../../../engine/panel';
import { CLOSE, field, form, typed } from '../../../ui/form';
import { ui } from '../core';
import { refuse } from '../logic/parts';
import { bold, entry } from './parts';

/** What is in the boxes of the next revision, as far as it was typed there. */
type Draft = Partial<DrawingRevision>;

/**
 * Wraps an edit of the list: snap first, then the edit, then the drawing, then the window again,
 * because its rows are built when it opens. A draft passed in keeps what was typed; without one
 * the boxes start from their usual values.
 */
function change(edit: () => unknown, draft?: Draft): void {
  ui.snap();
  edit();
  ui.render();
  ctRevisions(draft);
}

/** The window stays for the next one. */
function add(): false {
  // The order of the keys must match the order of the names on the left.
  const [rev, date, desc, by] = ['rev', 'date', 'desc', 'by'].map(key => typed(`rv-${key}`).trim());
  if (!desc) return refuse('Describe what changed');
  // Only the description is required. An empty Rev takes the next revision, while an empty date or
  // name is stored empty.
  const revision = { rev: rev || nextRevision(ui.proj), date, desc, by };
  change(() => (ui.proj.revisions = [...(ui.proj.revisions ?? []), revision]));
  return false;
}

export function ctRevisions(draft: Draft = {}): void {
  const { revisions = [], drawnBy } = ui.proj;
  const rows = revisions.map(({ rev, date, desc, by }, i) => {
    // The index stays right because the window is rebuilt after every change made through it. The
    // draft goes along, so removing a row does not lose a half-typed revision.
    const remove = () => change(() => revisions.splice(i, 1), draft);
    return row([bold(rev), date, desc, by, html`<button class="btn" @click=${remove}>Remove</button>`]);
  });
  const box = (label: string, key: keyof Draft, usual = '', placeholder?: string) => {
    // Writes each key press into the draft. A box that was emptied holds '', which `??` keeps, so
    // the usual value does not come back when the window is rebuilt.
    const typed = (text: string) => (draft[key] = text);
    return field(label, entry(`rv-${key}`, draft[key] ?? usual, { typed, placeholder }));
  };
  const body = html`
    ${table(['Rev', 'Date', 'Description', 'By', ''], rows, 'No revisions yet')}
    <h3>Add a revision</h3>
    <div>
      ${box('Rev', 'rev', nextRevision(ui.proj))} ${box('Date', 'date', new Date().toLocaleDateString())}
      ${box('Description', 'desc', '', 'e.g. Added conveyor motor')} ${box('By', 'by', drawnBy)}
    </div>`;
  form('REVISIONS', body, add, 'Add revision', { style: 'scroll electrical revisions', others: [CLOSE] });
}
