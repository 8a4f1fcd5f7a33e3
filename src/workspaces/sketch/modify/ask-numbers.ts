import { showInline } from '../live';
import type { Sketcher2 } from '../sketcher';

/** Asks for values, by their labels with defaults. */
export function askNumbers(
  s: Sketcher2,
  defaults: Record<string, number>,
  use: (...values: number[]) => void,
): void {
  showInline(s, {
    labels: Object.keys(defaults),
    values: Object.values(defaults),
    onEnter: values => use(...values),
  });
}
