// The drawings of the design, and their key in the design file.
import { tellLoss } from '../../app/document/design-file/losses';
import { type DocumentPart, held } from '../../app/document/design-file/part';
import { afterBodies } from '../../app/display/bodies';
import { A, addState } from '../../app/state';
import { hook } from '../../base/hook';
import { lostWords } from '../../base/sieve';
import { readDrawings } from '../../engine/drawing/check';
import type { Drawing, DrawingView } from '../../engine/drawing/types';

declare module '../../app/state' {
  interface AppState {
    drawings: Drawing[];
    /** The one that is shown. */
    drawing: Drawing | null;
    /** The bodies that have been hidden since the design was opened. */
    toggled: Set<string>;
  }
}

addState({ drawings: [], drawing: null, toggled: new Set() });

afterBodies.push(() => {
  for (const key of A.hidden.bodies) A.toggled.add(key);
});

/** An opened design shows all its bodies; the sheets of a saved one stay as they were. */
const isAbsent = ({ absent }: DrawingView, key: string) => !!absent?.includes(key) && !A.toggled.has(key);

export const isHidden = (views: DrawingView[], key: string): boolean =>
  A.hidden.bodies.has(key) || views.some(view => isAbsent(view, key));

function withAbsent(view: DrawingView): DrawingView {
  const { absent: before = [], ...rest } = view;
  const hidden = new Set([...A.hidden.bodies, ...before.filter(key => isAbsent(view, key))]);
  const absent = [...hidden].filter(key => !view.without?.includes(key));
  return view.parent || !absent.length ? rest : { ...rest, absent };
}

/** Filled by the editor. */
export const showDrawing = hook((_drawing: Drawing): void => undefined);

const part = held(
  'drawings',
  () => [],
  found => {
    const { drawings, dropped } = readDrawings(found);
    tellLoss(lostWords(dropped, 'drawings'));
    A.toggled = new Set();
    return drawings;
  },
);

export const drawingsPart: DocumentPart = {
  ...part,
  write: () => A.drawings.map(d => ({ ...d, views: d.views.map(withAbsent) })),
};
