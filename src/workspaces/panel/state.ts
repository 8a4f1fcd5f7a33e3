// The panelboards of the design, and their keys in the design file.
import { type DocumentPart, held } from '../../app/document/part';
import { addState } from '../../app/state';
import { counted } from '../../base/words';
import type { Panel } from '../../engine/panel/board/model';
import { readPanels } from '../../engine/panel/board/read';
import { toast } from '../../ui/messages';

declare module '../../app/state' {
  interface AppState {
    panels: Panel[];
    /** The id of the panel on show. */
    panelCur: string | null;
  }
}

addState({ panels: [], panelCur: null });

function soundPanels(list: unknown[]): Panel[] {
  const { panels, dropped } = readPanels(list);
  if (dropped) toast(`${counted(dropped, 'damaged item')} of the panel schedules left out`, 'err');
  return panels;
}

export const panelParts: Record<string, DocumentPart> = {
  panels: held('panels', () => [], soundPanels),
  panelCur: held(
    'panelCur',
    () => null,
    id => (typeof id === 'string' ? id : null),
  ),
};
