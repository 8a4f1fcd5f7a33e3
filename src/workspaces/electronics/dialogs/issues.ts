// The findings of a rule check, as rings on the sheet and as a list that leads to each.
import { html } from 'lit-html';
import { counted } from '../../../base/words';
import type { ElecIssue } from '../../../engine/elec/types';
import { closeModal, modal } from '../../../ui/messages';
import { ui } from '../edits';

/**
 * The issues are handed to `ui` before the render, so that the rings are drawn from the new list
 * and those of the last check go. An empty list clears them.
 */
export function elecIssues(title: string, issues: ElecIssue[]): void {
  ui.issues = issues;
  ui.render('view');
  const count = (kind: ElecIssue['kind']) =>
    counted(issues.filter(issue => issue.kind === kind).length, kind);
  const list = html`
    <p class="dim">${count('error')}, ${count('warning')} — click one to zoom to it</p>
    <div class="scroll">
      ${issues.map(
        issue => html`
          <button class="item" @click=${() => zoomTo(issue)}><i class=${issue.kind}>●</i>${issue.text}</button>`,
      )}
    </div>`;
  modal(
    title,
    html`
      <div class="mbody elec-issues">${issues.length ? list : html`<p class="clean">✓ No problems found</p>`}</div>
      <footer class="mfoot"><button class="btn primary" @click=${closeModal}>Close</button></footer>`,
  );
}

function zoomTo({ at }: ElecIssue): void {
  const { view, mode } = ui;
  // Zooms in but never out: on the board a scale of 6 becomes 20 while 35 stays, and on the
  // schematic the least is 10. The dialog stays open, so the next finding can be clicked.
  view.pan(at, view.middle, Math.max(view.k, mode === 'sch' ? 10 : 20));
  ui.render('view');
}
