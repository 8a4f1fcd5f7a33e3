// The data panel at the left of the window: the project's designs and its people.
import { nothing, render } from 'lit-html';
import { fileActions } from '../document/file-menu';
import { dataRoot } from '../document/write';
import { provide } from '../shell/actions';
import { showDataTab } from '../shell/bars/datapanel';
import { saveUi } from '../shell/state';
import { A } from '../state';
import { crumbs, folderCards, line } from './data-tab';
import { dataNewFolder, dataPickRoot, dataUpload } from './folders';
import { people } from './people-tab';
import './project.css';
import { shareHelp } from './share-help';
import { currentUser, hubLabel } from './user';

const part = (id: string) => document.getElementById(id)!;

function toggleDataPanel(open = !A.ui.data): void {
  A.ui.data = open;
  saveUi(A.ui);
  void renderDataPanel();
}

let drawings = 0;
/** The tab or the folder that the list belongs to. */
let listed: string | null = null;

async function renderDataPanel(): Promise<void> {
  const list = globalThis.document?.getElementById('datalist');
  if (!list) return;
  part('datapanel').hidden = !A.ui.data;
  part('databutton').setAttribute('aria-pressed', String(A.ui.data));
  if (!A.ui.data) return;

  const drawing = ++drawings;
  const root = await dataRoot();
  const folder = A.dpDir ?? root;
  const onPeople = A.dpTab === 'people';
  render(onPeople ? nothing : crumbs(root, folder), part('crumbs'));
  // While a slow folder is read, the designs of the one before must not stand under its name.
  const place = onPeople ? A.dpTab : folder;
  if (place !== listed) render(line('Reading…'), list);
  listed = place;
  const content = await (onPeople
    ? people(root)
    : folder
      ? folderCards(folder)
      : line('Open the desktop app to browse your design files.'));
  if (drawing === drawings) render(content, list);
}

function switchUser(): void {
  toggleDataPanel(true);
  showDataTab('people');
}

provide({
  dataPanel: toggleDataPanel,
  renderDataPanel,
  dataPickRoot,
  dataNewFolder,
  dataUpload,
  hubLabel,
  currentUser,
  switchUser,
});
fileActions.share = shareHelp;
