// Where a circuit or a device comes in from a file or the store: numbers become numbers, what is missing
// gets its default, and a malformed record is dropped. Drawings and outputs rely on that.
import { isRecord, oneOf } from '../../base/checks';
import { BAD, is, items, list, mapOf, optional, or, type Reader, record, Sieve } from '../../base/sieve';
import { newBoard, newDocument, newId, newSchematic } from './document';
import type { Device, ElectronicsDocument } from './types';

/** Ten metres: beyond that, sums of squares and grids of dots run wild. */
const LARGEST = 1e4;

const number: Reader = value => {
  // A blank string is left as it is and then refused, since Number would turn it into 0.
  const n = typeof value === 'string' && value.trim() ? Number(value) : value;
  // NaN fails the comparison too, so it is refused along with infinities and anything beyond a
  // million either way.
  return typeof n === 'number' && Math.abs(n) <= LARGEST * 100 ? n : BAD;
};
/**
 * Both bounds are inclusive. The upper one is LARGEST, a hundred times tighter than for plain
 * numbers, which also serve as coordinates and angles.
 */
const atLeast =
  (least: number): Reader =>
  (value, sieve) => {
    const n = number(value, sieve);
    return n !== BAD && (n as number) >= least && (n as number) <= LARGEST ? n : BAD;
  };
const size = atLeast(0);
/**
 * For what must not be zero: a grid of 0 is refused and falls back on its default.
 */
const positive = atLeast(1e-3);
const text: Reader = value =>
  typeof value === 'string' ? value : typeof value === 'number' ? `${value}` : BAD;
/**
 * Empty text is refused, so that a field with a default gets it and a record that needs the name
 * is dropped.
 */
const name: Reader = (value, sieve) => text(value, sieve) || BAD;
/**
 * null and undefined are refused rather than read as false, which lets a default of true take
 * effect.
 */
const flag: Reader = value => (value == null ? BAD : !!value);
const among = (...allowed: string[]) => is(oneOf(...allowed));

/**
 * Reads by position. One bad entry spoils the whole, and entries beyond the readers are left out.
 */
const tuple =
  (...readers: Reader[]): Reader =>
  (value, sieve) => {
    if (!Array.isArray(value)) return BAD;
    const sound = readers.map((read, i) => read(value[i], sieve));
    // An absent optional entry is removed, as JSON would write undefined in an array as null.
    // Later entries would move up, so only the last reader may be optional.
    return sound.includes(BAD) ? BAD : sound.filter(entry => entry !== undefined);
  };

/**
 * An absent list stays absent instead of becoming an empty one, so a sound document is not changed
 * by reading it.
 */
const some = (read: Reader) => optional(list(read));

/** A record in which each field falls back on its default. */
const filled = (read: Reader, defaults: object): Reader => {
  const fields = Object.entries(defaults).map(([key, fallback]) => [key, or(read, fallback)]);
  // The spread gives each document its own copy; otherwise a change to one board's rules would
  // reach the shared defaults.
  return or(record(Object.fromEntries(fields)), () => ({ ...defaults }));
};

const point = tuple(number, number);
/** Without one of its corners it would be another shape. */
const polygon: Reader = (value, sieve) =>
  Array.isArray(value) && value.every(p => point(p, sieve) !== BAD) ? list(point)(value, sieve) : BAD;
const line = tuple(number, number, number, number);
const circle = tuple(number, number, size);
const at = { x: number, y: number };
/**
 * A bad angle becomes 0 and the record stays, whereas a bad x or y drops it.
 */
const rot = or(number, 0);
const net = or(name, null);
const home = some(text);
const side = or(among('top', 'bottom'), 'top');
/**
 * The default is a function, so that each record without an id gets a new one instead of sharing
 * one.
 */
const id = (kind: Parameters<typeof newId>[0]) => or(name, () => newId(kind));
const chosen = { dev: name, ref: text, value: or(text, ''), fp: or(name, null) };

/**
 * A pin needs its number and both of its ends; just the name may be missing.
 */
const SYMBOL = record({
  rects: some(line),
  lines: some(line),
  polys: some(polygon),
  circles: some(circle),
  arcs: some(circle),
  texts: some(tuple(number, number, text, optional(size))),
  pins: list(record({ n: text, name: or(text, ''), ...at, bx: number, by: number })),
});

const FOOTPRINT = record({
  id: name,
  name: or(text, ''),
  pads: items(
    record({
      n: or(text, ''),
      ...at,
      w: size,
      h: size,
      shape: or(among('rect', 'round', 'oval'), 'round'),
      drill: optional(size),
      hole: optional(point),
      rot: optional(number),
    }),
  ),
  silk: some(line),
  arcs: some(tuple(number, number, size, optional(text))),
  circles: some(circle),
  dots: some(circle),
  body3d: or(
    record({
      kind: or(among('box', 'cyl', 'cylx'), 'box'),
      ...Object.fromEntries(
        ['w', 'h', 'z', 'd', 'len', 'dz', 'ox', 'oy'].map(key => [key, optional(number)]),
      ),
    }),
    null,
  ),
  model: optional(text),
  notes: some(text),
});

const DEVICE = record({
  id: name,
  name: or(text, ''),
  prefix: or(name, 'U'),
  cat: or(name, 'Imported'),
  value: or(text, ''),
  symbol: SYMBOL,
  footprints: items(FOOTPRINT),
  fp: or(name, null),
  description: optional(text),
  datasheet: optional(text),
  notes: some(text),
  // Ignores what the input says: whatever passes through here counts as imported.
  imported: () => true,
});

/**
 * A wire without a net name gets null, but a label without one is dropped, since the name is all
 * that it brings.
 */
const SCHEMATIC = record({
  parts: items(record({ id: id('p'), ...chosen, ...at, rot, mirror: or(flag, false) })),
  wires: items(record({ id: id('w'), a: point, b: point, net })),
  labels: items(record({ id: id('l'), net: name, ...at, rot })),
  texts: items(record({ id: id('x'), text, ...at, size: or(positive, 2.5) })),
  sheet: filled(positive, newSchematic().sheet),
});

const fresh = newBoard();
/**
 * `dev` comes after the spread of `chosen` and replaces its reader: a board part may have an empty
 * device, a schematic part may not. Traces and vias need their sizes, while holes and texts have
 * defaults.
 */
const BOARD = record({
  w: or(size, fresh.w),
  h: or(size, fresh.h),
  outline: or(polygon, null),
  parts: items(record({ ...chosen, dev: or(text, ''), ...at, rot, side })),
  traces: items(record({ id: id('t'), net, layer: side, a: point, b: point, w: size, home })),
  vias: items(record({ id: id('v'), net, ...at, d: size, drill: size, home })),
  zones: items(record({ id: id('z'), net, layer: side, pts: polygon, clearance: optional(size), home })),
  holes: items(record({ id: id('h'), ...at, d: or(size, 3.2) })),
  texts: items(record({ id: id('x'), text, ...at, size: or(positive, 1.2), layer: side, rot })),
  grid: or(positive, fresh.grid),
  rules: filled(size, fresh.rules),
  layers: filled(flag, fresh.layers),
  nets: some(record({ name, pins: items(tuple(text, text)) })),
  netOf: optional(mapOf(optional(text))),
  thickness: optional(positive),
  corner: optional(size),
  tentVias: optional(flag),
});

/**
 * `vcc` keeps its form, text or number. In `probes`, null differs from absent and is passed on as
 * null.
 */
const SIMULATION = record({
  type: optional(among('op', 'tran', 'ac')),
  start: optional(among('op', 'zero')),
  ...Object.fromEntries(['tstop', 'tstep', 'fstart', 'fstop'].map(key => [key, optional(text)])),
  points: optional(number),
  vcc: optional(value => (typeof value === 'string' || Number.isFinite(value) ? value : BAD)),
  closed: optional(mapOf(optional(flag))),
  pot: optional(mapOf(optional(number))),
  probes: optional((value, sieve) => (value === null ? null : list(text)(value, sieve))),
});

/**
 * `sch` and `brd` are required, so failing either makes the whole document BAD; `lib` and `sim`
 * may be absent.
 */
const DOCUMENT = record({ sch: SCHEMATIC, brd: BOARD, lib: some(DEVICE), sim: optional(SIMULATION) });

/** The sound devices of a list, marked as imported. */
export const soundDevices = (value: unknown): Device[] => items(DEVICE)(value, new Sieve()) as Device[];

/** A document that lacks its schematic or its board gives a fresh one, with the devices that it brought. */
export function soundDocument(value: unknown): { doc: ElectronicsDocument; dropped: number } {
  const sieve = new Sieve();
  const doc = DOCUMENT(value, sieve);
  if (doc !== BAD) return { doc: doc as ElectronicsDocument, dropped: sieve.dropped };
  // A value that is no record stands in as the schematic, so it counts as one loss unless it is
  // empty, such as null.
  const { lib, sch, brd } = isRecord(value) ? value : { lib: null, sch: value, brd: null };
  // The count here is of `sch` and `brd` as far as they were given: 0, 1 or 2. The devices are
  // read again with a sieve of their own.
  return { doc: { ...newDocument(), lib: soundDevices(lib) }, dropped: [sch, brd].filter(Boolean).length };
}
