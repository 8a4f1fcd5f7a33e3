// The model browser: the tree over the view, drawn anew from the state whenever something changed.
import { render } from 'lit-html';
import { drawBrowser } from '../document/hooks';
import { A } from '../state';
import { editorNow } from '../workspace/table';
import './browser.css';
import { designRows } from './design';
import { treeRows } from './row';
import { initTreeScroll } from './scroll';

export * from './hooks';
export type { Row } from './row';

drawBrowser.fill(renderBrowser);

export function renderBrowser(): void {
  const place = globalThis.document?.getElementById('tree');
  if (!place || !A.viewer) return;
  initTreeScroll();
  const own = editorNow()?.tree?.() ?? designRows();
  render(Array.isArray(own) ? treeRows(own) : own, place);
}
