// New, Open and Save as the window offers them: nothing is lost without a question, and a failure is told.
import { toast } from '../../ui/messages';
import { loadDoc, newDoc } from '../document/file';
import { mayLeave } from '../document/leave';
import { saveDoc } from '../document/save';
import { DESIGN_FILES } from '../document/write';

export async function newDesign(): Promise<void> {
  if (await mayLeave('A new design takes the place of this one.')) newDoc();
}

export async function openDesign(): Promise<void> {
  if (await mayLeave('Another design takes the place of this one.')) await pickAndLoad();
}

export function saveDesign(as = false): void {
  saveDoc(as).catch((error: Error) => toast(`Could not save: ${error.message}`, 'err'));
}

async function pickAndLoad(): Promise<void> {
  try {
    const picked = await globalThis.kelderonHost?.openFile({ filters: DESIGN_FILES });
    if (picked) loadDoc(picked.text, picked.path);
  } catch (error) {
    toast(`Could not open: ${(error as Error).message}`, 'err');
  }
}
