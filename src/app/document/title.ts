import { A } from '../state';

/** Shows the design's name, with a dot while it has changes that are not saved. */
export function updateTitle(): void {
  if (!globalThis.document) return;
  const tab = document.getElementById('docTitle');
  if (tab) tab.textContent = A.docName + (A.dirty ? ' •' : '');
  document.title = `${A.docName} - Kelderon`;
}

export function markChanged(): void {
  A.dirty = true;
  updateTitle();
}
