// The ways to a wall on one side of a solid. A new one is an entry here: Shell tries them in this order, until one makes a wall
// that closes. `npm run bench modeller` prints how often each does.
import type { KernelShape } from '../../../types';
import { volume } from '../../measure';
import { attempt, type Entry, firstOf, KernelFailure, withPatience } from '../../runtime';
import { facesByEdge, facesOf, isFlatFace, isValid, surfaceType } from '../../shape';
import { carvedWall, hasOnlyPatches, isFreeForm } from '../carved/carve';
import { finless, hasKeenCorner } from '../carved/lips';
import { closed } from '../proof/closes';
import { wallProof } from '../proof/proof';
import { provenWall } from '../rebuilt/rebuilt';
import type { Asked } from './asked';
import { byOffset } from './by-kernel';
import { crossedWall, grownWall, isSharpFirst, withSharpCorners } from './crossed';
import { behindSharpEdges } from './sharp-edges';
import { openedThrough } from './through-flats';
import { roundUnderNeck } from './under-neck';

interface WayToWall extends Entry {
  /** Which solids it is for; all if left out. */
  suits?: (asked: Asked) => boolean;
  /** The wall, which has passed `wallProof`. Where there is none it gives nothing, or fails. */
  make: (asked: Asked) => KernelShape | undefined;
  /** Behind a neck that juts out, its sides may run on into the hollow until they meet. Such a wall is not taken. */
  mayLeaveFin?: boolean;
}

const isFree = ({ solid }: Asked): boolean => isFreeForm(solid);
const isPlain = (asked: Asked): boolean => !isFree(asked);

/** These also make the walls of parts, for other ways. */
const PLAIN_WAYS: readonly WayToWall[] = [
  {
    name: "the kernel's own",
    for: 'a box, a turned part, a housing with rounded edges',
    // Where free-form faces lie side by side it ends in a crash, or leaves its memory in disorder.
    suits: ({ solid }) => !hasFreeNeighbours(solid),
    make: byKernel,
  },
  {
    name: 'round under a neck',
    for: 'a lofted bottle whose neck juts out over the shoulder',
    suits: asked => isFree(asked) && asked.wall > 0 && hasKeenCorner(asked.solid, asked.open),
    make: roundUnderNeck,
  },
  {
    name: 'face by face',
    for: 'lofts, hulls and vessels of free-form faces',
    suits: isFree,
    make: ({ solid, open, reach, rebuilt }) =>
      rebuilt() ?? (hasFreeNeighbours(solid) ? provenWall(solid, open, reach, true) : undefined),
    mayLeaveFin: true,
  },
  {
    name: 'flat by flat',
    for: 'a solid between flat faces that lean against each other',
    suits: ({ solid }) => facesOf(solid).every(isFlatFace),
    make: ({ rebuilt }) => rebuilt(),
  },
];

const WAYS: readonly WayToWall[] = [
  ...PLAIN_WAYS,
  {
    name: 'behind sharp edges',
    for: 'a box whose edges are rounded by less than the wall',
    make: behindSharpEdges,
  },
  {
    name: 'between patches',
    for: 'a knob with flats under a rounded rim, where two rounds nearly meet',
    suits: asked => isFree(asked) && hasOnlyPatches(asked.solid),
    make: ({ solid, open, reach }) =>
      carvedWall(solid, open, reach, [
        { dropsPatches: true, ownRounds: true },
        { dropsPatches: true },
        { dropsPatches: true, ownRounds: true, inTurn: true },
      ]),
    mayLeaveFin: true,
  },
  {
    name: 'opened through flats',
    for: 'a vase that is opened at a flat which runs smoothly into its side',
    suits: isFree,
    make: ({ solid, open, reach, withFewer }) => openedThrough(solid, open, reach, withFewer),
    mayLeaveFin: true,
  },
  {
    name: 'with long forms',
    for: 'a grip that was joined onto a barrel',
    suits: isFree,
    make: ({ solid, open, reach }) => carvedWall(solid, open, reach, [{ longForms: true }]),
    mayLeaveFin: true,
  },
  {
    name: 'sharp corners outside',
    for: 'a pin with a wall around it',
    suits: asked => isPlain(asked) && isSharpFirst(asked),
    make: withSharpCorners,
    mayLeaveFin: true,
  },
  {
    name: 'all faces crossed',
    for: 'a housing with a boss that stands on a round',
    suits: isPlain,
    make: crossedWall,
    mayLeaveFin: true,
  },
  {
    name: 'grown',
    for: 'a wall around a housing with a rib, opened at a side',
    suits: asked => isPlain(asked) && asked.reach.outwards > 0,
    make: grownWall,
    mayLeaveFin: true,
  },
  {
    name: 'carved from space',
    for: 'a turned part with flats, keyways, slots and holes',
    suits: isPlain,
    make: ({ solid, open, reach }) => carvedWall(solid, open, reach),
    mayLeaveFin: true,
  },
];

/** The wall by the first way that leads to one. `check` fails where it is not to be taken. */
function wallBy(
  ways: readonly WayToWall[],
  asked: Asked,
  check: (wall: KernelShape) => KernelShape,
): KernelShape {
  const { solid, open, wall } = asked;
  const made = firstOf(
    'ways to a wall',
    ways,
    ({ suits }) => !suits || suits(asked),
    ({ make, mayLeaveFin }) =>
      attempt(() => {
        const found = make(asked);
        if (!found) return undefined;
        return check(mayLeaveFin ? finless(solid, open, wall, found) : found);
      }),
  );
  if (!made) throw new KernelFailure('the wall does not close');
  return made;
}

export const wallInAnyWay = (asked: Asked): KernelShape =>
  wallBy(WAYS, asked, wall => closed(asked.solid, wall));

export const wallInPlainWays = (asked: Asked): KernelShape => wallBy(PLAIN_WAYS, asked, wall => wall);

const hasFreeNeighbours = (shape: KernelShape): boolean =>
  [...facesByEdge(shape).values()].some(
    faces => faces.length > 1 && faces.every(face => surfaceType(face) === 'BSPLINE_SURFACE'),
  );

/** Behind free forms its wall is either exact or plainly wrong, which one that was rebuilt tells. */
function byKernel(asked: Asked): KernelShape | undefined {
  const { solid, open, wall, reach } = asked;
  const rebuilt = isFreeForm(solid) && asked.rebuilt();
  if (!rebuilt) return byOffset(asked);
  const exact = withPatience(PATIENCE, () => byOffset(asked));
  if (!isValid(exact)) return undefined;
  // What was rebuilt is right to some micrometres.
  const isSameWall = Math.abs(volume(exact) / volume(rebuilt) - 1) < 1e-3;
  const goesRound = () => wall > 0 && volume(exact) < volume(rebuilt) && hasKeenCorner(solid, open);
  return (isSameWall || goesRound()) && wallProof(solid, open, reach).holds(exact) ? exact : undefined;
}
/** A second or so. */
const PATIENCE = 100_000;
