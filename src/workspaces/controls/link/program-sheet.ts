// The window with the program as it is entered on an easyE4.
import { html } from 'lit-html';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { printHTML } from '../../../app/reports/print';
import { inTag, printPage } from '../../../engine/panel/paper';
import { easyHTML } from '../../../engine/plcconv';
import { closeModal, modal } from '../../../ui/messages';
import { ui } from '../core';

/** For the window and the paper alike. */
const STYLE = `
  .ezwrap { display: flex; gap: 24px; align-items: flex-start }
  .ezwrap h3 { margin: 10px 0 6px; font-size: 13px; font-weight: 600 }
  .ezwrap b { font-weight: 600 }
  .ezwrap table { width: 100%; border-collapse: collapse }
  .ezwrap :is(th, td) { padding: 2px 6px; border-bottom: 1px solid #8886; text-align: left }
  .ezwrap ul { padding-left: 16px; list-style: disc }
  .ezwrap li { margin-bottom: 4px }
  .ezcol { flex: 1 }
  .ezcol.wide { flex: 0 0 400px }
  .ez { margin-bottom: 10px; break-inside: avoid }
  .ezh em { color: #d97c22 }
  .ezc { margin: 2px 0; opacity: 0.75 }`;

/**
 * The sheet is made once, when the window opens, and the same string goes to the window and the
 * printer, so the two cannot differ. The h1 is joined on for paper only, as the window has its own
 * title. `unsafeHTML` parses the string as markup instead of showing it as text, so `easyHTML` has
 * to escape whatever it takes from the project. A style element reaches beyond its own window, so
 * each rule in STYLE begins with an `ez` class.
 */
export function ctEasy(): void {
  const sheet = easyHTML(ui.proj).html;
  const heading = inTag('h1', `${ui.proj.name} — easyE4 program sheet`);
  const print = () => printHTML(printPage('easyE4 program', 'portrait', heading + sheet, STYLE));
  modal(
    'easyE4 PROGRAM SHEET',
    html`
      <div class="mbody scroll plc-sheet">${unsafeHTML(`<style>${STYLE}</style>${sheet}`)}</div>
      <footer class="mfoot">
        <button class="btn primary" @click=${print}>Print</button>
        <button class="btn" @click=${closeModal}>Close</button>
      </footer>`,
  );
}
