// The preferences window. Edits go into a working copy, which Apply and OK hand over; Escape leaves it
// waiting for the next time.
import { html, nothing } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { icon, micon } from '../../../ui/icon';
import '../../../ui/look/windows.css';
import { closeModal, showBox } from '../../../ui/messages';
import { A } from '../../state';
import { applyPrefs } from '../apply';
import { PREF_PAGES } from '../pages';
import { prefDefaults, prefs } from '../store';
import { type Editor, isIdle, renderRow } from './controls';
import './preferences.css';
import { PREF_TREE, type PrefNode, pathTo } from './tree';

/**
 * The key of the page on view. It lives outside the draft, so reset can show the same page again.
 */
let shown = 'general';
/** Grows whenever the controls have to be made anew from the working copy. */
let filling = 0;

export function showPrefs(page = 'general'): void {
  // Edits left waiting by Escape are still dirty and are kept. Otherwise the draft is read afresh,
  // so that choices made elsewhere since then are in it.
  if (!A.prefDirty) A.prefDraft = prefs();
  turnTo(page);
  document.querySelector<HTMLElement>('.modal.prefs')!.focus();
}

function turnTo(page: string): void {
  shown = page;
  // A new key makes lit-html throw the page away and build new controls, which then take their
  // first values from the draft.
  filling++;
  // Opens the branches above the page as well, or its entry could stay hidden in the tree.
  for (const { k } of pathTo(page)) A.prefOpen.add(k);
  draw();
}

/**
 * The record is a getter because showPrefs and close replace A.prefDraft. A reference kept here
 * would go on pointing to an old draft.
 */
const editor: Editor = {
  get record() {
    return A.prefDraft!;
  },
  set(key, value) {
    editor.record[key] = value;
    A.prefDirty = true;
    // Draws without raising filling, so the field being typed in stays the same element and keeps
    // its focus.
    draw();
  },
  // Uses editor and not this, because the custom rows receive this function detached from its
  // object.
  reset(keys) {
    const defaults = prefDefaults();
    for (const key of keys) editor.record[key] = defaults[key];
    A.prefDirty = true;
    turnTo(shown);
  },
};

/**
 * The draft counts as clean only after applyPrefs has returned. If that throws, the edits stay
 * waiting.
 */
function apply(): void {
  applyPrefs(editor.record);
  A.prefDirty = false;
}

/**
 * Drops the draft with its edits, which suits Cancel. OK calls it only after they have been
 * applied.
 */
function close(): void {
  closeModal();
  A.prefDraft = null;
  A.prefDirty = false;
}

/** A number that cannot be read waits to be corrected. */
const whenSound = (act: () => void) => () => {
  // Only the page on view is in the document, so turning the page passes this check too. Otherwise
  // the unreadable text would vanish with its field.
  const wrong = document.querySelector<HTMLInputElement>('.prefs [aria-invalid]');
  if (wrong) wrong.focus();
  else act();
};

/**
 * Apply goes on with draw, which greys out its button again, and OK goes on with close.
 */
const applyThen = (next: () => void) =>
  whenSound(() => {
    apply();
    next();
  });

function toggle(key: string): void {
  // The delete call returns false when the key was not there, which means that the branch was
  // closed and has to open.
  if (!A.prefOpen.delete(key)) A.prefOpen.add(key);
  draw();
}

/**
 * Children are drawn only under an open branch. A page without children can be in A.prefOpen too,
 * since turnTo adds the page itself, hence the optional call on c.
 */
const branch = ({ k, t, c }: PrefNode, depth: number): unknown => html`
  <div class="trow" style="--d: ${depth}">
    ${c ? html`<button class="twist" aria-label=${t} aria-expanded=${String(A.prefOpen.has(k))} @click=${() => toggle(k)}>${micon('down', 10)}</button>` : html`<i class="twist"></i>`}
    <button class="pill" data-page=${k} aria-current=${k === shown ? 'page' : nothing} @click=${whenSound(() => turnTo(k))}>${t}</button>
  </div>
  ${A.prefOpen.has(k) ? c?.map(child => branch(child, depth + 1)) : nothing}`;

function renderPrefPage(key: string) {
  // A key without a page gives an empty one instead of an error.
  const { head, rows } = PREF_PAGES[key] ?? { head: '', rows: [] };
  return html`
    <div class="ppage scroll">
      <h3>${head}</h3>
      ${rows.some(isIdle) ? html`<p class="message info">${micon('info', 14)}Dimmed settings have no effect in this version.</p>` : nothing}
      ${rows.map(row => renderRow(editor, row))}
    </div>`;
}

/**
 * Describes the whole window each time, and lit-html changes only what differs. The local name
 * window hides the global one in here.
 */
function draw(): void {
  const window = html`
    <section class="modal prefs" role="dialog" aria-modal="true" aria-label="Preferences" tabindex="-1">
      <header class="mhead">
        ${icon('design', 14)}<span class="grow">Preferences</span>
        <button class="ibtn" title="Close" @click=${close}>${micon('close', 12)}</button>
      </header>
      <div class="two">
        <nav class="ptree scroll">${PREF_TREE.map(node => branch(node, 0))}</nav>
        ${keyed(filling, renderPrefPage(shown))}
      </div>
      <footer class="mfoot">
        <button class="btn" @click=${() => editor.reset(Object.keys(prefDefaults()))}>Restore Defaults</button>
        <span class="info" title="Preferences are saved on this PC">${micon('info', 14)}</span>
        <button class="btn end" ?disabled=${!A.prefDirty} @click=${applyThen(draw)}>Apply</button>
        <button class="btn primary" @click=${applyThen(close)}>OK</button>
        <button class="btn" @click=${close}>Cancel</button>
      </footer>
    </section>`;
  // A click beside the window does not close it.
  showBox(window, () => undefined);
}
