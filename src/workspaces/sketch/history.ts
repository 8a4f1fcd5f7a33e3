// Undo inside the open sketch. The design takes one step for the whole sketch when it is finished.
import { UndoStack } from '../../base/undo-stack';
import { evaluateDimensions } from '../../app/params/propagate';
import { hideInline } from './live';
import type { SketchEditor } from './sketch-editor';
import { dropClicks } from './new-shape';

const STEPS = 200;

/** The sketch as text. */
export const state = (s: Pick<SketchEditor, 'ents' | 'cons'>): string =>
  JSON.stringify({ e: s.ents, c: s.cons });

export const push = (s: SketchEditor, before?: string): void => steps(s).push(before);

function load(s: SketchEditor, text: string): void {
  const { e, c } = JSON.parse(text);
  s.ents = e;
  s.cons = c;
  evaluateDimensions({ entities: e, constraints: c }); // parameters may have moved on since
  s.sel.clear();
  // What was being drawn or picked may hang on curves that are no longer there.
  dropClicks(s);
  hideInline(s);
  s.analyze();
  s.render();
  s.skDialog?.refresh();
}

/** Takes back the change that was just made, as if it had never been. */
export function drop(s: SketchEditor): void {
  const before = s.hist.pop();
  if (before) load(s, before);
}

const steps = (s: SketchEditor) =>
  new UndoStack({ take: () => state(s), restore: text => load(s, text), limit: STEPS }, s.hist, s.fut);

export const undo = (s: SketchEditor): void => void steps(s).undo();
export const redo = (s: SketchEditor): void => void steps(s).redo();
