// What the user does with files: New, Open, Save, versions, recovery. Each asks before work is lost
// and says why it failed.
import { html, nothing } from 'lit-html';
import type { OpenedFile } from '../../../contract/bridge';
import { safeName } from '../../base/file-names';
import { closeModal, modal, toast } from '../../ui/messages';
import { provided } from '../shell/actions';
import { A } from '../state';
import { docJSON, loadDoc, newDoc, parseDesign } from './file';
import { mayLeave } from './leave';
import { copies, copyTime, type RecoveryEntry } from './design-file/recovery';
import { inTurn, saveDoc } from './design-file/save';
import { leaveCopy, WINDOW_LOCK } from './design-file/unsaved-windows';
import { orSay } from './say';
import { markChanged } from './title';
import { DESIGN_FILES, inDataFolder, writeFile } from './write';

export async function newDesign(): Promise<void> {
  if (await mayLeave('Start a new design?')) newDoc();
}

export const saveDesign = (as = false) => orSay(saveDoc(as, null, true));

export const openDoc = () => orSay(chooseAndOpen());

async function chooseAndOpen(): Promise<void> {
  const file = await pickDesign('.kelderon,.json');
  if (file) await openFile(file);
}

export async function openFile({ text, path }: OpenedFile): Promise<void> {
  // Nobody should give up a design for a file that cannot be opened.
  parseDesign(text, path);
  const { rev } = A;
  if (!(await mayLeave('Open this design?'))) return;
  const host = globalThis.kelderonHost;
  // It may be the very file that was saved in answer to the question.
  if (rev === A.rev || !host) loadDoc(text, path);
  else await openFile({ text: await host.readText(path), path });
}

/** Asks for a design and reads it; null when the user cancelled. `accept` is for a page without a host. */
export const pickDesign = (accept: string): Promise<OpenedFile | null> =>
  globalThis.kelderonHost?.openFile({ filters: DESIGN_FILES }) ?? pickFile(accept);

/** The browser's own file picker, for a page without a host. */
function pickFile(accept: string): Promise<{ path: string; text: string } | null> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  return new Promise((resolve, reject) => {
    input.onchange = () => {
      const file = input.files?.[0];
      if (file) file.text().then(text => resolve({ path: file.name, text }), reject);
      else resolve(null);
    };
    input.oncancel = () => resolve(null);
    input.click();
  });
}

/** Writes the design beside its file under the next free number. */
export async function saveVersion(): Promise<void> {
  if (!globalThis.kelderonHost) return toast('Versions work in the desktop app');
  const version = await orSay(inTurn(writeVersion), 'Could not save the version: ');
  if (!version) return;
  if (A.path) {
    // The file of the design remembers the number too.
    markChanged();
    await saveDesign();
  }
  toast(`Saved version v${version}`);
  provided('renderDataPanel')?.();
}

/** The number of the copy; undefined when there is no folder for it. */
async function writeVersion(): Promise<number | undefined> {
  const before = A.version;
  const name = safeName(A.docName);
  let version = before;
  let path: string | null;
  do {
    path = await inDataFolder(`${name} v${++version}.kelderon`);
    if (!path) return void saveDesign(true);
  } while (await kelderonHost!.fileInfo(path));
  A.version = version;
  try {
    await writeFile('', docJSON(), DESIGN_FILES, path);
  } catch (error) {
    A.version = before;
    throw error;
  }
  return version;
}

export async function recoverDocuments(): Promise<void> {
  const list = (await orSay(copies())) ?? [];
  const newest = list.reduce<RecoveryEntry | undefined>((a, b) => (a && a.t > b.t ? a : b), undefined);
  const row = (copy: RecoveryEntry) => html`
    <tr aria-selected=${copy === newest ? 'true' : nothing}>
      <td>${copy.name}${copy === newest ? html` <b>— the newest</b>` : nothing}</td>
      <td>${copyTime(copy.t)}</td>
      <td class="num"><button class=${copy === newest ? 'btn primary' : 'btn'} @click=${() => orSay(recover(copy))}>Recover</button></td></tr>`;
  modal(
    'RECOVER DOCUMENTS',
    html`<div class="mbody scroll">${
      list.length
        ? html`<table class="table">${list.map(row)}</table>`
        : 'No recovery files yet. Kelderon keeps a copy of your unsaved work every few minutes while you model.'
    }</div>`,
  );
}

async function recover(copy: RecoveryEntry): Promise<void> {
  if (!(await mayLeave('Open this design?'))) return recoverDocuments();
  loadDoc(copy.doc);
  // It lies in no file yet.
  markChanged();
  closeModal();
  // Until this window makes one of its own, this is what another crash leaves of its work.
  await leaveCopy({ ...copy, window: WINDOW_LOCK });
  toast(`Recovered ${copy.name}`);
}
