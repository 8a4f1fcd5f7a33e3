// Undo inside the open sketch. The design takes one step for the whole sketch when it is finished.
import { UndoStack } from '../../base/undo-stack';
import { evaluateDimensions } from '../../app/params/propagate';
import type { SizedSketch } from '../../engine/sketchcore';
import { hideInline } from './live';
import type { SketchEditor } from './sketch-editor';
import { dropClicks } from './new-shape';

const STEPS = 200;

type Held = Pick<SketchEditor, 'ents' | 'cons' | 'drawn'>;

/** The sketch as text. */
export const state = (s: Held): string => JSON.stringify({ e: s.ents, c: s.cons, d: s.drawn });

/** For what gives dimensions new values in finished sketches, too. */
export function asFinished<T>(s: Held, give: (sketch: SizedSketch) => T): T {
  const sketch: SizedSketch = { entities: s.ents, constraints: s.cons, drawn: s.drawn };
  const given = give(sketch);
  s.drawn = sketch.drawn;
  return given;
}

export const push = (s: SketchEditor, before?: string): void => steps(s).push(before);

function load(s: SketchEditor, text: string): void {
  const { e, c, d } = JSON.parse(text);
  s.ents = e;
  s.cons = c;
  s.drawn = d;
  asFinished(s, evaluateDimensions); // parameters may have moved on since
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
