// What is new in this version: a notice until it is dismissed, and the whole list on request.
import { html, nothing } from 'lit-html';
import { APP_VERSION } from '../../base/version';
import { modal } from '../../ui/messages';
import { readStore, writeStore } from '../shell/store';
import { hideNotice, type Notice, noticeShown, putNotice, shorten } from './notice';

const NOTICE_MS = 12_000;

async function releaseNotes(): Promise<string[]> {
  // A cached copy could still hold the notes of the version before. A failed request or broken
  // JSON ends as null, which leads on to the host's notes below.
  const own = await fetch('version.json', { cache: 'no-store' })
    .then(response => response.json())
    .catch(() => null);
  if (Array.isArray(own?.notes) && own.notes.length) return own.notes.map(String);
  return (await globalThis.kelderonHost?.checkUpdate(false))?.notes ?? [];
}

/**
 * Spreading goes by whole characters, of which the first UTF-16 unit counts; `| 0` keeps the sum
 * in signed 32 bits. "ab" gives 97 * 31 + 98 = 3105. The result is part of a stored key, so
 * another formula would bring dismissed notices back.
 */
export const noteHash = (note: string): number =>
  [...note].reduce((hash, character) => (Math.imul(hash, 31) + character.charCodeAt(0)) | 0, 0);

/** Answers how to take it away again, if it was shown. */
export async function showNotice(): Promise<(() => void) | null> {
  const [note = "Help › What's New lists everything in this version.", ...more] = await releaseNotes();
  const key = `notice.${APP_VERSION}.${noteHash(note)}`;
  // Asked only after the wait for the notes: an update offer may have gone up meanwhile, and it
  // must not be replaced.
  if (readStore(key) === '1' || noticeShown()) return null;
  const hide = () => hideNotice(notice);
  const dismiss = () => writeStore(key, '1');
  const showAll = () => {
    hide();
    // Hiding does not call `onClose`, so the dismissal is stored separately.
    dismiss();
    void showWhatsNew();
  };
  const notice: Notice = {
    glyph: 'help',
    title: `New in Kelderon ${APP_VERSION}`,
    body: html`
      <p>${shorten(note, 220, 211)}</p>
      ${more.length ? html`<button class="link" @click=${showAll}>+${more.length} more in Help › What's New</button>` : nothing}`,
    onClose: dismiss,
  };
  putNotice(notice);
  // Running out of time stores nothing, so a notice that nobody closed comes again at the next
  // start.
  setTimeout(hide, NOTICE_MS);
  return hide;
}

export async function showWhatsNew(): Promise<void> {
  const notes = await releaseNotes();
  const list = html`<ul>${notes.map(note => html`<li>${note}</li>`)}</ul>`;
  modal(
    `WHAT'S NEW IN KELDERON ${APP_VERSION}`,
    html`<div class="mbody reading scroll">${notes.length ? list : 'Release notes are in version.json.'}</div>`,
  );
}
