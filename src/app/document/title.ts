import { A } from '../state';
import { drawBrowser, showUndoSteps } from './hooks';
import { designUnsaved } from './design-file/unsaved';
import { savedHere, unsavedHere } from './design-file/unsaved-windows';

/** Shows the design's name, with a dot while it has changes that are not saved, and whether they can be undone. */
export function updateTitle(): void {
  if (!globalThis.document) return;
  const unsaved = designUnsaved();
  if (unsaved) unsavedHere(A.docName);
  else void savedHere();
  const tab = document.getElementById('docTitle');
  if (tab) tab.textContent = A.docName + (unsaved ? ' •' : '');
  document.title = `${A.docName} - Kelderon`;
  showUndoSteps();
}

export function markChanged(): void {
  A.dirty = true;
  updateTitle();
}

/** For what the tree shows and no undo step keeps: names, groups, views. */
export function changeTree(change: () => void): void {
  change();
  markChanged();
  drawBrowser();
}
