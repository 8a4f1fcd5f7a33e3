/*
 * Holds the catalogue of widgets that an operator screen can show, and makes new widgets from it.
 * An entry of KINDS gives the size, the first settings and the window rows of a kind, and the type
 * of a widget is derived from the keys of that table, so a new entry reaches the type, its guard
 * and WIDGETS together. A new widget takes the settings flat, beside its place and size, and the
 * window rows name them by the same keys. Numbers blanked in the window stay in the widget as '',
 * so code that calculates with them has to turn them into numbers first, as scaleOf does for the
 * two ends of a scale.
 */
import { newId } from '../blank';

/** Empty once it was blanked in the widget's window. */
export type NumberSetting = number | '';

export interface WidgetSettings {
  text?: string;
  tag?: string;
  /** Of a button: "momentary", "toggle", "set" or "reset". */
  mode?: string;
  color?: string;
  units?: string;
  /** The tag that shows a motor as faulted. */
  fault?: string;
  /** Lines of "TAG = message". */
  items?: string;
  /** Charted tags, between commas. */
  tags?: string;
  /** The name or id of a screen. */
  target?: string;
  /**
   * Asked for as a whole number from 0 to 6 when it is typed, by the limits in settings.ts.
   */
  dec?: NumberSetting;
  min?: NumberSetting;
  max?: NumberSetting;
  /** Where a gauge turns red. */
  hi?: NumberSetting;
  size?: NumberSetting;
  secs?: NumberSetting;
}

/**
 * The settings lie on the widget itself, so none may be called id, type, x, y, w or h: newWidget
 * spreads them last, and they would overwrite those.
 */
export interface HmiWidget extends WidgetSettings {
  id: string;
  type: WidgetType;
  x: number;
  y: number;
  w: number;
  h: number;
}

/**
 * The editor decides how typed text is stored: 'tag' and 'tags' pass through typedName, 'num'
 * becomes a number or '', and the others, or none, keep the text as typed. The options belong to
 * 'select'.
 */
export type WidgetField = [
  key: keyof WidgetSettings,
  label: string,
  editor?: 'tag' | 'tags' | 'num' | 'select' | 'color' | 'lines' | 'screen',
  options?: [value: string, caption: string][],
];

export interface WidgetKind {
  name: string;
  w: number;
  h: number;
  /** The settings of a new one. */
  d: WidgetSettings;
  /** The rows of its window. */
  f: WidgetField[];
}

/**
 * These rows are shared by several kinds as the same arrays, so changing one in place would change
 * it in each window that uses it. Two rows may name one setting under different captions, as here
 * and in the next.
 */
const TEXT: WidgetField = ['text', 'Text'];
const LABEL: WidgetField = ['text', 'Label'];
const WRITES: WidgetField = ['tag', 'Tag it writes', 'tag'];
const SHOWS: WidgetField = ['tag', 'Tag it shows', 'tag'];
const COLOR: WidgetField = ['color', 'Color', 'color'];
const DECIMALS: WidgetField = ['dec', 'Decimal places', 'num'];
const UNITS: WidgetField = ['units', 'Units'];
/**
 * Gives the rows for min and max with captions that suit the kind; the keys stay the same, so
 * scaleOf can read any of them.
 */
const scale = (min: string, max: string): WidgetField[] => [
  ['min', min, 'num'],
  ['max', max, 'num'],
];

// biome-ignore format: one line for each list of a kind
const KINDS = {
  button: {
    name: 'Button', w: 110, h: 44,
    d: { text: 'START', tag: '', mode: 'momentary', color: '#2f8be0' },
    f: [
      TEXT, WRITES,
      ['mode', 'What a press does', 'select',
        [['momentary', 'On while held'], ['toggle', 'Flip on / off'], ['set', 'Turn on'], ['reset', 'Turn off']]],
      COLOR,
    ],
  },
  lamp: {
    name: 'Lamp', w: 60, h: 76,
    d: { text: 'RUN', tag: '', color: '#3aa757' },
    f: [LABEL, SHOWS, ['color', 'Color when on', 'color']],
  },
  sw: { name: 'Switch', w: 86, h: 76, d: { text: 'AUTO', tag: '' }, f: [LABEL, WRITES] },
  value: {
    name: 'Number display', w: 130, h: 52,
    d: { text: 'Level', tag: '', dec: 1, units: '%' },
    f: [LABEL, SHOWS, DECIMALS, UNITS],
  },
  entry: {
    name: 'Number entry', w: 130, h: 52,
    d: { text: 'Setpoint', tag: '', dec: 1, units: '', min: 0, max: 100 },
    f: [LABEL, WRITES, DECIMALS, UNITS, ...scale('Smallest allowed', 'Largest allowed')],
  },
  gauge: {
    name: 'Gauge', w: 150, h: 130,
    d: { text: 'Pressure', tag: '', min: 0, max: 100, units: '', hi: '' },
    f: [LABEL, SHOWS, ...scale('Scale starts at', 'Scale ends at'), UNITS, ['hi', 'Red above (blank = none)', 'num']],
  },
  bar: {
    name: 'Bar / tank level', w: 70, h: 170,
    d: { text: 'Tank', tag: '', min: 0, max: 100, color: '#2f8be0', units: '%' },
    f: [LABEL, SHOWS, ...scale('Empty at', 'Full at'), COLOR, UNITS],
  },
  slider: {
    name: 'Slider', w: 200, h: 52,
    d: { text: 'Speed', tag: '', min: 0, max: 100, units: '%' },
    f: [LABEL, WRITES, ...scale('Left end', 'Right end'), UNITS],
  },
  motor: {
    name: 'Motor / pump', w: 80, h: 90,
    d: { text: 'M1', tag: '', fault: '' },
    f: [LABEL, ['tag', 'Running tag', 'tag'], ['fault', 'Fault tag (blank = none)', 'tag']],
  },
  valve: { name: 'Valve', w: 70, h: 76, d: { text: 'V1', tag: '' }, f: [LABEL, ['tag', 'Open tag', 'tag']] },
  label: {
    name: 'Text', w: 160, h: 30,
    d: { text: 'Text', size: 16, color: '#e6ebf2' },
    f: [TEXT, ['size', 'Size', 'num'], COLOR],
  },
  alarms: {
    name: 'Alarm list', w: 320, h: 120,
    d: { items: 'OL1 = Motor overload tripped' },
    f: [['items', 'Alarms, one per line:  TAG = message', 'lines']],
  },
  trend: {
    name: 'Trend chart', w: 320, h: 160,
    d: { tags: '', min: 0, max: 100, secs: 30 },
    f: [
      ['tags', 'Tags to chart (commas between)', 'tags'], ...scale('Bottom of scale', 'Top of scale'),
      ['secs', 'Seconds shown', 'num'],
    ],
  },
  nav: {
    name: 'Go-to-screen button', w: 120, h: 40,
    d: { text: 'Next', target: '' },
    f: [TEXT, ['target', 'Screen to open', 'screen']],
  },
} satisfies Record<string, WidgetKind>;

export type WidgetType = keyof typeof KINDS;
/**
 * The same object as KINDS under a wider type. KINDS keeps its exact keys for WidgetType, while
 * here each setting may be read as optional, whatever the kind.
 */
export const WIDGETS: Record<WidgetType, WidgetKind> = KINDS;
/**
 * Looks at own keys only, so a type called "toString" is refused although every object inherits
 * that name.
 */
export const isWidgetType = (type: unknown): type is WidgetType =>
  typeof type === 'string' && Object.hasOwn(KINDS, type);
/**
 * Goes by the first settings, not by the window rows: a kind that works on one tag must list tag
 * there, even if empty. A trend has tags instead and gives false.
 */
export const bearsTag = (type: WidgetType): boolean => 'tag' in WIDGETS[type].d;

export const SMALLEST = { w: 20, h: 16 };

/**
 * Rounds to steps of 5: 12 becomes 10 and 13 becomes 15.
 */
export const onGrid = (pixels: number): number => Math.round(pixels / 5) * 5;

/**
 * Only the place is put on the grid; the size is taken as listed, such as 86 by 76 for a switch.
 * The settings are plain texts and numbers, so the spread leaves nothing shared between two
 * widgets of a kind. The place is not limited to the panel here.
 */
export function newWidget(type: WidgetType, x: number, y: number): HmiWidget {
  const { w, h, d } = WIDGETS[type];
  return { id: newId('w'), type, x: onGrid(x), y: onGrid(y), w, h, ...d };
}

/** The two ends of a gauge, bar or slider. A blank one is 0. */
export function scaleOf({ min, max }: WidgetSettings): [lo: number, hi: number] {
  // A blank max is 0 because Number('') is 0, but a missing one is not a number and becomes 100.
  // So blank ends give [0, 0] and absent ones [0, 100]. The ends are not put in order.
  return [Number(min) || 0, Number.isFinite(Number(max)) ? Number(max) : 100];
}
