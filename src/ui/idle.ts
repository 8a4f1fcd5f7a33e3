// Settings that are kept and change nothing yet. Every dialog and window shows them the same way: dimmed, in
// one closed group after everything that acts.
import { html, type TemplateResult } from 'lit-html';
import { micon } from './icon';

export const idleGroup = (rows: unknown): TemplateResult => html`
  <details class="idle-group">
    <summary class="group">${micon('down', 10)}No effect in this version</summary>
    <div class="idle">${rows}</div>
  </details>`;
