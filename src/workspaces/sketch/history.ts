// Undo inside the open sketch. The design takes one step for the whole sketch when it is finished.
import { hideInline } from './live';
import type { Sketcher2 } from './sketcher';
import { dropClicks } from './tools/place';

const STEPS = 200;

/** The sketch as text. */
export const state = (s: Sketcher2): string => JSON.stringify({ e: s.ents, c: s.cons });

/** `before` for a change that only counts once it is known to have worked. */
export function push(s: Sketcher2, before = state(s)): void {
  s.hist.push(before);
  if (s.hist.length > STEPS) s.hist.shift();
  s.fut = [];
}

export function load(s: Sketcher2, text: string): void {
  const { e, c } = JSON.parse(text);
  s.ents = e;
  s.cons = c;
  s.sel.clear();
  // What was being drawn or picked may hang on curves that are no longer there.
  dropClicks(s);
  hideInline(s);
  s.analyze();
  s.render();
  s.skDialog?.refresh();
}

export const undo = (s: Sketcher2): void => step(s, s.hist, s.fut);
export const redo = (s: Sketcher2): void => step(s, s.fut, s.hist);

function step(s: Sketcher2, from: string[], to: string[]): void {
  const text = from.pop();
  if (text === undefined) return;
  to.push(state(s));
  load(s, text);
}
