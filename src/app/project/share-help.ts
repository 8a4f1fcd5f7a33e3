// How two people come to share a project folder, and opening the one that somebody else shared.
import { html } from 'lit-html';
import { KEEP } from '../../../contract/share';
import { closeModal, modal, toast } from '../../ui/messages';
import { orSay } from '../document/say';
import { dataRoot } from '../document/write';
import { showDataTab } from '../shell/bars/datapanel';
import { dataPickRoot, folderName } from './folders';
import { loadMembers, saveMembers } from './members';

/**
 * Opens a shared project folder, or explains in a window how to share one's own. Both ways end in
 * the member list: opening a folder reads it, and the help window reads it and then writes it into
 * the folder. Without the desktop host, or when no folder is picked, opening stops before anything
 * is read.
 */
export async function shareOpenProject(): Promise<void> {
  if (!globalThis.kelderonHost) return toast('Shared projects work in the desktop app');
  const folder = await dataPickRoot();
  if (!folder) return;
  await loadMembers();
  showDataTab('data');
  toast(`Opened ${folderName(folder)}. Its designs are in the Data panel.`);
}

/**
 * The window shows the folder it was made with, so it is closed and made anew for the new one.
 * When the choice is cancelled it stays closed.
 */
async function useAnother(): Promise<void> {
  closeModal();
  if (await dataPickRoot()) await shareHelp();
}

export async function shareHelp(): Promise<void> {
  // Read once for the whole window: the path in the text and the button that shows the folder use
  // the same value.
  const root = await dataRoot();
  const show = () =>
    root
      ? orSay(kelderonHost!.showItem(root), 'Could not show the folder: ')
      : toast('This works in the desktop app');
  modal(
    'SHARE THIS PROJECT',
    html`
      <div class="mbody scroll"><div class="prose sharehelp">
        <p>Two or more people can work on the same Kelderon project. There is no account and nothing to pay for: the project is a folder, and you share the folder.</p>
        <ol>
          <li><b>Put the project folder where you can both reach it.</b>
            <p>A folder inside OneDrive, Google Drive or Dropbox will do, and so will a shared drive at work.</p>
            <p title=${root ?? ''}>Yours is now: ${root ?? 'not set'}</p>
            <p><button class="btn" @click=${show}>Show my project folder</button>
              <button class="btn" @click=${useAnother}>Use a different folder…</button></p></li>
          <li><b>Share that folder with the other person</b>
            <p>Do it the way your drive service shares any folder, and give them permission to edit.</p></li>
          <li><b>They open it in Kelderon.</b>
            <p>They install Kelderon and wait for the folder to arrive. Then they open the Data panel, pick People and click "Open a shared project".</p></li>
        </ol>
        <p><b>What Kelderon does for you</b></p>
        <ul>
          <li>It shows who has each design open. One person edits at a time; anyone else can look and save a copy.</li>
          <li>It keeps the last ${KEEP} saves of every design, with who saved and when (File, then History).</li>
          <li>No save replaces another's. When two clash, the second is kept as its own copy.</li>
        </ul>
        <p class="faint">A drive service takes a moment to copy a save to the other computer. Wait until it shows that it has finished before you close your computer, and before the other person opens the design.</p>
      </div></div>
      <footer class="mfoot"><button class="btn primary" @click=${closeModal}>OK</button></footer>`,
  );
  // The list travels with the folder.
  if (!root) return;
  // Reading comes first because, if the list is not in memory yet, it adds the user as a Member to
  // a file that already has people. An exchange with an edit, like the one that follows, does not
  // do that.
  await loadMembers();
  // Without an argument `saveMembers` passes an edit that changes nothing. That is enough to have
  // the file written in a folder that has none yet, which reading alone does not do. If the
  // writing fails, no message is shown, since the user asked for no change.
  await saveMembers();
}
