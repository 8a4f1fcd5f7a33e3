// The panelboards of the design, and their keys in the design file.
import { tellLoss } from '../../app/document/design-file/losses';
import { type DocumentPart, held } from '../../app/document/design-file/part';
import { addState } from '../../app/state';
import { lostWords } from '../../base/sieve';
import type { Panel } from '../../engine/panel/board/model';
import { readPanels } from '../../engine/panel/board/read';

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
  tellLoss(lostWords(dropped, 'panel schedules'));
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
