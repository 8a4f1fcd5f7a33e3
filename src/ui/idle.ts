// Settings that are kept and change nothing yet. Every dialog and window shows them the same way: dimmed, in
// one closed group after everything that acts.
import { html, type TemplateResult } from 'lit-html';
import { micon } from './icon';

export const NO_EFFECT = 'No effect in this version';

/** At the end of a long dialog it would open out of sight. */
const showAll = ({ currentTarget }: Event) => {
  const group = currentTarget as HTMLDetailsElement;
  if (group.open) group.scrollIntoView({ block: 'nearest' });
};

export const idleGroup = (rows: unknown): TemplateResult => html`
  <details class="idle-group" @toggle=${showAll}>
    <summary class="group">${micon('down', 10)}${NO_EFFECT}</summary>
    <div class="idle">${rows}</div>
  </details>`;
