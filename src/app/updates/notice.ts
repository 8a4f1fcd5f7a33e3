// The one box that tells of a release: this one, or the one that waits.
import { html, render } from 'lit-html';
import { micon } from '../../ui/icon';
import './notice.css';

export interface Notice {
  glyph: string;
  title: string;
  body: unknown;
  onClose?(): void;
}

let shown: Notice | null = null;
const panel = () => document.getElementById('notice')!;

export const noticeShown = (): boolean => shown !== null;

export function putNotice(notice: Notice): HTMLElement {
  shown = notice;
  const close = () => {
    hideNotice(notice);
    notice.onClose?.();
  };
  render(
    html`
      <header class="dhead">${micon(notice.glyph)}<span class="grow">${notice.title}</span>
        <button class="ibtn" title="Close" @click=${close}>${micon('close', 12)}</button>
      </header>
      <div class="dbody">${notice.body}</div>`,
    panel(),
  );
  panel().hidden = false;
  return panel();
}

/** Another notice that has taken its place meanwhile stays. */
export function hideNotice(notice: Notice): void {
  if (shown !== notice) return;
  shown = null;
  panel().hidden = true;
}

/** A text longer than `longest` ends after the last whole word within `within` characters. */
export const shorten = (text: string, longest: number, within = longest): string =>
  text.length > longest ? `${text.slice(0, within).replace(/ [^ ]*$/, '')}…` : text;
