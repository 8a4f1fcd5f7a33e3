// The window that lists what went wrong.
import { html, nothing } from 'lit-html';
import type { ErrorReport } from '../../../../contract/bridge';
import { list } from '../../../ui/errlog';
import { closeModal, modal } from '../../../ui/messages';
import { SHOW_FILE } from '../file-manager';

const SHOWN = 30;

export async function showErrorLog(): Promise<void> {
  const host = globalThis.kelderonHost;
  const saved = (await host?.readErrors?.().catch(() => null)) ?? null;
  const entries = saved?.entries ?? list().reverse();
  const clear = async () => {
    await host!.clearErrors();
    showErrorLog();
  };
  modal(
    'Error Log',
    html`
      <div class="mbody scroll errors">
        ${
          saved
            ? html`<p>
                Saved in <code>${saved.file}</code>. Nothing is sent anywhere. When something goes wrong, an AI
                coding assistant that can read this file may find out why.
              </p>`
            : html`<p>This copy runs in a browser, so the log lives only until the page closes.</p>`
        }
        ${entries.length ? entries.slice(0, SHOWN).map(entry) : html`<p><b>No errors written down.</b></p>`}
      </div>
      <footer class="mfoot">
        ${
          saved
            ? html`<button class="btn" @click=${() => host!.showErrors()}>${SHOW_FILE}</button>
                <button class="btn" @click=${clear}>Clear</button>`
            : nothing
        }
        <button class="btn primary" @click=${closeModal}>Close</button>
      </footer>`,
  );
}

function entry({ kind, time, message, repeatsBefore, where }: ErrorReport) {
  const repeats = repeatsBefore ? ` · repeated ${repeatsBefore} more time(s)` : '';
  const place = where?.workspace
    ? `in ${where.workspace}${where.design ? ` · ${where.design}` : ''}${where.command ? ` · during ${where.command}` : ''}`
    : '';
  return html`
    <section>
      <p><b>${kind}</b> · ${time ? new Date(time).toLocaleString() : ''}${repeats}</p>
      <p>${message}</p>
      ${place ? html`<p class="faint">${place}</p>` : nothing}
    </section>`;
}
