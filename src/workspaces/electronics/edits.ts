// The page's one circuit editor, and the calls with which commands and scripts report a change.
import { drawBrowser } from '../../app/document/hooks';
import { markChanged } from '../../app/document/title';
import { setTabs } from '../../app/shell/toolbar/toolbar';
import { A } from '../../app/state';
import { ask, toast } from '../../ui/messages';
import { elecPartProps } from './dialogs/properties';
import { Surface } from './sheet/surface';
import { ElecUI } from './sheet/ui';
import './state';

/** Made when a sheet is first shown. */
let surface: Surface | null = null;
let markedTool = '';

export const ui: ElecUI = new ElecUI({
  document: () => A.elec,
  changed() {
    markChanged();
    // The panels are drawn once, at the end of a script.
    if (A._scripting) A._panelsStale = true;
    else if (A.workspace === 'electronics') drawBrowser();
  },
  stateChanged() {
    if (A.workspace !== 'electronics') return;
    drawBrowser();
    if (markedTool !== ui.tool) setTabs('model');
    markedTool = ui.tool;
  },
  draw: stale => surface?.draw(stale),
  toast,
  ask,
  partProps: part => elecPartProps(ui, part),
});

export const elecSurface = (): Surface => (surface ??= new Surface(ui));
export const hideSurface = (): void => surface?.hide();

/** After a change from outside the editor. */
export function elecRefresh(): void {
  ui.hooks.changed();
  ui.render();
}
