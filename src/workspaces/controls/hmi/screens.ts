// The editor of operator screens, and the commands that make and furnish them.
import { Hmi, newScreen, type OperatorAction, type WidgetType } from '../../../engine/controls/screens';
import { ui } from '../core';
import { tell } from '../core/hooks';
import { named, showKind } from '../logic';
import { hmEditWidget } from './widget-dialog';

/**
 * Told, in order, all that the operator does on a live screen and nothing that the program does.
 * The release of a held button comes however the hold ends, and before a run stops.
 */
export const onOperator: ((action: OperatorAction) => void)[] = [];

export const hmi: Hmi = new Hmi(ui, {
  editWidget: () => hmEditWidget(hmi),
  operated(action) {
    tell(onOperator, action);
    // A click may be over before the next tick.
    if (action.kind === 'press') ui.tickNow();
  },
});

export const hmNewScreen = () => ui.addSheet(named(ui.proj, newScreen()));

export function hmPlace(type: WidgetType): void {
  ui.stopSim();
  if (!showKind(ui, 'hmi')) hmNewScreen();
  ui.setTool('select');
  hmi.setTool(type);
}
