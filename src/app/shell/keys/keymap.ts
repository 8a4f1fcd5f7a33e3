// Which key runs which command, by what the user is doing. The first match of a list wins; some
// rows are answered earlier (Delete, F6 …) and only tell menus what to show beside the command.
import { A } from '../../state';
import { activeTab, manifestNow } from '../../workspace/table';
import type { Keys } from '../../workspace/types';

const MODEL_KEYS: Keys = {
  meshgroups: 'Shift+F',
  extrude: 'E',
  hole: 'H',
  presspull: 'Q',
  fillet: 'F',
  move: 'M',
  showhide: 'V',
  compcolors: 'Shift+N',
  appearance: 'A',
  computeall: 'Ctrl+B',
  joint: 'J',
  asbuilt: 'Shift+J',
  measure: 'I',
  scripts: 'Shift+S',
  mselect: '1',
  freeform: '2',
  paint: '3',
  delete: 'Del',
};
// A is the arc tool here, taken by the sketch editor itself.
const SKETCH_KEYS: Keys = {
  line: 'L',
  rect: 'R',
  circle: 'C',
  trim: 'T',
  offset: 'O',
  project: 'P',
  construction: 'X',
  dimension: 'D',
  measure: 'I',
  computeall: 'Ctrl+B',
  scripts: 'Shift+S',
  mselect: '1',
  freeform: '2',
  paint: '3',
  sk_delete: 'Del',
};

const KEY_NAMES: Record<string, string> = { Del: 'Delete', Esc: 'Escape' };

export function keysNow(): Keys {
  if (A.mode === 'sketch') return SKETCH_KEYS;
  const own = manifestNow();
  if (!own?.keys) return MODEL_KEYS;
  return typeof own.keys === 'function' ? own.keys(activeTab(own)) : own.keys;
}

/** The shortcut of a command where the user is now, or an empty text. */
export const keyFor = (id: string): string => keysNow()[id] ?? '';

/** Letters and digits go by the place of the key, so they hold on every keyboard layout. */
export function keyMatch(event: KeyboardEvent, text: string): boolean {
  const words = text.split('+');
  const key = words.pop() || '+';
  if ((event.ctrlKey || event.metaKey) !== words.includes('Ctrl')) return false;
  if (event.altKey !== words.includes('Alt') || event.shiftKey !== words.includes('Shift')) return false;
  if (/^[A-Z0-9]$/.test(key)) return keyPlace(event) === key;
  return keyName(event) === (KEY_NAMES[key] ?? key);
}

/** "A" for the key that is A on a plain keyboard, whatever it writes. */
export const keyPlace = (event: KeyboardEvent): string =>
  /^(?:Key|Digit)(.)$/.exec(event.code)?.[1] ?? keyName(event);

const keyName = ({ key }: KeyboardEvent) => (key.length === 1 ? key.toUpperCase() : key);
