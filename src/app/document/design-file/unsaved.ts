// Whether the design differs from its file. An open sketch is not in the design yet, but a save writes it.
import { A } from '../../state';
import { openSketch } from '../hooks';

const NONE = 'null';
let savedSketch = NONE;

export const openSketchText = (): string => JSON.stringify(openSketch());

/** `text` is what the file now holds of the open sketch. */
export function noteSavedSketch(text = NONE): void {
  savedSketch = text;
}

export const designUnsaved = (): boolean => A.dirty || openSketchText() !== savedSketch;

/** Runs the steps that close the open sketch. One that was saved as it is finished leaves nothing unsaved. */
export function closingSketch(kept: boolean, close: () => void): void {
  const unsaved = kept ? designUnsaved() : A.dirty || savedSketch !== NONE;
  close();
  savedSketch = NONE;
  A.dirty = unsaved;
}
