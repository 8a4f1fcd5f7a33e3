// A window with tables, which can be saved as CSV.
import { html } from 'lit-html';
import { safeName } from '../../base/file-names';
import { CLOSE } from '../../ui/form';
import { modal } from '../../ui/messages';
import { orSay } from '../document/say';
import { exportFile } from '../document/write';
import { A } from '../state';
import './report.css';

/**
 * Describes a report and shows it: the caller brings finished tables and a function for the CSV
 * text, and the window adds the buttons and the saving.
 */
export interface Report {
  title: string;
  tables: unknown;
  /** Stands at the left of the buttons. */
  setting?: unknown;
  csv: { suffix: string; text: () => string; saved: string };
}

export function showReport({ title, tables, setting, csv }: Report): void {
  const name = `${safeName(A.docName)} ${csv.suffix}.csv`;
  // The text is made at each click, so it follows the data of that moment, while the file name is
  // fixed when the window opens.
  const save = () => orSay(exportFile({ name, data: csv.text(), said: csv.saved }));
  modal(
    title,
    html`<div class="mbody scroll shop-report">${tables}</div>
      <footer class="mfoot">
        ${setting}
        <button class="btn" @click=${save}>Export CSV</button>
        <button class="btn primary" @click=${CLOSE[1]}>Close</button>
      </footer>`,
  );
}
