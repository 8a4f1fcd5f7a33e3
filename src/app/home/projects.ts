// The project folder and the folders in it. A click on one shows it in the data panel.
import { html } from 'lit-html';
import type { DirListing } from '../../../contract/bridge';
import { micon } from '../../ui/icon';
import { dataRoot } from '../document/write';
import { provided } from '../shell/actions';
import { dataNewFolder, dataPickRoot } from '../project/folders';
import { A } from '../state';
import { closeHome } from './state';
import { card, inProject } from './parts';

/** A text stands in place of the cards. */
let shown: (DirListing & { root: string }) | string = 'Loading…';

export async function fillProjects(): Promise<void> {
  try {
    const root = await dataRoot();
    shown = root ? { root, ...(await kelderonHost!.listDir(root)) } : 'Open the desktop app to see projects.';
  } catch (error) {
    shown = `The project folder could not be read: ${(error as Error).message}`;
  }
}

async function openProject(root: string, folder?: string): Promise<void> {
  A.dpDir = folder ? await kelderonHost!.joinPath([root, folder]) : null;
  closeHome();
  provided('dataPanel')?.(true);
}

const cards = ({ root, files, dirs }: Exclude<typeof shown, string>) => html`
  <div class="samples">
    ${card('folder', 'Default Project', `${files.length} ${files.length === 1 ? 'design' : 'designs'}`, () => openProject(root))}
    ${dirs.map(name => card('folder', name, 'Folder', () => openProject(root, name)))}
  </div>`;

export const projectsPage = () => html`
  <h2 class="title">Projects</h2>
  <div class="row">
    <button class="btn primary" @click=${inProject(dataNewFolder)}>${micon('plus', 13)}New Project</button>
    <button class="btn" @click=${inProject(dataPickRoot)}>${micon('gear', 14)}Change project folder…</button>
  </div>
  ${typeof shown === 'string' ? html`<p class="dim empty">${shown}</p>` : cards(shown)}`;
