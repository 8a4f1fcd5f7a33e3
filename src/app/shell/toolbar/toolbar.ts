// The toolbar: which tabs there are now, the panels of the open one, and what a click on a tab does.
import { html, nothing, render } from 'lit-html';
import { icon, micon } from '../../../ui/icon';
import { closeMenus, openMenu } from '../../../ui/menu';
import { toast } from '../../../ui/messages';
import { bindTips } from '../../../ui/tooltip';
import { provided } from '../actions';
import { A } from '../../state';
import {
  activeTab,
  editorNow,
  manifestNow,
  shownTabs,
  switcherLabel,
  tabChanged,
} from '../../workspace/table';
import { choose, cmdInfo } from '../run';
import { DESIGN_PANELS, TAB_ORDER } from './design-tabs';
import { refitToolbar } from './fit-toolbar';
import { type Panel, SELECTION } from './panels';
import { selectMenuItems } from './select-menu';

type ToolbarMode = 'model' | 'sketch';

export const toolbar = (openSwitcher: (event: MouseEvent) => void) => html`
  <div class="toolbar" id="toolbar">
    <button class="workspace" id="workspace" data-caret data-menu @click=${openSwitcher}>DESIGN</button>
    <nav class="tabs" id="tabs"></nav>
    <div class="panels" id="panels"></div>
  </div>`;

function setSwitcher(label: string): void {
  const button = document.getElementById('workspace')!;
  if (button.textContent !== label) button.textContent = label;
}

// ---------- which tabs

interface Tabs {
  names: string[];
  active: string;
  /** Comes and goes with what is being edited; stands apart at the right. */
  context?: string;
}

const only = (name: string): Tabs => ({ names: [name], active: name });
const beside = (context: string): Tabs => ({ names: TAB_ORDER, active: context, context });

function tabsNow(mode: ToolbarMode): Tabs {
  const own = manifestNow();
  if (own) return { names: shownTabs(own), active: activeTab(own) };
  if (mode === 'sketch' || A.mode === 'pickPlane') return beside('SKETCH');
  if (A.flatPattern) return only('FLAT PATTERN');
  if (A.configMode) return beside('CONFIGURE');
  return { names: TAB_ORDER, active: A.tab };
}

// ---------- drawing

/** Draws the tabs and panels for what the user is doing now. */
export function setTabs(mode: ToolbarMode): void {
  const row = document.getElementById('tabs');
  if (!row) return;
  setSwitcher(switcherLabel());
  const { names, active, context } = tabsNow(mode);
  const tab = (name: string) => html`
    <button class=${name === context ? 'tab context' : 'tab'} aria-selected=${String(name === active)}
      @click=${() => clickTab(name)}>${name}</button>`;
  render([...names, ...(context ? [context] : [])].map(tab), row);
  drawPanels((manifestNow()?.tabs ?? DESIGN_PANELS)[active] ?? []);
  refitToolbar();
  provided('placeChanged')?.();
}

function drawPanels(rows: Panel[]): void {
  const box = document.getElementById('panels')!;
  render([rows.map(drawPanel), drawRest(rows)], box);
  if (box.dataset.tips) return;
  box.dataset.tips = 'on';
  bindTips(box, '.tool', tool => {
    const { name, key, tip, available } = cmdInfo((tool as HTMLElement).dataset.id!);
    return [name, available ? tip : 'Coming in a later update.', key];
  });
}

function drawPanel({ name, tools, menu = tools }: Panel) {
  const label = (event: MouseEvent) => openPanelMenu(event.currentTarget as HTMLElement, menu);
  return html`
    <section class=${name.startsWith('FINISH ') ? 'tpanel finish' : 'tpanel'}>
      <div class="tools">${tools.map(id => drawTool(id, name === 'CONSTRAINTS' && id !== 'dimension'))}</div>
      <button class="tlabel" data-caret data-menu @click=${label}>${name}</button>
    </section>`;
}

/** The panels that the window has no room for, shown by `fitToolbar` when there are any. */
function drawRest(rows: Panel[]) {
  const hidden = () => {
    const sections = [...document.querySelectorAll('#panels .tpanel')];
    return rows.filter((_, i) => sections[i].classList.contains('over'));
  };
  const open = (event: MouseEvent) =>
    openPanelMenu(
      event.currentTarget as HTMLElement,
      hidden().map(({ name, tools, menu = tools }) => [name, menu === SELECTION ? selectMenuItems() : menu]),
    );
  return html`
    <button class="rest" hidden data-menu @click=${open}>${micon('more', 20)}<span data-caret>MORE</span></button>`;
}

function drawTool(id: string, small: boolean) {
  const info = cmdInfo(id);
  const on = info.pressed || (A.mode === 'sketch' && id === A.sketcher?.tool);
  return html`
    <button class=${small ? 'tool small' : 'tool'} data-id=${id} aria-label=${info.name}
      aria-disabled=${info.available ? nothing : 'true'} aria-pressed=${on ? 'true' : nothing}
      @click=${() => choose(cmdInfo(id))}>${icon(info.icon, small ? 26 : 34)}</button>`;
}

/** Marks the button of the armed sketch tool. */
export function markTool(tool: string): void {
  for (const button of document.querySelectorAll<HTMLElement>('#panels .tool')) {
    if (button.dataset.id === tool) button.setAttribute('aria-pressed', 'true');
    else button.removeAttribute('aria-pressed');
  }
}

function openPanelMenu(label: HTMLElement, menu: NonNullable<Panel['menu']>) {
  if (label.getAttribute('aria-expanded')) return closeMenus();
  const { left, width, bottom } = label.getBoundingClientRect();
  openMenu(menu === SELECTION ? selectMenuItems() : menu, left + width / 2 - 20, bottom + 1, { by: label });
}

// ---------- a click on a tab

function clickTab(tab: string) {
  if (A.mode === 'sketch') {
    if (tab !== 'SKETCH') toast('Finish the sketch to use other tabs');
    return;
  }
  if (A.mode === 'pickPlane') {
    if (tab === 'SKETCH') return;
    A.sketcher.cancelPlanePick();
    A.tab = tab;
    return setTabs('model');
  }
  if (tab === 'CONFIGURE') return setTabs('model');
  A.configMode = false;
  const own = manifestNow();
  if (own) return openTab(own.id, tab);
  if (A.flatPattern) return;
  A.tab = tab;
  setTabs('model');
}

/** Opens a tab of the workspace on show, unless its editor says why not. */
export function openTab(workspace: string, tab: string): void {
  const editor = editorNow();
  const refusal = editor?.refuseTab?.(tab);
  if (refusal) return void toast(refusal);
  for (const tell of tabChanged) tell();
  A.tabs[workspace] = tab;
  editor?.onTab?.(tab);
  setTabs('model');
}
