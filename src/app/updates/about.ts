// What the program is, what it stands on, and where other programs reach it.
import { html, nothing } from 'lit-html';
import { APP_VERSION } from '../../base/version';
import { modal } from '../../ui/messages';
import { orSay } from '../document/say';
import { SHOW_FILE } from '../shell/file-manager';
import { linkAddress, noLink } from '../shell/link';

const showStatusFile = async (folder: string) =>
  kelderonHost!.showItem(await kelderonHost!.joinPath([folder, 'status.json']));

const linkFolder = (folder: string | null) => html`
  <p>Link folder (this copy of Kelderon reads commands here):<br><code>${folder ?? '…'}</code></p>
  <button class="btn" ?disabled=${!folder} @click=${() => orSay(showStatusFile(folder!), 'Could not show the folder: ')}>${SHOW_FILE}</button>`;

export async function showAbout(): Promise<void> {
  const host = globalThis.kelderonHost;
  const folder = await host?.linkDir().catch(() => null);
  modal(
    'ABOUT KELDERON',
    html`
      <div class="mbody reading">
        <p><b>Kelderon ${APP_VERSION}</b> — parametric CAD by Pellatornworks.</p>
        <p>Geometry by OpenCASCADE Technology, the 3D view by three.js, Python by Pyodide.</p>
        <p>Automation link: ${linkAddress ? `listens at ${linkAddress}` : noLink()}</p>
        ${host ? linkFolder(folder ?? null) : nothing}
      </div>`,
  );
}
