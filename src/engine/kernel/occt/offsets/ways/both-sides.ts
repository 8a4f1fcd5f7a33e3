// The ways to a wall on both sides of a skin. Mostly it is put together of one inside and one outside.
import type { KernelShape } from '../../../types';
import { fuse } from '../../boolean';
import { volume } from '../../measure';
import { attempt, type Entry, firstOf, KernelFailure } from '../../runtime';
import { facesOf, isFlatFace } from '../../shape';
import { carvedWall, isFreeForm } from '../carved/carve';
import { finless, hasKeenCorner } from '../carved/lips';
import { closed } from '../proof/closes';
import type { Reach } from '../proof/proof';
import { backToBack } from './back-to-back';

interface BothSides {
  solid: KernelShape;
  open: readonly KernelShape[];
  reach: Reach;
  /** The wall put together face by face, if there is one. */
  rebuilt: () => KernelShape | undefined;
  /** The wall inside and the one outside, if there are both. */
  halves: () => readonly KernelShape[] | undefined;
}

interface WayToBothSides extends Entry {
  suits?: (asked: BothSides) => boolean;
  make: (asked: BothSides) => KernelShape | undefined;
}

/** In this order. */
const WAYS: readonly WayToBothSides[] = [
  {
    name: 'face by face',
    for: 'lofts, hulls and vessels of free-form faces',
    suits: ({ solid, open }) => isFreeForm(solid) && !hasKeenCorner(solid, open),
    make: ({ rebuilt }) => rebuilt(),
  },
  {
    name: 'back to back',
    for: 'cones and balls with flats',
    make: ({ solid, open, halves }) => halves() && closed(solid, backToBack(solid, open, halves()!)),
  },
  {
    name: 'both joined',
    for: 'a solid whose skin is in other faces on one of its walls',
    make: ({ solid, halves }) => halves() && closed(solid, joined(halves()!)),
  },
  {
    name: 'face by face, without a fin',
    for: 'a lofted bottle whose neck juts out over the shoulder',
    suits: ({ solid }) => isFreeForm(solid),
    make: ({ solid, open, reach, rebuilt }) => rebuilt() && finless(solid, open, reach.inwards, rebuilt()!),
  },
  {
    name: 'flat by flat',
    for: 'a solid between flat faces that lean against each other',
    suits: ({ solid }) => facesOf(solid).every(isFlatFace),
    make: ({ solid, rebuilt }) => rebuilt() && closed(solid, rebuilt()!),
  },
  {
    name: 'carved from space',
    for: 'a turned part with flats, keyways, slots and holes',
    make: ({ solid, open, reach }) => closed(solid, carvedWall(solid, open, reach)),
  },
];

export function wallOnBothSides(asked: BothSides): KernelShape {
  const made = firstOf(
    'ways to a wall on both sides',
    WAYS,
    ({ suits }) => !suits || suits(asked),
    ({ make }) => attempt(() => make(asked)),
  );
  if (!made) throw new KernelFailure('the wall does not close');
  return made;
}

function joined(walls: readonly KernelShape[]): KernelShape {
  const whole = fuse(walls);
  const wanted = walls.reduce((sum, wall) => sum + volume(wall), 0);
  if (!(Math.abs(volume(whole) - wanted) < 1e-5 * wanted)) throw new KernelFailure('a piece of the wall is lost'); // biome-ignore format: one test
  return whole;
}
