// Drawings as they come from a file. Their texts and numbers end up in markup and in other programs' files.
import {
  type Check,
  either,
  having,
  isNumber,
  isPoint,
  isRecord,
  isText,
  listOf,
  maybe,
  oneOf,
} from '../../base/checks';
import { Sieve } from '../../base/sieve';
import { isFingerprint } from '../kernel/picks/noted/check';
import type { Drawing } from './types';

/**
 * Places on the sheet or in a view take two numbers, places and directions in the model three.
 */
const [xy, xyz] = [isPoint(2), isPoint(3)];
/**
 * Both limits belong to the range. NaN fails the comparisons, so whatever passes really lies
 * between them.
 */
const within =
  (low: number, high: number): Check =>
  value =>
    isNumber(value) && Number(value) >= low && Number(value) <= high;
/**
 * Keeps out zero and negative sizes and, by its upper limit, Infinity.
 */
const positive = within(1e-9, 1e9);
const decimals = oneOf(0, 1, 2, 3, 4);
/**
 * From 'rot aux' come two fields, rot and aux, with the same check, and either may be missing. One
 * blank parts the names; a second in a row would add a field with an empty name.
 */
const optional = (check: Check, names: string) =>
  Object.fromEntries(names.split(' ').map(name => [name, maybe(check)]));
/**
 * The list check comes first, so that the length is read from a list and nothing else.
 */
const several =
  (check: Check, count: number): Check =>
  value =>
    listOf(check)(value) && (value as unknown[]).length === count;
/**
 * One row can serve several kinds: 'linear aligned' lets `kind` be either word and then asks for
 * p1 and p2. A row's own check replaces a common one of the same name, since it is spread last.
 */
const kinds = (common: Record<string, Check>, table: Record<string, Record<string, Check>>): Check =>
  either(
    ...Object.entries(table).map(([names, own]) =>
      having({ kind: oneOf(...names.split(' ')), ...common, ...own }),
    ),
  );

/**
 * A picture has to bring its data along, so links and SVG fail. The pattern is tied to both ends:
 * no quote or angle bracket gets through. Whether the data decodes to an image is not tested.
 */
export const isPicture: Check = value =>
  typeof value === 'string' &&
  /^data:image\/(png|jpeg|gif|bmp|webp);base64,[A-Za-z0-9+/]+={0,2}$/.test(value);

/**
 * `box` needs exactly two corners, because keptPlace in anchors.ts compares the first and the
 * second on each axis.
 */
const edgeRef = having({
  body: isText,
  edge: isNumber,
  p: xyz,
  out: xyz,
  box: several(xyz, 2),
  r: maybe(isNumber),
  round: maybe(having({ o: xyz, n: xyz, r: isNumber })),
  others: maybe(listOf(isNumber)),
  meets: maybe(listOf(listOf(isText))),
  faces: maybe(listOf(listOf(isText))),
  name: maybe(having({ w: listOf(isText), v: maybe(listOf(isText)) })),
  beside: maybe(listOf(isText)),
  off: maybe(xy),
});
/**
 * Shared by dimensions, marks and notes. An entry of `refs` may be empty, which leaves those after
 * it at their positions.
 */
const attached = {
  id: isText,
  view: maybe(isText),
  refs: maybe(listOf(maybe(either(oneOf('corner'), edgeRef)))),
  spot: maybe(having({ body: isText, p: xyz, on: isFingerprint, off: xy })),
  held: maybe(having({ value: isNumber, right: xyz, up: xyz })),
};
const landmarks = maybe(
  listOf(having({ body: isText, all: listOf(having({ kind: isText, p: xyz, r: maybe(isNumber) })) })),
);
const arms = maybe(several(xy, 4));
const reach = having({ bodies: isText, box: several(xyz, 2) });

/**
 * The single row of the table adds nothing to the common fields, so `section` and `detail` stay
 * optional whatever the kind is. Code that reads them has to test for them first.
 */
export const isView = kinds(
  {
    id: isText,
    dir: isText,
    x: isNumber,
    y: isNumber,
    ...optional(isText, 'parent scale style label'),
    ...optional(isNumber, 'rot aux'),
    side: maybe(oneOf('right', 'left', 'up', 'down', 'isoTR', 'isoTL', 'isoBR', 'isoBL', 'aux')),
    tangent: maybe(oneOf('short', 'off')),
    origin: maybe(xyz),
    reach: maybe(having({ first: reach, now: reach, by: xyz })),
    without: maybe(listOf(isText)),
    only: maybe(listOf(isText)),
    absent: maybe(listOf(isText)),
    stood: maybe(having({ body: isText, at: several(isNumber, 16) })),
    landmarks,
    dirSpec: maybe(having({ dir: xyz, up: xyz })),
    brk: maybe(having({ ax: oneOf(0, 1), a: isNumber, b: isNumber })),
    detail: maybe(having({ c: xy, r: positive, letter: maybe(isText), ref: maybe(edgeRef) })),
    section: maybe(
      having({
        a: xy,
        b: xy,
        span: maybe(xy),
        letter: maybe(isText),
        plane: having({ o: xyz, x: xyz, n: xyz }),
        ref: maybe(edgeRef),
        landmarks,
      }),
    ),
  },
  { 'base projected section detail': {} },
);

/**
 * The kind decides which points must be there: a radius with r 0 is dropped, and so is a linear
 * dimension without p2.
 */
export const isDimension = kinds(
  {
    ...attached,
    text: maybe(isText),
    ...optional(isNumber, 'told offX offY off tx ty ang len jog rad'),
    tol: maybe(having({ ...optional(isNumber, 'plus minus'), fit: maybe(isText), prec: maybe(decimals) })),
  },
  {
    'linear aligned': { p1: xy, p2: xy },
    'radius diameter': { c: xy, r: positive, holes: maybe(listOf(xy)) },
    ordinate: { o: xy, p: xy },
    angular: { c: xy, d1: xy, d2: xy, arms },
  },
);

const isMark = kinds(attached, {
  mark: { c: xy, r: isNumber },
  centerline: { a: xy, b: xy },
  edgeext: { a: xy, b: xy, x: xy, arms },
  pattern: {
    cs: listOf(xy),
    r: isNumber,
    bolt: maybe(having({ c: xy, R: isNumber })),
    row: maybe(several(xy, 2)),
  },
});

export const isNote = kinds(
  { ...attached, x: isNumber, y: isNumber, at: maybe(xy), text: maybe(isText) },
  {
    'text leader': {
      size: maybe(positive),
      anchor: maybe(oneOf('start', 'middle', 'end')),
      sizes: maybe(listOf(isNumber)),
      told: maybe(listOf(isNumber)),
    },
    image: { w: positive, h: positive, pw: positive, ph: positive, src: isPicture },
    balloon: { n: maybe(either(isNumber, isText)), r: maybe(positive) },
    datum: { letter: maybe(isText) },
    'surface edge taper': {},
    weld: optional(either(isText, isNumber), 'wtype size length tail'),
    table: { cells: maybe(listOf(listOf(maybe(either(isText, isNumber))))), rh: maybe(positive) },
    fcf: { sym: maybe(isText), tol: maybe(either(isText, isNumber)), datums: maybe(listOf(maybe(isText))) },
  },
);

/**
 * The lists of views, dims, notes and marks are not tested here, and `title` need only be a
 * record: readDrawings sieves their entries singly, so one bad view does not cost the whole
 * drawing. The limits of the sheet also bound the loops in border, where a length of 10000 gives
 * 100 zones.
 */
export const isDrawing = having({
  id: isText,
  name: isText,
  sheet: having({ size: isText, w: within(50, 10000), h: within(50, 10000) }),
  title: isRecord,
  scale: isText,
  ...optional(isText, 'units standard'),
  precision: maybe(decimals),
  anim: maybe(having({ t: maybe(isNumber) })),
});

/**
 * Meant for the pairs of Object.entries. The key is a text anyway, so the value decides: an entry
 * that holds an object is dropped.
 */
const isEntry = listOf(maybe(either(isText, isNumber)));

export function readDrawings(found: unknown[]): { drawings: Drawing[]; dropped: number } {
  // One sieve serves the drawings and all their lists, so that a single count covers both.
  const sieve = new Sieve();
  const drawings = sieve.keep(found as Drawing[], isDrawing).map(
    (d): Drawing => ({
      ...d,
      title: Object.fromEntries(sieve.keep(Object.entries(d.title), isEntry)) as Drawing['title'],
      views: sieve.keep(d.views, isView),
      dims: sieve.keep(d.dims, isDimension),
      notes: sieve.keep(d.notes, isNote),
      marks: sieve.keep(d.marks, isMark),
    }),
  );
  // The count is complete only now, after map has sieved the lists of the last drawing.
  return { drawings, dropped: sieve.dropped };
}
