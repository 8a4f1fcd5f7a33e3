// The list of panelboards: which one is on show, making and removing them, and their undo history.
import { drawBrowser } from '../../app/document/hooks';
import { documentSteps } from '../../app/document/steps';
import { markChanged } from '../../app/document/title';
import { printHTML } from '../../app/reports/print';
import { A } from '../../app/state';
import { hook } from '../../base/hook';
import { freePanelName, newPanel, type Panel, scheduleHTML } from '../../engine/panel/board';
import { ask } from '../../ui/messages';
import './state';

/** Draws the panel on show from its record; what was being typed gives way to it. */
export const drawPanel = hook((): void => undefined);

export function refresh(): void {
  drawPanel();
  drawBrowser();
}

export const { steps: history, change: edit } = documentSteps(
  {
    // With the panel on show: nothing is taken back out of sight.
    take: () => JSON.stringify({ panels: A.panels, panelCur: A.panelCur }),
    restore: text => void Object.assign(A, JSON.parse(text)),
    limit: 100,
  },
  refresh,
);

/** Before a change that shows itself. */
export function snap(): void {
  history.push();
  markChanged();
}

function append(panel = newPanel(freePanelName(A.panels))): Panel {
  A.panels.push(panel);
  A.panelCur = panel.id;
  markChanged();
  return panel;
}

/** The workspace always has one: an empty list gets its first, which is no undo step. */
export function current(): Panel {
  const panel = A.panels.find(({ id }) => id === A.panelCur) ?? A.panels[0] ?? append();
  A.panelCur = panel.id;
  return panel;
}

export function selectPanel({ id }: Panel): void {
  A.panelCur = id;
  refresh();
}

export const addPanel = (): void => edit(() => append());

export const duplicatePanel = (panel: Panel): void =>
  edit(() => append({ ...structuredClone(panel), id: newPanel().id, name: `${panel.name} copy` }));

export const deletePanel = (panel: Panel): void =>
  edit(() => (A.panels = A.panels.filter(one => one !== panel)));

export async function renamePanel(panel: Panel): Promise<void> {
  const name = (await ask('Panel name', panel.name))?.trim();
  if (name) edit(() => (panel.name = name));
}

export const printPanel = (): void => printHTML(scheduleHTML(current(), new Date().toLocaleDateString()));
