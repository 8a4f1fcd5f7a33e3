// What the user does with files: New, Open, Save, versions, recovery. Each asks before work is lost
// and says why it failed.
import { html } from 'lit-html';
import { safeName } from '../../base/file-names';
import { closeModal, modal, toast } from '../../ui/messages';
import { provided } from '../shell/actions';
import { A } from '../state';
import { docJSON, loadDoc, newDoc } from './file';
import { mayLeave } from './leave';
import { copies, type RecoveryEntry } from './recovery';
import { saveDoc } from './save';
import { orSay } from './say';
import { markChanged } from './title';
import { DESIGN_FILES, dataFolder, inDataFolder, writeFile } from './write';

export async function newDesign(): Promise<void> {
  if (await mayLeave('Start a new design?')) newDoc();
}

export const saveDesign = (as = false) => orSay(saveDoc(as));

export const openDoc = () => orSay(chooseAndOpen());

async function chooseAndOpen(): Promise<void> {
  const file = globalThis.kelderonHost
    ? await kelderonHost!.openFile({ filters: DESIGN_FILES })
    : await pickFile('.kelderon,.json');
  if (file && (await mayLeave('Open this design?'))) loadDoc(file.text, file.path);
}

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
  const before = A.version;
  try {
    if (!(await dataFolder())) return void (await saveDesign(true));
    let path: string | null;
    do {
      A.version++;
      path = await inDataFolder(`${safeName(A.docName)} v${A.version}.kelderon`);
    } while (await kelderonHost!.fileInfo(path!));
    await writeFile('', docJSON(), DESIGN_FILES, path);
  } catch (error) {
    A.version = before;
    return toast(`Could not save the version: ${(error as Error).message}`, 'err');
  }
  const { version } = A;
  // The copy is there; the design itself stays marked as changed when it cannot be saved.
  if (A.path) await saveDesign();
  toast(`Saved version v${version}`);
  provided('renderDataPanel')?.();
}

export async function recoverDocuments(): Promise<void> {
  const list = (await orSay(copies())) ?? [];
  const row = (copy: RecoveryEntry) => html`
    <tr><td>${copy.name}</td><td>${new Date(copy.t).toLocaleString()}</td>
      <td class="num"><button class="btn" @click=${() => orSay(recover(copy))}>Recover</button></td></tr>`;
  modal(
    'RECOVER DOCUMENTS',
    html`<div class="mbody scroll">${
      list.length
        ? html`<table class="table">${list.map(row)}</table>`
        : 'No recovery files yet. Kelderon keeps a copy of your unsaved work every few minutes while you model.'
    }</div>`,
  );
}

async function recover({ name, doc }: RecoveryEntry): Promise<void> {
  if (!(await mayLeave('Open this design?'))) return recoverDocuments();
  loadDoc(doc);
  // It lies in no file yet.
  markChanged();
  closeModal();
  toast(`Recovered ${name}`);
}
