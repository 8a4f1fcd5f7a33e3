// The toolbar: which tabs there are now, the panels of the open one, and what a click on a tab does.
import { html, nothing, render } from 'lit-html';
import { icon } from '../../../ui/icon';
import { closeMenus, openMenu } from '../../../ui/menu';
import { toast } from '../../../ui/messages';
import { bindTips } from '../../../ui/tooltip';
import { A } from '../../state';
import { fitToolbar } from './fit-toolbar';
import { openWorkspaceMenu } from '../bars/menus';
import { type PanelRow, SELECTION } from './panels';
import { choose, cmdInfo } from '../run';
import { selectMenuItems } from './select-menu';
import { isGenerative, study } from '../study';
import { MFG_TABS, PANELS, TAB_ORDER } from './tabs';
import { TIPS } from './tips';
import { currentWorkspace, WORKSPACES } from '../../workspace/switch';

type ToolbarMode = 'model' | 'sketch';

export const toolbar = () => html`
  <div class="toolbar" id="toolbar">
    <button class="workspace" id="workspace" data-caret data-menu @click=${openWorkspaceMenu}>DESIGN</button>
    <nav class="tabs" id="tabs"></nav>
    <div class="panels" id="panels"></div>
  </div>`;

export function setSwitcher(label: string): void {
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

const WORKSPACE_TABS: Record<string, () => Tabs> = {
  simulation: () =>
    isGenerative()
      ? { names: ['DEFINE', 'EXPLORE'], active: A.sim.gtab ?? 'DEFINE' }
      : { names: ['SETUP', 'RESULTS'], active: A.sim.tab ?? 'SETUP' },
  animation: () => only('ANIMATION'),
  electronics: () => ({ names: ['SCHEMATIC', '2D PCB', '3D PCB'], active: A.elecTab }),
  panel: () => ({ names: ['SCHEDULE', 'LAYOUT'], active: A.panelTab }),
  controls: () => only('LADDER'),
  drafting: () => only('DRAFTING'),
  manufacture: () => ({ names: MFG_TABS, active: A.cam.mfgTab ?? 'MILLING' }),
  drawing: () => only('DRAWING'),
  render: () => only('RENDER'),
};
const only = (name: string): Tabs => ({ names: [name], active: name });
const beside = (context: string): Tabs => ({ names: TAB_ORDER, active: context, context });

function tabsNow(mode: ToolbarMode): Tabs {
  const own = WORKSPACE_TABS[currentWorkspace()];
  if (own) return own();
  if (A.mode === 'form') return only('FORM');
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
  if (currentWorkspace() === 'simulation') setSwitcher(isGenerative() ? 'GENERATIVE DESIGN' : 'SIMULATION');
  const { names, active, context } = tabsNow(mode);
  const tab = (name: string) => html`
    <button class=${name === context ? 'tab context' : 'tab'} aria-selected=${String(name === active)}
      @click=${() => clickTab(name)}>${name}</button>`;
  render([...names, ...(context ? [context] : [])].map(tab), row);
  drawPanels(PANELS[active] ?? []);
  fitToolbar();
}

function drawPanels(rows: PanelRow[]): void {
  const box = document.getElementById('panels')!;
  render(rows.map(drawPanel), box);
  if (box.dataset.tips) return;
  box.dataset.tips = 'on';
  bindTips(box, '.tool', tool => {
    const { name, key, available } = cmdInfo((tool as HTMLElement).dataset.id!);
    return [name, available ? TIPS[(tool as HTMLElement).dataset.id!] : 'Coming in a later update.', key];
  });
}

function drawPanel([name, tools, menu]: PanelRow) {
  const label = (event: MouseEvent) => openPanelMenu(event.currentTarget as HTMLElement, menu);
  return html`
    <section class=${name.startsWith('FINISH ') ? 'tpanel finish' : 'tpanel'}>
      <div class="tools">${tools.map(id => drawTool(id, name === 'CONSTRAINTS' && id !== 'dimension'))}</div>
      <button class="tlabel" data-caret data-menu @click=${label}>${name}</button>
    </section>`;
}

function drawTool(id: string, small: boolean) {
  const info = cmdInfo(id);
  const on = id === 'incanvas' ? A.inCanvas : A.mode === 'sketch' && id === A.sketcher?.tool;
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

function openPanelMenu(label: HTMLElement, menu: PanelRow[2]) {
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
  const place = currentWorkspace();
  const showTab = WORKSPACES[place]?.onTab;
  if (place === 'electronics') return showTab?.(tab);
  if (place === 'manufacture') A.cam.mfgTab = tab;
  else if (place === 'panel') A.panelTab = tab;
  else if (place === 'simulation') {
    const refusal = openStudyTab(tab);
    if (refusal) return toast(refusal);
  } else if (place === 'design' && A.mode === 'model' && !A.flatPattern) A.tab = tab;
  else return;
  if (place === 'panel') showTab?.(tab);
  setTabs('model');
  if (place === 'simulation') showTab?.(tab);
}

/** Results can be looked at once there are some. */
function openStudyTab(tab: string): string {
  const results = study()?.results;
  if (isGenerative()) {
    if (tab === 'EXPLORE' && !results?.gen) return 'Generate first — the outcomes show here';
    A.sim.gtab = tab;
  } else {
    if (tab === 'RESULTS' && !results) return 'Solve the study to see results';
    A.sim.tab = tab;
  }
  return '';
}
