// What is typed into the window of a widget.
import { clamp } from '../../../base/numbers';
import { type NumberKind, readNumber } from '../../../base/typed-number';
import { typedName } from '../tags/names';
import type { HmiSheet } from '../types';
import { onPanel } from './screen';
import { type HmiWidget, SMALLEST, WIDGETS, type WidgetSettings, type WidgetType } from './widgets';

const NUMBERS: Partial<Record<keyof WidgetSettings | 'w' | 'h', NumberKind>> = {
  dec: { whole: true, least: 0, most: 6 },
  size: { above: 0 },
  secs: { unit: 's', above: 0 },
  w: { unit: 'px', whole: true, least: SMALLEST.w },
  h: { unit: 'px', whole: true, least: SMALLEST.h },
};
export const settingKind = (key: keyof WidgetSettings | 'w' | 'h'): NumberKind => NUMBERS[key] ?? {};

/** A number entry without a limit takes anything. A scale without an end would show nothing. */
export const mayBeBlank = (type: WidgetType, key: keyof WidgetSettings): boolean =>
  key === 'hi' || (type === 'entry' && (key === 'min' || key === 'max'));

/** Stores what was typed into a widget's window. What is no number leaves a number as it was. */
export function applyWidgetSettings(
  sheet: HmiSheet,
  widget: HmiWidget,
  typed: (key: keyof WidgetSettings | 'w' | 'h') => string,
): void {
  for (const [key, , editor] of WIDGETS[widget.type].f) {
    const text = typed(key);
    const store = (value: string | number) => Object.assign(widget, { [key]: value });
    if (editor === 'tag' || editor === 'tags') store(typedName(text));
    else if (editor !== 'num') store(text);
    else if (!text.trim()) store('');
    else {
      const { value, problem } = readNumber(text, settingKind(key));
      if (!problem) store(value);
    }
  }
  for (const side of ['w', 'h'] as const)
    widget[side] = clamp(
      readNumber(typed(side), { unit: 'px' }).value || widget[side],
      SMALLEST[side],
      sheet[side],
    );
  Object.assign(widget, onPanel(sheet, widget, widget.x, widget.y));
}
