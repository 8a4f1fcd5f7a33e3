// Makes a sound drafting document of what a design file or a script hands in.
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
import { newDraft, newLayer, nid, openRings, own, present, settleLayers, UNITS } from './document';
import type { Block, Draft, DraftLayer, Shape, Vertex } from './types';

const point = isPoint(2);
const points = listOf(point);
const number = maybe(isNumber);
const numbers = maybe(listOf(isNumber));
const text = maybe(isText);
const positive: Check = value => isNumber(value) && (value as number) > 0;
/**
 * A number is not held to the palette's range here; `aciRGB` clamps it. Text needs all six digits,
 * because `hexRGB` reads pairs at fixed places.
 */
export const isColor: Check = value =>
  isNumber(value) || (typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value));

const decimals = maybe(oneOf(0, 1, 2, 3, 4, 5, 6, 7, 8));
const size = maybe(positive);
const isDimStyle = having({
  ...{ h: size, arrow: number, ext: number, off: number, gap: number, scale: number, lfac: number },
  ...{
    round: number,
    sep: text,
    post: text,
    tol: maybe(having({ plus: isNumber, minus: isNumber, dec: decimals })),
  },
  dec: decimals,
  adec: decimals,
});

/**
 * `needs` is spread last, so a point that is optional for dimensions in general becomes required
 * for the kinds that name it.
 */
const dimension = (k: Check, needs: Record<string, Check>) =>
  having({
    k,
    style: maybe(isDimStyle),
    p1: point,
    loc: point,
    p2: maybe(point),
    c: maybe(point),
    ang: number,
    txt: text,
    ...needs,
  });
/**
 * Linear and aligned ones need a second point, radial, diameter and ordinate ones need `c`, and
 * angular ones need both.
 */
const isDim = either(
  dimension(oneOf('lin', 'ali'), { p2: point }),
  dimension(oneOf('rad', 'dia', 'ord'), { c: point }),
  dimension(oneOf('ang'), { p2: point, c: point }),
);
const written = { p: point, h: positive, s: isText, rot: number, font: text, coded: text };
const quarter = maybe(oneOf(0, 1, 2, 3));

/**
 * Looked up by an entity's `t`. A kind without an entry here is refused by `isShape`, so a new
 * kind of entity has to be added or it is dropped on reading.
 */
const KINDS: Record<string, Check> = {
  line: having({ a: point, b: point }),
  circle: having({ c: point, r: positive }),
  arc: having({ c: point, r: positive, a0: isNumber, a1: isNumber }),
  pline: having({ pts: points, w: number }),
  ellipse: having({ c: point, mx: point, ratio: isNumber, a0: number, a1: number }),
  spline: having({
    ctrl: points,
    deg: maybe(Number.isInteger),
    knots: numbers,
    w: numbers,
    fit: maybe(points),
  }),
  point: having({ p: point }),
  text: having({ ...written, ha: quarter, va: quarter, wf: number, lean: number }),
  mtext: having({ ...written, w: number, at: number }),
  hatch: having({ loops: listOf(points), pat: text, sc: number, ang: number, fam: maybe(points) }),
  dim: isDim,
  leader: having({ pts: points, s: text, h: number }),
  insert: having({ name: isText, p: point, sx: number, sy: number, rot: number, dim: maybe(isDim) }),
};
const common = having({
  t: isText,
  id: text,
  layer: text,
  color: maybe(isColor),
  lt: text,
  lts: number,
  lw: number,
});

/**
 * The common fields are checked first, so `t` is known to be text before it serves as a key.
 */
export const isShape = (value: unknown): value is Shape =>
  common(value) && !!own(KINDS, (value as Shape).t)?.(value);

/** Scripts may leave out the bulges of straight sides. */
export function withBulges(e: Shape): Shape {
  // Makes new vertices and leaves the ones handed in as they were: [3, 4] becomes [3, 4, 0].
  const filled = (pts: Vertex[]) => pts.map(([x, y, bulge = 0]): Vertex => [x, y, bulge]);
  if (e.t === 'pline') return { ...e, pts: filled(e.pts) };
  return e.t === 'hatch' ? { ...e, loops: e.loops.map(filled) } : e;
}

const isLayer = having({ name: isText, color: maybe(isColor), lt: text, lw: number });
const isTextStyle = having({
  name: isText,
  font: isText,
  bigFont: text,
  h: isNumber,
  wf: isNumber,
  lean: isNumber,
});
/**
 * Looks no deeper than the list itself. `readDraft` sifts the shapes one by one, so a damaged one
 * costs the block that shape and not the whole block.
 */
const isBlock = having({ base: maybe(point), ents: Array.isArray });

/** No document for what is none; `dropped` counts the damaged records that were left out. */
export function readDraft(value: unknown): { draft: Draft | null; dropped: number } {
  // Nothing at all counts as no damage, while a value of the wrong form counts as one dropped
  // record.
  if (!having({ ents: Array.isArray, layers: Array.isArray })(value))
    return { draft: null, dropped: value == null ? 0 : 1 };
  // The cast proves nothing: so far only `ents` and `layers` are known to be arrays.
  const [stored, fresh] = [value as Draft, newDraft()];
  // One sieve serves every table and list, so its count covers the whole document, shapes within
  // blocks included.
  const sieve = new Sieve();
  const table = <T>(record: Record<string, T>, check: Check) =>
    sieve.keep(Object.entries(isRecord(record) ? record : {}), ([, item]) => check(item));
  const shapes = (list: Shape[]) => sieve.keep(list, isShape).map(withBulges);
  // The first entity to use an id keeps it; a later duplicate, or one without an id, gets a new
  // one. Ids a, a and none become a and two fresh ones.
  const ids = new Set<string>();
  const ents = shapes(stored.ents).map(e => {
    const id = e.id && !ids.has(e.id) ? e.id : nid();
    ids.add(id);
    return { ...e, id };
  });
  const layers = sieve
    .keep(stored.layers, isLayer)
    .map((l): DraftLayer => ({ ...newLayer(l.name), ...present(l) }));
  const blocks = table<Block>(stored.blocks, isBlock).map(([name, b]) => [
    name,
    { ...b, ents: shapes(b.ents) },
  ]);
  // Either `false`, which adds nothing when spread below, or the list of sound styles, which may
  // be empty.
  const textStyles = Array.isArray(stored.textStyles) && sieve.keep(stored.textStyles, isTextStyle);
  // Order matters: defaults lie lowest, the stored fields over them, and the checked values on
  // top. Were `stored` spread later, it would bring back what the checks replaced, such as a text
  // height of 0.
  const draft: Draft = {
    ...fresh,
    ...stored,
    ...settleLayers(layers, stored.cur),
    ents,
    units: own(UNITS, stored.units) ? stored.units : 'mm',
    blocks: Object.fromEntries(blocks),
    ltypes: stored.ltypes ? Object.fromEntries(table(stored.ltypes, listOf(isNumber))) : fresh.ltypes,
    ltscale: positive(stored.ltscale) ? stored.ltscale : 1,
    textH: positive(stored.textH) ? stored.textH : fresh.textH,
    dim: { ...fresh.dim, ...(isDimStyle(stored.dim) && present(stored.dim)) },
    ...(textStyles && { textStyles }),
  };
  // The count is read only now, after all the sifting, and what `openRings` reports for the
  // finished blocks is added.
  return { draft, dropped: sieve.dropped + openRings(draft.blocks) };
}
