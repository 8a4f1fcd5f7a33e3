// What a damaged file has lost. Each part of the design tells it as it is read; the user hears it in one window
// that stays.
import { html, type TemplateResult } from 'lit-html';
import { report } from '../../../ui/errlog';
import { closeModal, modal, toast } from '../../../ui/messages';
import { A } from '../../state';

/** A file that gives nothing at all. Its message is a sentence for the user; `orSay` shows it. */
export class DamagedFile extends Error {}

let told: string[] | null = null;

/** For a part that reads its document: "3 damaged items of the drawings". Nothing is told of an empty text. */
export function tellLoss(what: string): void {
  if (!what) return;
  if (told) told.push(what);
  else toast(`Left out: ${what}`, 'err');
}

/** Collects what `read` tells. When it throws, nothing was opened and nothing is lost. */
export function collectLosses(read: () => void): string[] {
  told = [];
  try {
    read();
    return told;
  } finally {
    told = null;
  }
}

export function showLosses(losses: string[]): void {
  if (!losses.length) return;
  const what = 'The file is damaged. Left out what could not be read of:';
  show(
    `${what} ${losses.join(', ')}`,
    html`<p>${what}</p>
      <ul>${losses.map(one => html`<li>${one}</li>`)}</ul>
      <p>The file itself stays as it is until you save over it.</p>`,
  );
}

export const showDamage = (text: string): void => show(text, html`<p>${text}</p>`);

function show(text: string, body: TemplateResult): void {
  // A script goes on without anybody who could close a window.
  if (!globalThis.document || A._scripting) {
    toast(text, 'err');
    return;
  }
  report('message', text);
  modal(
    'Damaged file',
    html`<div class="mbody losses">${body}</div>
      <footer class="mfoot"><button class="btn primary" @click=${closeModal}>OK</button></footer>`,
  );
}
