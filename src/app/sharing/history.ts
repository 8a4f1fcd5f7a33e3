// The window HISTORY: the kept saves of a design, to be opened as a copy or restored.
import { html, nothing } from 'lit-html';
import { type HistoryVersion, KEEP } from '../../../contract/share';
import { designName } from '../../base/file-names';
import { closeModal, confirmWindow, modal, toast } from '../../ui/messages';
import { designSession, loadDoc } from '../document/file';
import { drawBrowser } from '../document/hooks';
import { hasUnsavedWork } from '../document/leave';
import { savesDone } from '../document/design-file/save';
import { orSay } from '../document/say';
import { markChanged } from '../document/title';
import { initials } from '../shell/user';
import { A } from '../state';
import { askStore, shareOn } from './store';
import { fileSize, shareWhen } from './words';

export async function shareHistory(path = A.path): Promise<void> {
  if (!shareOn()) return toast('History works in the desktop app');
  if (!path) return toast('Save this design first. After that, every save is kept in its history.');
  const answer = await orSay(askStore('versions', { file: path }), 'Could not read the history: ');
  if (answer) showVersions(path, answer.list);
}

function showVersions(path: string, list: HistoryVersion[]): void {
  const use = (version: HistoryVersion, question: string, how: Use) => async () => {
    const text = await orSay(textIfAgreed(path, version, question));
    if (text === undefined) return showVersions(path, list);
    closeModal();
    await orSay((async () => how(text, path, version))());
  };
  const restorable = path === A.path && !A.share.ro;
  const row = (version: HistoryVersion, i: number) => html`
    <li>
      <i class="avatar">${initials(version.by)}</i>
      <span class="grow">${shareWhen(version.at)} ${i ? nothing : html`<em class="tag">newest</em>`}
        <small>${version.by} · ${fileSize(version.size)}</small></span>
      ${i && restorable ? html`<button class="btn" @click=${use(version, 'Restore', restore)}>Restore</button>` : nothing}
      <button class="btn" @click=${use(version, 'Open', openCopy)}>Open a copy</button>
    </li>`;
  modal(
    'HISTORY',
    html`
      <div class="mbody scroll versions">
        <p class="dim">Every save of <b>${designName(path)}</b> is kept here, newest first. Kelderon keeps the last ${KEEP}.</p>
        ${list.length ? html`<ul>${list.map(row)}</ul>` : html`<p>Nothing yet. The history starts with the next save.</p>`}
      </div>
      <footer class="mfoot"><button class="btn" @click=${closeModal}>Close</button></footer>`,
  );
}

/** Undefined when the user keeps what is open. The question comes last, so that it covers all that is lost. */
async function textIfAgreed(file: string, { id }: HistoryVersion, verb: string): Promise<string | undefined> {
  const session = designSession;
  const { text } = await askStore('version', { file, id });
  await savesDone();
  const question = `${verb} this version? Changes to the current design that are not saved will be lost.`;
  if (hasUnsavedWork() && !(await confirmWindow('UNSAVED CHANGES', question, verb))) return undefined;
  return session === designSession ? text : undefined;
}

type Use = (text: string, path: string, version: HistoryVersion) => void;

/** The old content goes on from the newest revision; with its own it would look like a clash. */
const restore: Use = (text, path, { at }) => {
  const [{ base }, { rev, version }] = [A.share, A];
  loadDoc(text, path);
  A.share.base = base;
  Object.assign(A, { rev, version });
  markChanged();
  toast(`Restored the version from ${shareWhen(at)}. Save to keep it.`);
};

const openCopy: Use = (text, path, { at }) => {
  loadDoc(text);
  A.docName = `${designName(path)} (${shareWhen(at).replace(/[\\/:]/g, '-')})`;
  markChanged();
  drawBrowser();
  toast('Opened a copy of the old version. Save it under its own name to keep it.');
};
