import type { KernelShape } from '../../../types';
import { attempt, KernelFailure, withPatience } from '../../runtime';
import { edgesOf, facesByEdge, isInner, isPole, isSeamless, isValid, turnAt } from '../../shape';
import { carvedWall } from '../carved/carve';
import { type Wanted, wallProof } from '../proof/proof';
import type { Asked } from './asked';
import { byCorners, closedShell, enoughFor, isTooTight, openedShell } from './by-kernel';
import { wallAround } from './grown';

/**
 * More than twice what a plate with a boss and four countersunk holes takes. Entries of lists are counted: by the calls for
 * memory, the same design had sharp corners at one time and round ones at the next.
 */
const AMPLE = 300_000;
/** Sharp corners around a solid with more edges take seconds. */
const MANY = 50;
/** Among so many edges that are rounded off, no sharp corners are found. */
const MANY_SMOOTH = 24;

/** Sharp corners, carved from space. Of two mirror images, the kernel may find the wall of one only between surfaces without an end. */
export const withSharpCorners = ({ solid, open, reach }: Wanted): KernelShape | undefined =>
  attempt(() =>
    withPatience(
      AMPLE,
      () => carvedWall(solid, open, reach, reach.outwards ? [{}] : [{}, { throughout: true }]),
      true,
    ),
  );

const canBeSharp = ({ solid, reach }: Wanted): boolean => !reach.outwards || smoothEdges(solid) < MANY_SMOOTH;

/** Whether sharp corners are found sooner than round ones. */
export const isSharpFirst = (wanted: Wanted): boolean =>
  wanted.reach.outwards > 0 && canBeSharp(wanted) && edgesOf(wanted.solid).length <= MANY;

/** The kernel's own wall, with round corners, unless there is one with sharp ones as well. */
export function crossedWall(asked: Asked): KernelShape | undefined {
  const { solid, open, reach } = asked;
  const round = attempt(() => withPatience(2 * enoughFor(solid), () => crossed(asked)));
  if (!round || !wallProof(solid, open, reach).holds(round)) return undefined;
  const mayBeSharp = canBeSharp(asked) && !isSharpFirst(asked) && goesAroundEdges(asked);
  return (mayBeSharp && withSharpCorners(asked)) || round;
}

function crossed(asked: Asked): KernelShape {
  if (isTooTight(asked)) throw new KernelFailure('a face bends more tightly than the wall is thick');
  if (!asked.open.length) return closedShell(asked, true);
  return byCorners(asked, [['Arc', true]]) ?? openedShell(asked, true);
}

/** Without an edge that faces away from it, a wall has no corner that could be round or sharp. */
const goesAroundEdges = ({ solid, reach }: Wanted): boolean =>
  [...facesByEdge(solid)].some(([edge, [a, b]]) => {
    if (!b || isPole(edge)) return false;
    return !isSeamless(turnAt(edge, 0.5, [a, b])) && isInner(solid, edge) === reach.inwards > 0;
  });

const smoothEdges = (shape: KernelShape): number =>
  [...facesByEdge(shape)].filter(([edge, [a, b]]) => {
    if (!b || isPole(edge)) return false;
    return isSeamless(turnAt(edge, 0.5, [a, b]));
  }).length;

/** What a larger solid has around this one. */
export function grownWall(wanted: Wanted): KernelShape | undefined {
  const { solid, open, reach } = wanted;
  if (isTooTight(wanted)) return undefined;
  const round = withPatience(4 * enoughFor(solid), () => wallAround(solid, open, reach.outwards));
  return isValid(round) && wallProof(solid, open, reach).holds(round) ? round : undefined;
}
