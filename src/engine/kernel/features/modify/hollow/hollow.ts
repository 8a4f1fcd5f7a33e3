// Solids hollowed out, also where the wall is thicker than their edges are round.
import { dot } from '../../../../../base/vec';
import {
  attempt,
  bendsTightly,
  bulgeOf,
  curveType,
  detached,
  edgesOf,
  type Entry,
  facesByEdge,
  facesOf,
  firstOf,
  flattened,
  hasKeenCorner,
  isFineMesh,
  isFlatFace,
  isFreeForm,
  isOutOfPatience,
  isPole,
  NarrowStep,
  normalAt,
  orElse,
  pointOnEdge,
  type Reach,
  seamsOf,
  walled,
  surfaceType,
  wallProof,
  type WallTask,
  withAllowance,
  withPatience,
} from '../../../occt';
import { kernelText } from '../../../regenerate/failure';
import type { KernelShape } from '../../../types';
import { sharpened } from '../sharpen';

/** Leaves a wall behind the faces that are not opened. */
export function hollow(
  shape: KernelShape,
  open: readonly KernelShape[],
  reach: Reach,
  isQuick?: boolean,
): KernelShape {
  if (!hasRoundInPieces(shape)) return hollowed(shape, open, reach, isQuick);
  const copy = detached(shape);
  const [faces, now] = [shape, copy].map(facesOf);
  return hollowed(copy, open.map(face => now[faces.indexOf(face)]), reach, isQuick); // biome-ignore format: one call
}

/**
 * Where a round wall is in pieces, as after a face was pushed, the kernel may widen corners of the solid that it hollows
 * out until they reach across the round: no second wall is found in it then. A copy with geometry of its own stays sound.
 */
const hasRoundInPieces = (shape: KernelShape): boolean =>
  !shape.faceted && seamsOf(shape).some(edge => !isFlatFace(facesByEdge(shape).get(edge)![0]));

function hollowed(
  shape: KernelShape,
  open: readonly KernelShape[],
  reach: Reach,
  isQuick?: boolean,
): KernelShape {
  const isFine = isQuick && isFineMesh(shape);
  const task = { solid: shape, open, reach, sharpened, isQuick: isFine };
  let isSlow = false;
  const edges = edgesOf(shape).length;
  const walls = reach.inwards && reach.outwards ? 2 : 1;
  // What fails in the way of its own rarely succeeds in others.
  const patience = walls * (PATIENCE + (isFine ? 0 : 1000 * edges + 5 * edges * edges));
  const first = () =>
    orElse(
      () => walled(task),
      failure => {
        isSlow = isOutOfPatience();
        throw failure;
      },
    );
  return orElse(
    () => withAllowance(patience, first),
    failure => {
      if (failure instanceof NarrowStep) throw failure;
      if (isFine) throw new Error(TOO_FINE);
      const made = firstOf(
        'changed solids for a wall',
        CHANGED,
        () => !isSlow,
        ({ change }) =>
          attempt(() =>
            withAllowance(patience, () => {
              const other = change(task);
              return other && walled({ ...task, ...other });
            }),
          ),
      );
      if (made) return made;
      // What took all its time would mostly take it again.
      throw withAllowance(isSlow ? 0 : HELP, () => reasonFor(shape, open, reach)) ?? failure;
    },
  );
}

interface Changed extends Entry {
  /** What differs; nothing where it would be the same again. */
  change: (task: WallTask) => Partial<WallTask> | undefined;
}

/** What is tried where none of the ways to a wall leads anywhere: the same for a solid that hardly differs. */
const CHANGED: readonly Changed[] = [
  {
    name: 'flat sides made flat',
    for: 'a rounded lid between sides of a loft that are flat, but described as free forms',
    change: ({ solid, open }) => {
      const flat = flattened(solid);
      if (!flat) return undefined;
      const faces = facesOf(solid);
      const now = facesOf(flat);
      return { solid: flat, open: open.map(face => now[faces.indexOf(face)]) };
    },
  },
  {
    name: 'a wall thicker by a hair',
    for: 'a pin that is just as thick as the wall: the kernel finds no end to a hollow without width',
    change: ({ solid, open, reach }) => {
      const isFilled = (face: KernelShape) => Math.abs(bulgeOf(face) - reach.inwards) < 1e-6;
      const hasPin = facesOf(solid).some(face => !open.includes(face) && isFilled(face));
      return hasPin ? { reach: { ...reach, inwards: reach.inwards + HAIR } } : undefined;
    },
  },
];
const HAIR = 1e-6; // millimetres

const TOO_FINE =
  'No such wall fits behind the many small faces of this mesh — try a thinner one, or insert the part as a STEP file if there is one';

/** Some seconds for each side of a wall. Nearly all that succeeds needs a tenth of it. */
const PATIENCE = 500_000;
/** For all that might help where no wall is found. What does help is mostly found in a third of it. */
const HELP = 30_000;

/** What may be proposed in place of a wall that does not fit. */
const SHARES: [number, string][] = [
  [0.5, 'half'],
  [0.2, 'a fifth'],
];
/** A wide round would go through the wall while the edge within is still sharp. */
const ROUND_LATER =
  '. If its edges are rounded, hollow it out first, then round the edges inside, by the radius less the wall, and those outside last';

/** Nothing where the general text for a shell that fails says all that is known. */
function reasonFor(shape: KernelShape, open: readonly KernelShape[], reach: Reach): Error | undefined {
  if (leavesRing(shape, reach.inwards))
    return new Error(
      'A tube leaves a ring here that is exactly as thick — make the tube a little thinner or thicker than the ring',
    );
  if (!wallProof(shape, open, reach).hasRoom()) return undefined;
  const { inwards, outwards } = reach;
  const isMade = (faces: readonly KernelShape[], other: Reach) =>
    !!attempt(() => withPatience(HELP, () => walled({ solid: shape, open: faces, reach: other, sharpened })));
  const strips = facesOf(shape).filter(face => !open.includes(face) && isStripBetween(open, face));
  if (strips.length && isMade([...open, ...strips], reach))
    return new Error('The narrow face between the open faces is in the way — pick it too');
  const tightFor = (other: Reach) =>
    facesOf(shape).filter(face => !open.includes(face) && bendsTightly(face, other));
  const tights = tightFor(reach);
  // Behind rounded edges a corner comes out sharp. What stands in the way is where they pinch each other.
  const pinched = tights.find(face => isPinchedCorner(shape, face));
  const tight = pinched ?? tights[0];
  const fits = ([share]: [number, string]) => {
    const less = { inwards: inwards * share, outwards: outwards * share };
    return (pinched || !(tight && tightFor(less).length)) && isMade(open, less);
  };
  const [, share] = SHARES.find(fits) ?? [];
  if (pinched && !share)
    return new Error(
      `Rounded edges pinch each other at a corner of the ${sideOf(tight)} — give them a smaller radius, no larger than that of the corner`,
    );
  const such = share ? `, such as ${share} of it` : '';
  if (tight)
    return new Error(
      `The ${sideOf(tight)} bends more tightly than the wall is thick — try a thinner wall${such}`,
    );
  if (share) return new Error(kernelText('shell') + such);
  if (outwards && isMade(open, { inwards: inwards + outwards, outwards: 0 }))
    return new Error('Around this shape no wall can grow outwards — choose Inside');
  if (inwards && hasKeenCorner(shape, open))
    return new Error(
      'Where the shape juts out over an inner edge, the two sides of such a wall do not meet — let what juts out begin deeper in the rest, or try a slightly thinner or thicker wall',
    );
  // A rounding between free forms meets neither of them at an angle, and the other sides of all three run together.
  const more = isFreeForm(shape) ? ROUND_LATER : '';
  if (isOutOfPatience()) return more ? new Error(kernelText('shell') + more) : undefined;
  return new Error(`This shape cannot be hollowed out — cut a smaller one of the same kind out of it${more}`);
}

/** On one side such a tube goes on smoothly from the ring, on the other it runs into it. */
function leavesRing(shape: KernelShape, wall: number): boolean {
  const isTube = (face: KernelShape) => ['CYLINDRE', 'TORUS'].includes(surfaceType(face));
  return [...facesByEdge(shape)].some(([edge, [a, b]]) => {
    if (!b || !isTube(a) || !isTube(b) || surfaceType(a) === surfaceType(b)) return false;
    const r = bulgeOf(a);
    return curveType(edge) !== 'CIRCLE' && r > wall && Math.abs(r - bulgeOf(b)) < 1e-3 * r;
  });
}

/**
 * Whether a face is what the kernel puts where rounded edges meet at a corner that has less room than they need: it runs
 * smoothly into all others, and ends in a pole.
 */
const isPinchedCorner = (shape: KernelShape, face: KernelShape): boolean =>
  surfaceType(face) === 'BSPLINE_SURFACE' &&
  edgesOf(face).some(isPole) &&
  edgesOf(face).every(edge => {
    const p = pointOnEdge(edge, 0.5);
    return isPole(edge) || facesByEdge(shape).get(edge)!.every(other => dot(normalAt(face, p), normalAt(other, p)) > 0.99); // biome-ignore format: one test
  });

/** Where a face looks, as the view cube calls it. */
function sideOf(face: KernelShape): string {
  const n = normalAt(face);
  const most = [0, 1, 2].reduce((a, b) => (Math.abs(n[b]) > Math.abs(n[a]) + 1e-6 ? b : a));
  return [['left side', 'right side'], ['front', 'back'], ['bottom', 'top']][most][Number(n[most] > 0)]; // biome-ignore format: a table
}

const isStripBetween = (open: readonly KernelShape[], face: KernelShape): boolean => {
  const border = new Set(edgesOf(face));
  return !isFlatFace(face) && open.filter(one => edgesOf(one).some(edge => border.has(edge))).length > 1;
};
