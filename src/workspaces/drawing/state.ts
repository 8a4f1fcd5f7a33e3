// The drawings of the design, and their key in the design file.
import { tellLoss } from '../../app/document/design-file/losses';
import { held } from '../../app/document/design-file/part';
import { addState } from '../../app/state';
import { hook } from '../../base/hook';
import { lostWords } from '../../base/sieve';
import { readDrawings } from '../../engine/drawing/check';
import type { Drawing } from '../../engine/drawing/types';

declare module '../../app/state' {
  interface AppState {
    drawings: Drawing[];
    /** The one that is shown. */
    drawing: Drawing | null;
  }
}

addState({ drawings: [], drawing: null });

/** Filled by the editor. */
export const showDrawing = hook((_drawing: Drawing): void => undefined);

export const drawingsPart = held(
  'drawings',
  () => [],
  found => {
    const { drawings, dropped } = readDrawings(found);
    tellLoss(lostWords(dropped, 'drawings'));
    return drawings;
  },
);
