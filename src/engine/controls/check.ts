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
import { isPartType, PARTS2, type PartType } from '../machine/parts';
import { namesApart } from './lists/name-check';
import { HEAT_OPTIONS, newId, newProject, TRANSFORMER } from './project';
import { isWidgetType, SCREEN_BACKGROUND, WIDGETS, type WidgetType } from './screens/widgets';
import type { ControlProject } from './types';

type Raw = Record<string, unknown>;
type Fields = Record<string, Check>;

/** Far more lines than anyone draws; a scan keeps nine nodes for each. */
export const MAX_ROWS = 20_000;
/** Larger than any touch panel. */
const MAX_PIXELS = 10_000;

const upTo =
  (most: number): Check =>
  value =>
    Number.isInteger(value) && Number(value) >= 0 && Number(value) <= most;
const all = (names: string, check: Check): Fields =>
  Object.fromEntries(names.split(' ').map(name => [name, check]));
const isFlag = oneOf(true, false);
const isFigure = either(isText, isNumber);
const blanks = (names: string): Raw => Object.fromEntries(names.split(' ').map(name => [name, '']));

const isDevice = having({
  type: isText,
  ...all('tag desc addr color routine label expr pos reset', maybe(isText)),
  ...all('preset a b low high dest inMin inMax outMin outMax pv sp kp ki kd', maybe(isFigure)),
});

const LISTS = new Map<unknown, Fields>(
  Object.entries<Fields>({
    fbd: {
      blocks: having({
        ...all('id type', isText),
        ...all('x y', isNumber),
        ...all('tag value', maybe(isText)),
        n: maybe(upTo(8)),
        def: maybe(recordOf(isNumber)),
        neg: maybe(listOf(isNumber)),
      }),
      wires: having({ ...all('id a b', isText), ...all('o i', upTo(8)) }),
    },
    sfc: {
      steps: having({
        ...all('id name', isText),
        action: maybe(isText),
        trans: maybe(listOf(having(all('cond to', maybe(isText))))),
      }),
    },
    power: { motors: isRecord },
  }),
);

const OPTIONAL: Fields = {
  ...all('ioScheme dataText', isText),
  ...all('controlV vdMax', isNumber),
  ...all('catalog revisions', listOf(isRecord)),
  trend: listOf(isText),
  apart: listOf(isText),
  scores: recordOf(having(all('stars passed total', isNumber))),
  linkInv: recordOf(isFlag),
  partsByTag: recordOf(isText),
  linkMarkers: recordOf(isText),
  heatOpts: isRecord,
};

// Of the records of the electrical design: what stands in for a missing or malformed field.
const MOTOR = { ...blanks('tag desc disc fuseTag starter ol wire'), prot: 'fuse', hp: 5, volts: 460 };
const PART = { ...blanks('mfr pn desc'), kind: 'other', verify: false };
const REVISION = blanks('rev date desc by');

/** Changes records in place, and counts what it had to take out. */
class Sieve {
  dropped = 0;

  private passes(fits: boolean): boolean {
    if (!fits) this.dropped++;
    return fits;
  }

  field(record: Raw, name: string, check: Check, instead?: unknown): void {
    if (record[name] != null && this.passes(check(record[name]))) return;
    if (instead === undefined) delete record[name];
    else record[name] = instead;
  }

  /** Every field of `model` is there afterwards, and of its type. */
  like(record: Raw, model: object): void {
    for (const [name, fresh] of Object.entries(model))
      this.field(
        record,
        name,
        typeof fresh === 'number' ? isNumber : value => typeof value === typeof fresh,
        fresh,
      );
  }

  list(record: Raw, name: string, check: Check): Raw[] {
    this.field(record, name, Array.isArray, []);
    return (record[name] = (record[name] as Raw[]).filter(item => this.passes(check(item))));
  }

  map(record: Raw, name: string, fits: (key: string, value: unknown) => boolean): void {
    this.field(record, name, isRecord, {});
    record[name] = Object.fromEntries(
      Object.entries(record[name] as Raw).filter(entry => this.passes(fits(...entry))),
    );
  }
}

function siftGrid(sheet: Raw, sieve: Sieve, isLadder: boolean): void {
  sieve.field(sheet, 'start', isNumber, isLadder ? 100 : 0);
  sieve.field(sheet, 'rows', upTo(MAX_ROWS), isLadder ? 20 : 0);
  sieve.field(sheet, 'routine', isFlag);
  sieve.field(sheet, 'period', isNumber);
  sieve.field(sheet, 'notes', isText);
  sieve.map(sheet, 'cells', (key, device) => /^(0|[1-9]\d{0,4}):[0-7]$/.test(key) && isDevice(device));
  for (const device of Object.values(sheet.cells as Record<string, Raw>)) device.tag ??= '';
  sieve.list(sheet, 'links', having({ r: upTo(MAX_ROWS), b: upTo(8) }));
  if ('comments' in sheet) sieve.map(sheet, 'comments', (_, text) => isText(text));
}

/** Ids are looked up, so each record needs one of its own. */
function withOwnIds(records: Raw[], prefix: string): Raw[] {
  const ids = new Set<unknown>();
  for (const record of records) {
    if (!isText(record.id) || ids.has(record.id)) record.id = newId(prefix);
    ids.add(record.id);
  }
  return records;
}

const isPixels: Check = value => isNumber(value) && Number(value) > 0 && Number(value) <= MAX_PIXELS;

function siftScreen(sheet: Raw, sieve: Sieve): void {
  sieve.field(sheet, 'w', isPixels, 800);
  sieve.field(sheet, 'h', isPixels, 480);
  sieve.field(sheet, 'bg', isText, SCREEN_BACKGROUND);
  for (const widget of withOwnIds(sieve.list(sheet, 'widgets', having({ type: isWidgetType })), 'w')) {
    const kind = WIDGETS[widget.type as WidgetType];
    for (const name of ['x', 'y']) sieve.field(widget, name, isNumber, 0);
    for (const name of ['w', 'h'] as const) sieve.field(widget, name, isPixels, kind[name]);
    for (const name of ['tag', 'fault']) sieve.field(widget, name, isText);
    for (const [name, , editor] of kind.f) {
      if (editor === 'num') sieve.field(widget, name, either(isNumber, oneOf('')), kind.d[name]);
      else sieve.field(widget, name, isText, '');
    }
  }
}

/** A missing tag is not connected, and a missing number is 0, for which a part has its own stand-in. */
function siftMachine(sheet: Raw, sieve: Sieve): void {
  sieve.field(sheet, 'task', isText, '');
  sieve.field(sheet, 'preset', isText);
  for (const part of withOwnIds(sieve.list(sheet, 'parts', having({ type: isPartType })), 'mp')) {
    for (const name of ['takes', 'inv']) sieve.field(part, name, isFlag);
    for (const [name, fresh] of Object.entries(PARTS2[part.type as PartType].d)) {
      if (isText(fresh)) sieve.field(part, name, isText, '');
      else sieve.field(part, name, isNumber, 0);
    }
  }
}

function siftPower(sheet: Raw, sieve: Sieve): void {
  sieve.field(sheet, 'supply', isText, '');
  sieve.field(sheet, 'xfmr', isRecord, {});
  sieve.like(sheet.xfmr as Raw, { ...TRANSFORMER, on: false });
  for (const motor of withOwnIds(sheet.motors as Raw[], 'mt')) {
    sieve.like(motor, MOTOR);
    sieve.field(motor, 'fla', isNumber, null);
    sieve.field(motor, 'fuseSize', isFigure, '');
    sieve.field(motor, 'vfd', isFlag);
    sieve.field(motor, 'runFt', either(isNumber, oneOf('')));
    for (const name of ['kind', 'starter2']) sieve.field(motor, name, isText);
  }
}

function siftLayout(sheet: Raw, sieve: Sieve): void {
  sieve.field(sheet, 'enc', isText);
  for (const name of ['encW', 'encH']) sieve.field(sheet, name, isNumber);
  if ('place' in sheet) sieve.map(sheet, 'place', (_, spot) => having(all('x y', isNumber))(spot));
}

function siftLists(project: Raw, sieve: Sieve): void {
  for (const part of withOwnIds((project.catalog ?? []) as Raw[], 'u')) {
    sieve.like(part, PART);
    for (const name of ['w', 'h', 'price']) sieve.field(part, name, isFigure, '');
    sieve.field(part, 'watts', isFigure);
  }
  for (const revision of (project.revisions ?? []) as Raw[]) sieve.like(revision, REVISION);
  if (project.heatOpts) sieve.like(project.heatOpts as Raw, HEAT_OPTIONS);
}

function siftSheet(sheet: Raw, sieve: Sieve): void {
  const kind = sheet.kind ?? 'ladder';
  sieve.field(sheet, 'name', isText, 'Sheet');
  if (!oneOf('power', 'io', 'layout', 'cover')(kind)) siftGrid(sheet, sieve, kind === 'ladder');
  if (kind === 'hmi') siftScreen(sheet, sieve);
  if (kind === 'machine') siftMachine(sheet, sieve);
  if (kind === 'st') sieve.field(sheet, 'code', isText, '');
  for (const [name, check] of Object.entries(LISTS.get(kind) ?? {})) sieve.list(sheet, name, check);
  if (kind === 'power') siftPower(sheet, sieve);
  if (kind === 'layout') siftLayout(sheet, sieve);
  if (kind === 'fbd') {
    withOwnIds(sheet.blocks as Raw[], 'fb');
    withOwnIds(sheet.wires as Raw[], 'fw');
  }
  if (kind !== 'sfc') return;
  for (const step of withOwnIds(sheet.steps as Raw[], 'sf')) {
    step.action ??= '';
    for (const transition of (step.trans ??= []) as Raw[]) transition.cond ??= '';
  }
}

/** Null without a list of sheets. `dropped` counts the malformed records and values that were left out. */
export function checkProject(value: unknown): { project: ControlProject; dropped: number } | null {
  if (!isRecord(value) || !Array.isArray(value.sheets)) return null;
  const project = structuredClone(value);
  const sieve = new Sieve();
  for (const [name, fresh] of Object.entries(newProject()))
    if (isText(fresh)) sieve.field(project, name, isText, fresh);
  for (const [name, check] of Object.entries(OPTIONAL)) sieve.field(project, name, check);
  siftLists(project, sieve);
  for (const sheet of withOwnIds(sieve.list(project, 'sheets', having({ kind: maybe(isText) })), 'sh'))
    siftSheet(sheet, sieve);
  const sound = project as unknown as ControlProject;
  sound.apart ??= namesApart(sound);
  return { project: sound, dropped: sieve.dropped };
}
