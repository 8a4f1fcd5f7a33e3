// Screws, nuts and washers as solids. The seat is at z = 0, and what goes into the hole lies below it.
import { boxBetween, common, cut, fuse, polygonFace, revolve } from '../kernel/occt';
import type { KernelShape } from '../kernel/types';
import { bevelled, bored, finished, hexPrism, ring, rod, rounded, UP } from './forms';
import { NAMES } from './names';
import { sizesFor, THREADED, type ThreadRow } from './sizes';

/** `sizes` is the type's row of the table, `d` the nominal diameter. */
type Builder = (sizes: number[], d: number, length: number) => KernelShape;

/**
 * Only the lower end is bevelled, by a tenth of the diameter up to 0.5: M3 gets 0.3, M8 gets 0.5.
 */
const shank = (d: number, length: number, top = 0): KernelShape =>
  bevelled(rod(d, -length, top), -length, Math.min(0.5, 0.1 * d));

/** A hexagon with its corners turned off, and its top edge too where `bevel` is given. */
function hexagon(acrossFlats: number, from: number, to: number, bevel = 0): KernelShape {
  const prism = hexPrism(acrossFlats, to - from, from);
  // Corner to corner a hexagon measures 2/√3 of its flats, and the rod is 2% less: 13 across flats
  // gives 15.01, cut to 14.71. The flats lie well inside it and keep their width.
  const round = rod((0.98 * 2 * acrossFlats) / Math.sqrt(3), from, to);
  return finished(prism, () => common(prism, [bevel ? bevelled(round, to, bevel) : round]));
}

const socketScrew =
  (rounding: (k: number) => number): Builder =>
  ([dk, k, s], d, length) => {
    const head = rounded(rod(dk, 0, k), k, rounding(k));
    // The socket is sunk 0.6 of the head height, and its prism stands 0.001 proud of the top so
    // that the cut opens the face instead of ending level with it.
    return fuse([cut(head, [hexPrism(s, 0.6 * k, 0.4 * k + 0.001)]), shank(d, length)]);
  };

/**
 * The bore is narrower than the nominal diameter, 6.8 for M8, and no thread is modelled.
 */
const nutBore = (blank: KernelShape, d: number, m: number): KernelShape => bored(blank, 0.85 * d, -m, 0);

/**
 * The Record type demands a builder for each column of `ThreadRow` except D, so a new column does
 * not compile without one.
 */
const BUILDERS: Record<Exclude<keyof ThreadRow, 'D'>, Builder> = {
  shcs: socketScrew(k => Math.min(0.3 * k, 0.6)),
  button: socketScrew(k => 0.85 * k),
  hex: ([s, k], d, length) => fuse([hexagon(s, 0, k, 0.08 * s), shank(d, length)]),

  flange([s, k, dc], d, length) {
    const thickness = Math.max(0.6, 0.22 * k);
    const flange = bevelled(rod(dc, 0, thickness), thickness, thickness / 2);
    return fuse([flange, hexagon(s, thickness, k), shank(d, length)]);
  },

  // The length of a countersunk screw includes its head.
  csk([dk, k, s], d, length) {
    const section = polygonFace([
      [0, 0, 0],
      [dk / 2, 0, 0],
      [d / 2, 0, -k],
      [0, 0, -k],
    ]);
    const head = cut(revolve(section, [0, 0, 0], UP), [hexPrism(s, 0.6 * k + 0.01, -0.6 * k)]);
    // The shank starts under the cone, so the whole screw measures `length`. An M5 of length 3 is
    // shorter than its 3.1 head and stays a bare head.
    return length > k + 1e-6 ? fuse([head, shank(d, length, -k)]) : head;
  },

  setscrew([s], d, length) {
    // The first limit keeps the socket from breaking through a short screw: M5 is sunk 3 at length
    // 10, but 2.4 at length 4.
    const depth = Math.min(0.6 * length, 1.2 * s);
    return cut(shank(d, length), [hexPrism(s, depth + 0.01, -depth)]);
  },

  nut: ([s, m], d) => nutBore(hexagon(s, -m, 0), d, m),
  nylock: ([s, m], d) => nutBore(fuse([hexagon(s, -m, -0.28 * m), rod(0.94 * s, -0.28 * m, 0)]), d, m),
  washer: ([d1, d2, h]) => ring(d1, d2, -h, 0),
  // The box starts on the axis and reaches past the rim and both faces, so it splits the ring on
  // the +X side alone.
  lockwasher: ([d1, d2, h]) =>
    cut(ring(d1, d2, -h, 0), [boxBetween([0, -0.4 * h, -h - 1], [d2, 0.4 * h, 1])]),
};

export function threadedPart(type: string, size: string, length: number): KernelShape {
  if (!Object.hasOwn(THREADED, size)) throw new Error(`Unknown size ${size}`);
  // This check is what makes the cast and the `!` below hold: past it, the type is a column that
  // this row really has.
  if (!sizesFor(type).includes(size))
    throw new Error(`${NAMES.get(type) ?? 'That part'} is not made in ${size}`);
  const row = THREADED[size];
  const family = type as keyof typeof BUILDERS;
  return BUILDERS[family](row[family]!, row.D, length);
}
