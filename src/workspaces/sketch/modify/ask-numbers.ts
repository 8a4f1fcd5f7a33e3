import { showInline } from '../live';
import type { SketchEditor } from '../sketch-editor';

/** Asks for values, by their labels with defaults. */
export function askNumbers(
  s: SketchEditor,
  defaults: Record<string, number>,
  use: (...values: number[]) => void,
): void {
  showInline(s, {
    labels: Object.keys(defaults),
    values: Object.values(defaults),
    onEnter: values => use(...values),
  });
}
