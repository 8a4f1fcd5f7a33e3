import { toast } from '../../../ui/messages';
import { showInline } from '../live';
import type { Sketcher2 } from '../sketcher';

/** Asks for values, by their labels with defaults. What is no number changes nothing. */
export function askNumbers(
  s: Sketcher2,
  defaults: Record<string, number>,
  use: (...values: number[]) => void,
): void {
  showInline(s, {
    labels: Object.keys(defaults),
    values: Object.values(defaults),
    onEnter: values => (values.every(Number.isFinite) ? use(...values) : toast('Enter a number')),
  });
}
