// A project that comes from a file is made sound here, once. Members that are not known stay as they are.
import {
  type Check,
  either,
  having,
  isNumber,
  isRecord,
  isText,
  listOf,
  maybe,
  oneOf,
  recordOf,
} from '../../base/checks';
import {
  BAD,
  type Fields,
  is,
  items,
  like,
  list,
  mapOf,
  number,
  optional,
  or,
  type Reader,
  record,
  Sieve,
  text,
} from '../../base/sieve';
import { isPartType, PARTS2, type PartType } from '../machine/parts';
import { namesApart } from './lists/name-check';
import { HEAT_OPTIONS, newProject, TRANSFORMER } from './project';
import { newId } from './blank';
import { isWidgetType, WIDGETS, type WidgetType } from './screens/widgets';
import { SCREEN_BACKGROUND } from './screens/screen';
import type { ControlProject } from './types';

type Raw = Record<string, any>;

/** Far more lines than anyone draws; a scan keeps nine nodes for each. */
export const MAX_ROWS = 20_000;
/** Larger than any touch panel. */
const MAX_PIXELS = 10_000;

const upTo =
  (most: number): Check =>
  value =>
    Number.isInteger(value) && Number(value) >= 0 && Number(value) <= most;
/** The same for several fields. */
const all = <T>(names: string, one: T): Record<string, T> =>
  Object.fromEntries(names.split(' ').map(name => [name, one]));
const isFigure = either(isText, isNumber);
const isPixels: Check = value => isNumber(value) && Number(value) > 0 && Number(value) <= MAX_PIXELS;

const flag = is(oneOf(true, false));
const figure = is(isFigure);
const figureOrBlank = is(either(isNumber, oneOf('')));
const pixels = is(isPixels);

/** A list of records that are looked up by id, so each needs one of its own. */
const byId =
  (read: Reader, prefix: string): Reader =>
  (value, sieve) => {
    const ids = new Set<unknown>();
    const found = list(read)(value, sieve) as Raw[] | typeof BAD;
    if (found === BAD) return BAD;
    return found.map(item => {
      const id = isText(item.id) && !ids.has(item.id) ? item.id : newId(prefix);
      ids.add(id);
      return { ...item, id };
    });
  };
const itemsById = (read: Reader, prefix: string) => or(byId(read, prefix), () => []);

/** A record whose type says which fields it has. */
const typed =
  (isType: Check, fieldsOf: (type: any) => Fields): Reader =>
  (value, sieve) =>
    having({ type: isType })(value) ? record(fieldsOf((value as Raw).type))(value, sieve) : BAD;

// ---------- what lies on the sheets

const isDevice = having({
  type: isText,
  ...all('tag desc addr color routine label expr pos reset', maybe(isText)),
  ...all('preset a b low high dest inMin inMax outMin outMax pv sp kp ki kd', maybe(isFigure)),
});
const DEVICE: Reader = value =>
  isDevice(value) ? { ...(value as Raw), tag: (value as Raw).tag ?? '' } : BAD;

const isBlock = having({
  ...all('id type', isText),
  ...all('x y', isNumber),
  ...all('tag value', maybe(isText)),
  n: maybe(upTo(8)),
  def: maybe(recordOf(isNumber)),
  neg: maybe(listOf(isNumber)),
});
const isWire = having({ ...all('id a b', isText), ...all('o i', upTo(8)) });

const isStep = having({
  ...all('id name', isText),
  action: maybe(isText),
  trans: maybe(listOf(having(all('cond to', maybe(isText))))),
});
/** Whole or not at all: without a condition it would go on by itself. */
const STEP: Reader = value => {
  if (!isStep(value)) return BAD;
  const { action, trans, ...step } = value as Raw;
  const transitions = (trans ?? []).map((one: Raw) => ({ ...one, cond: one.cond ?? '' }));
  return { ...step, action: action ?? '', trans: transitions };
};

const WIDGET = typed(isWidgetType, (type: WidgetType) => {
  const { w, h, f, d } = WIDGETS[type];
  const own = f.map(([name, , editor]) => [
    name,
    editor === 'num' ? or(figureOrBlank, d[name]) : or(text, ''),
  ]);
  return {
    ...all('x y', or(number, 0)),
    ...{ w: or(pixels, w), h: or(pixels, h) },
    ...all('tag fault', optional(text)),
    ...Object.fromEntries(own),
  };
});

/** A missing tag is not connected, and a missing number is 0, for which a part has its own stand-in. */
const PART = typed(isPartType, (type: PartType) => ({
  ...all('takes inv', optional(flag)),
  ...Object.fromEntries(
    Object.entries(PARTS2[type].d).map(([name, fresh]) => [
      name,
      isText(fresh) ? or(text, '') : or(number, 0),
    ]),
  ),
}));

// Of the records of the electrical design: what stands in for a missing or malformed field.
const blanks = (names: string) => all(names, '');
const MOTOR = record({
  ...like({ ...blanks('tag desc disc fuseTag starter ol wire'), prot: 'fuse', hp: 5, volts: 460 }),
  fla: or(number, null),
  fuseSize: or(figure, ''),
  vfd: optional(flag),
  runFt: optional(figureOrBlank),
  ...all('kind starter2', optional(text)),
});
const NO_TRANSFORMER = { ...TRANSFORMER, on: false };
const CATALOG_PART = record({
  ...like({ ...blanks('mfr pn desc'), kind: 'other', verify: false }),
  ...all('w h price', or(figure, '')),
  watts: optional(figure),
});

// ---------- the sheets

const grid = (start: number, rows: number): Fields => ({
  start: or(number, start),
  rows: or(is(upTo(MAX_ROWS)), rows),
  routine: optional(flag),
  period: optional(number),
  notes: optional(text),
  cells: or(
    mapOf(DEVICE, key => /^(0|[1-9]\d{0,4}):[0-7]$/.test(key)),
    () => ({}),
  ),
  links: items(is(having({ r: upTo(MAX_ROWS), b: upTo(8) }))),
  comments: optional(mapOf(text)),
});

const KINDS = new Map<unknown, Fields>(
  Object.entries<Fields>({
    ladder: grid(100, 20),
    st: { ...grid(0, 0), code: or(text, '') },
    fbd: { ...grid(0, 0), blocks: itemsById(is(isBlock), 'fb'), wires: itemsById(is(isWire), 'fw') },
    sfc: { ...grid(0, 0), steps: itemsById(STEP, 'sf') },
    hmi: {
      ...grid(0, 0),
      ...{ w: or(pixels, 800), h: or(pixels, 480), bg: or(text, SCREEN_BACKGROUND) },
      widgets: itemsById(WIDGET, 'w'),
    },
    machine: {
      ...grid(0, 0),
      ...{ task: or(text, ''), preset: optional(text), parts: itemsById(PART, 'mp') },
    },
    power: {
      supply: or(text, ''),
      xfmr: or(record(like(NO_TRANSFORMER)), () => ({ ...NO_TRANSFORMER })),
      motors: itemsById(MOTOR, 'mt'),
    },
    io: {},
    layout: {
      enc: optional(text),
      ...all('encW encH', optional(number)),
      place: optional(mapOf(is(having(all('x y', isNumber))))),
    },
    cover: {},
  }),
);

const SHEET: Reader = (value, sieve) => {
  if (!having({ kind: maybe(isText) })(value)) return BAD;
  const fields = KINDS.get((value as Raw).kind ?? 'ladder') ?? grid(0, 0);
  return record({ name: or(text, 'Sheet'), ...fields })(value, sieve);
};

const PROJECT: Fields = {
  sheets: itemsById(SHEET, 'sh'),
  ...all('ioScheme dataText', optional(text)),
  ...all('controlV vdMax', optional(number)),
  catalog: optional(byId(CATALOG_PART, 'u')),
  revisions: optional(list(record(like(blanks('rev date desc by'))))),
  ...all('trend apart', optional(is(listOf(isText)))),
  scores: optional(is(recordOf(having(all('stars passed total', isNumber))))),
  linkInv: optional(is(recordOf(oneOf(true, false)))),
  ...all('addresses partsByTag linkMarkers', optional(is(recordOf(isText)))),
  heatOpts: optional(record(like(HEAT_OPTIONS))),
};

/** Null without a list of sheets. `dropped` counts the malformed records and values that were left out. */
export function checkProject(value: unknown): { project: ControlProject; dropped: number } | null {
  if (!isRecord(value) || !Array.isArray(value.sheets)) return null;
  const texts = Object.entries(newProject()).filter(([, fresh]) => isText(fresh));
  const sieve = new Sieve();
  const read = record({ ...like(Object.fromEntries(texts)), ...PROJECT });
  const project = read(structuredClone(value), sieve) as ControlProject;
  project.apart ??= namesApart(project);
  return { project, dropped: sieve.dropped };
}
