// The manufacturability check. It stands beside the model, so that Show can point at the faces.
import { html, nothing } from 'lit-html';
import type { DfmIssue } from '../../engine/dfm/check';
import { PROCESSES, type Process } from '../../engine/dfm/tables';
import { choice, field, typed } from '../../ui/form';
import { closeModal, modal } from '../../ui/messages';
import { displayedBody } from '../display/displayed-body';
import { bodyName } from '../document/names';
import { A } from '../state';
import { dfmTargets, findingsOf } from './reports';
import { setMarks } from './shown';

const SIGNS = { error: '⛔', warn: '⚠', info: 'ℹ' };

function highlight(key: string, { faces, level }: DfmIssue): void {
  const body = displayedBody(key);
  const marks = (body?.faceGroups ?? [])
    .filter(group => faces.includes(group.faceId))
    .map(group => A.viewer.faceOverlay(body!, group, level === 'info' ? '#2f8fe0' : '#e5801f', 0.7));
  // Bores and undersides are seen through the body.
  for (const { material } of marks) material.depthTest = false;
  setMarks('dfm', marks);
}

export function showDFM(process: Process = A.dfmProcess): void {
  A.dfmProcess = process;
  setMarks('dfm');
  const checked = dfmTargets()
    .filter(body => !body.fastener && !body.route)
    .map(body => ({ body, issues: findingsOf(body, process) }));
  const count = checked.reduce((sum, { issues }) => sum + issues.length, 0);
  const finding = (key: string, issue: DfmIssue) => html`
    <div class="finding">
      <span class=${issue.level}>${SIGNS[issue.level]}</span><span class="grow">${issue.text}</span>
      ${issue.faces.length ? html`<button class="btn" @click=${() => highlight(key, issue)}>Show</button>` : nothing}
    </div>`;
  const list = checked.map(
    ({ body, issues }) => html`
      <h3>${bodyName(body)} —
        ${issues.length ? `${issues.length} to look at` : html`<span class="sound">no problems found</span>`}</h3>
      ${issues.map(issue => finding(body.key, issue))}`,
  );
  const close = () => {
    setMarks('dfm');
    closeModal();
  };
  modal(
    'MANUFACTURABILITY CHECK',
    html`
      <div class="mbody scroll findings beside" @change=${() => showDFM(typed('dfmProcess') as Process)}>
        ${field('Process', choice('dfmProcess', Object.entries(PROCESSES), process))}
        ${list.length ? list : html`<p>Nothing to check — make a body first.</p>`}
        <p class="dim">${count} ${count === 1 ? 'finding' : 'findings'}. These are shop rules of thumb, not a quote —
          your shop's machines may do better.</p>
      </div>
      <footer class="mfoot"><button class="btn" @click=${close}>Close</button></footer>`,
  );
}
