// Editors are fetched when they are first needed, and then join the window's tables.
import { toast } from '../../ui/messages';
import { designChanged } from '../document/hooks';
import { unsavedWork } from '../document/leave';
import { addUndoEditor } from '../document/undo';
import { addScriptServices } from '../script-services';
import { EDITORS, MANIFESTS } from './table';
import type { Editor } from './types';

export async function loadEditor(id: string): Promise<Editor> {
  const { editor } = await MANIFESTS.get(id)!.editor();
  if (!EDITORS.has(id)) join(id, editor);
  return editor;
}

function join(id: string, editor: Editor): void {
  EDITORS.set(id, editor);
  if (editor.undo) addUndoEditor(id, editor.undo);
  if (editor.unsaved) unsavedWork.push(editor.unsaved);
  if (editor.designChanged) designChanged.push(editor.designChanged);
  addScriptServices(editor.services ?? {});
}

/** Runs at once when the editor is there, else as soon as it is. */
export async function withEditor(id: string, use: (editor: Editor) => unknown): Promise<void> {
  const editor = EDITORS.get(id) ?? (await loadEditor(id).catch(sayNotLoaded));
  if (editor) use(editor);
}

function sayNotLoaded(error: Error): void {
  toast(
    `A part of the program could not be loaded. Save your work and start Kelderon again. ${error.message}`,
    'err',
  );
}

/** A script cannot wait in the middle of a call, so all that it may call is loaded before it runs. */
export async function loadEditors(): Promise<void> {
  await Promise.all([...MANIFESTS.keys()].filter(id => !EDITORS.has(id)).map(loadEditor));
}

/** Programs beside the window use what the editors publish on the page. One at a time, and the user comes first. */
export async function loadEditorsWhenIdle(): Promise<void> {
  for (const id of MANIFESTS.keys()) {
    await new Promise(done => requestIdleCallback(done));
    // One message is enough where none can be loaded.
    if (!(await loadEditor(id).catch(sayNotLoaded))) return;
  }
}
