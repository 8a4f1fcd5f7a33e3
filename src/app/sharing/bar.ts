// The bar over the view that says who else has the design open or has saved it, and what can be done.
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { confirmWindow } from '../../ui/messages';
import { saveDesign } from '../document/commands';
import { savesDone } from '../document/design-file/save';
import type { ShareSession } from '../document/types';
import { A } from '../state';
import { attach, drawBar, shareReload, workInHand } from './session';
import { holderName, isOwnWindow, onDevice } from './words';

async function takeOver(): Promise<void> {
  const { path } = A;
  const question = isOwnWindow(A.share.ro)
    ? 'Edit here instead of in your other window? What is not saved there yet can only be saved as a copy.'
    : html`<p>Take over from ${A.share.ro?.name || 'them'}?</p><br>
    <p>They are told, and anything they have not saved yet can only be saved as a copy. Best to ask them first.</p>`;
  if (!(await confirmWindow('TAKE OVER', question, 'Take over'))) return;
  if (!workInHand()) await shareReload(workInHand);
  if (A.path === path) await attach(true);
}

async function reload(): Promise<void> {
  await savesDone();
  const question = 'Reload this design? Your changes here that are not saved will be lost.';
  if (!workInHand() || (await confirmWindow('RELOAD', question, 'Reload'))) await shareReload();
}

const button = (caption: string, run: () => unknown, primary = false) =>
  html`<button class=${primary ? 'btn primary' : 'btn'} @click=${run}>${caption}</button>`;
const saveCopy = (primary = false) => button('Save a copy', () => saveDesign(true), primary);
const holder = () => html`<b>${holderName(A.share.ro)}</b>`;

const BARS: Record<NonNullable<ShareSession['state']>, () => TemplateResult> = {
  ro: () => html`
    <p>${holder()} has this design open${onDevice(A.share.ro)}. You can look and try things, but only one ${isOwnWindow(A.share.ro) ? 'window' : 'person'} edits at a time.</p>
    ${saveCopy()}${button('Take over', takeOver)}`,
  free: () => html`
    <p>${holder()} closed this design. Reload to edit it. Your changes here are not saved yet.</p>
    ${saveCopy(true)}${button('Reload and edit', reload)}`,
  newer: () => html`
    <p><b>${A.share.newerBy || 'Someone'}</b> saved a newer version of this design.${
      workInHand() ? ' If you save, yours is kept as a separate copy, so nothing is lost.' : ''
    }</p>
    ${button('Reload', reload, true)}${workInHand() ? saveCopy() : nothing}`,
  taken: () => html`
    <p>${holder()} took over editing this design. Save your changes as a copy if you want to keep them.</p>
    ${saveCopy(true)}${button('Reload', reload)}`,
};

export function startBar(): void {
  const bar = Object.assign(document.createElement('div'), {
    id: 'sharebar',
    className: 'sharebar',
    role: 'status',
  });
  document.getElementById('view')!.append(bar);
  drawBar.fill(() => {
    const { state } = A.share;
    bar.hidden = !state;
    bar.dataset.state = state ?? '';
    render(state ? BARS[state]() : nothing, bar);
  });
  // What it offers depends on whether there is work to lose.
  for (const name of ['pointerup', 'keyup'])
    addEventListener(name, () => A.share.state && setTimeout(drawBar));
  drawBar();
}
