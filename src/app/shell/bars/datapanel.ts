// The frame of the data panel at the left of the window; its list is drawn by the folder that
// knows the project.
import { html } from 'lit-html';
import { icon, micon } from '../../../ui/icon';
import { ask } from '../../../ui/messages';
import { A } from '../../state';
import { provided } from '../actions';

/**
 * Looked up at each call, so it starts to work as soon as a folder provides the list, and does
 * nothing before.
 */
const redraw = () => provided('renderDataPanel')?.();

/**
 * The last query is offered for editing.
 */
async function search(): Promise<void> {
  const query = await ask('Search designs', A.dpQuery);
  // Null means cancelled and keeps the old query. An empty text passes this test and is stored, so
  // the query can be cleared.
  if (query === null) return;
  A.dpQuery = query;
  redraw();
}

/**
 * The choice is stored before the redraw, since the list is drawn by code that gets no argument
 * and has to find the tab in the state.
 */
export function showDataTab(tab: 'data' | 'people'): void {
  A.dpTab = tab;
  // The buttons are marked by hand because `redraw` asks for the list alone; this template is not
  // rendered again here.
  for (const button of document.querySelectorAll<HTMLElement>('#datapanel .tab')) {
    button.setAttribute('aria-selected', String(button.dataset.tab === tab));
  }
  redraw();
}

/**
 * `data-tab` is what `showDataTab` compares to move the mark; the `aria-selected` written here
 * holds for the moment of rendering.
 */
const tab = (id: 'data' | 'people', label: string) => html`
  <button class="tab" data-tab=${id} aria-selected=${String(A.dpTab === id)}
    @click=${() => showDataTab(id)}>${label}</button>`;

/**
 * Stays hidden while no folder provides a list, even if the panel is switched on. The crumbs and
 * the list are left empty here, with ids by which they can be found and filled.
 */
export const dataPanel = () => html`
  <aside class="datapanel" id="datapanel" ?hidden=${!A.ui.data || !provided('renderDataPanel')}>
    <header>
      ${icon('design')}<span class="grow" id="hub">${provided('hubLabel')?.()}</span>${micon('down', 10)}
      <button class="ibtn" title="Refresh" @click=${redraw}>${micon('refresh')}</button>
      <button class="ibtn" title="Search" @click=${search}>${micon('search')}</button>
      <button class="ibtn" title="Close Data Panel" @click=${() => provided('dataPanel')?.(false)}>${micon('close', 12)}</button>
    </header>
    <nav class="tabs">${tab('data', 'Data')}${tab('people', 'People')}</nav>
    <div class="acts">
      <button class="btn" @click=${() => provided('dataUpload')?.()}>Upload</button>
      <button class="btn" @click=${() => provided('dataNewFolder')?.()}>New Folder</button>
      <span class="grow"></span>
      <button class="ibtn" title="Project folder" @click=${() => provided('dataPickRoot')?.()}>${micon('gear')}</button>
    </div>
    <p class="crumbs" id="crumbs"></p>
    <ul class="scroll" id="datalist"></ul>
  </aside>`;
