// What a page of preferences is made of, and which keys and defaults each kind of row stands for.
import { readNumber } from '../../base/typed-number';

export type PrefValue = boolean | number | string;
export type PreferenceRecord = Record<string, PrefValue>;

export interface RowExtras {
  wide?: boolean;
  disabled?: boolean;
  bold?: boolean;
  /** A button that picks a folder. */
  browse?: boolean;
  /** Stands after the field: a unit, or a state. */
  after?: string | (() => string);
  copy?: boolean;
}
export interface SliderExtras {
  ends?: [string, string];
  shown?: 'beside' | 'below' | 'percent';
  inline?: boolean;
}
export type CustomName =
  | 'themeColours'
  | 'resetHighlight'
  | 'unfinishedFill'
  | 'errorFill'
  | 'twoColumns'
  | 'drillLegend'
  | 'tokens'
  | 'dataCollection'
  | 'previewFeatures';

export type PrefRow =
  | [kind: 'sel', key: string, label: string, options: string[], initial: string, extras?: RowExtras]
  | [kind: 'radio', key: string, label: string, options: string[], initial: string]
  | [kind: 'chk' | 'lchk', key: string, label: string, initial: boolean, extras?: RowExtras]
  | [kind: 'num', key: string, label: string, initial: number, extras?: RowExtras]
  | [kind: 'txt' | 'ltxt', key: string, label: string, initial: string, extras?: RowExtras]
  | [
      kind: 'slider',
      key: string,
      label: string,
      min: number,
      max: number,
      initial: number,
      extras: SliderExtras,
    ]
  | [kind: 'sels', key: string, label: string, options: string[][], initial: string[]]
  | [kind: 'numu', key: string, label: string, initial: number, units: string[], unit: string]
  | [kind: 'num3', key: string, label: string, initial: [number, number, number]]
  | [kind: 'sec', text: string, extras?: { left: boolean }]
  | [kind: 'hsec' | 'p' | 'center', text: string]
  | [kind: 'note', paragraphs: string[]]
  | [kind: 'ro', label: string, value: string]
  | [kind: 'gap']
  // Laid out by a template of its own, around the rows that it holds.
  | [kind: 'custom', name: CustomName, rows?: PrefRow[]];

export interface PrefPage {
  head: string;
  rows: PrefRow[];
}

export const WIDE = { wide: true };
export const DISABLED = { disabled: true };
export const FOLDER = { browse: true, wide: true };

/** A list of choices whose first is the default. */
export const sel = (key: string, label: string, options: string[], extras?: RowExtras): PrefRow => [
  'sel',
  key,
  label,
  options,
  options[0],
  extras,
];

const numbered = (key: string, values: PrefValue[]) =>
  values.map((value, i): [string, PrefValue] => [`${key}.${i}`, value]);

export function defaultsOf(row: PrefRow): [key: string, value: PrefValue][] {
  switch (row[0]) {
    case 'sel':
    case 'radio':
      return [[row[1], row[4]]];
    case 'chk':
    case 'lchk':
    case 'num':
    case 'txt':
    case 'ltxt':
      return [[row[1], row[3]]];
    case 'slider':
      return [[row[1], row[5]]];
    case 'sels':
      return numbered(row[1], row[4]);
    case 'num3':
      return numbered(row[1], row[3]);
    case 'numu':
      return [
        [row[1], row[3]],
        [`${row[1]}.u`, row[5]],
      ];
    case 'custom':
      return (row[2] ?? []).flatMap(defaultsOf);
    default:
      return [];
  }
}

/** What a typed text is stored as: a number when it is nothing but one. */
export const typedValue = (text: string): PrefValue =>
  text.trim() && !/[a-z%\\/:]/i.test(text) && Number.isFinite(Number(text)) ? Number(text) : text;

/** One press on a field's arrow: whole numbers go by ones, others by tenths. */
export function stepped(text: string, way: 1 | -1): number {
  const value = readNumber(text, { commas: 'decimal' }).value || 0;
  const step = Number.isInteger(value) && !text.includes('.') ? 1 : 0.1;
  return Number((value + way * step).toFixed(2));
}
