// Solids hollowed out, also where the wall is thicker than their edges are round.
import { dist, dot } from '../../../../base/vec';
import {
  attempt,
  backToBack,
  bendsTightly,
  bulgeOf,
  carvedWall,
  closedMesh,
  common,
  crossedWall,
  curveType,
  detached,
  distance,
  edgesOf,
  facesByEdge,
  facesOf,
  finless,
  flattened,
  fuse,
  hasKeenCorner,
  hasOnlyPatches,
  hollowQuilt,
  isFlatFace,
  isFreeForm,
  isOutOfPatience,
  isPole,
  isQuilt,
  isValid,
  KernelFailure,
  NarrowStep,
  normalAt,
  openedThrough,
  orElse,
  pointOnEdge,
  provenWall,
  roughBounds,
  type Reach,
  seamsOf,
  shell,
  solidsOf,
  surfaceKey,
  surfaceType,
  volume,
  wallProof,
  wholeAtSteps,
  withAllowance,
  withPatience,
} from '../../occt';
import { kernelText } from '../../regenerate/failure';
import type { KernelShape } from '../../types';
import { sharpened } from './sharpen';

/** Leaves a wall behind the faces that are not opened. */
export function hollow(shape: KernelShape, open: readonly KernelShape[], reach: Reach): KernelShape {
  if (!hasRoundInPieces(shape)) return hollowed(shape, open, reach);
  const copy = detached(shape);
  const [faces, now] = [shape, copy].map(facesOf);
  return hollowed(copy, open.map(face => now[faces.indexOf(face)]), reach); // biome-ignore format: one call
}

/**
 * Where a round wall is in pieces, as after a face was pushed, the kernel may widen corners of the solid that it hollows
 * out until they reach across the round: no second wall is found in it then. A copy with geometry of its own stays sound.
 */
const hasRoundInPieces = (shape: KernelShape): boolean =>
  !shape.faceted && seamsOf(shape).some(edge => !isFlatFace(facesByEdge(shape).get(edge)![0]));

function hollowed(shape: KernelShape, open: readonly KernelShape[], reach: Reach): KernelShape {
  let isSlow = false;
  const edges = edgesOf(shape).length;
  const walls = reach.inwards && reach.outwards ? 2 : 1;
  const patience = walls * (PATIENCE + 1000 * edges + 5 * edges * edges);
  const first = () =>
    orElse(
      () => walled(shape, open, reach),
      failure => {
        isSlow = isOutOfPatience();
        throw failure;
      },
    );
  return orElse(
    () => withAllowance(patience, first),
    failure => {
      if (failure instanceof NarrowStep) throw failure;
      const flat = !isSlow && attempt(() => withAllowance(patience, () => walledFlat(shape, open, reach)));
      if (flat) return flat;
      const pinned =
        !isSlow && attempt(() => withAllowance(patience, () => walledPastPins(shape, open, reach)));
      if (pinned) return pinned;
      // What took all its time would mostly take it again.
      throw withAllowance(isSlow ? 0 : HELP, () => reasonFor(shape, open, reach)) ?? failure;
    },
  );
}

/** Behind sides of a loft that are flat, but described as free forms. */
function walledFlat(shape: KernelShape, open: readonly KernelShape[], reach: Reach): KernelShape | undefined {
  const flat = flattened(shape);
  if (!flat) return undefined;
  const faces = facesOf(shape);
  const now = facesOf(flat);
  return walled(flat, open.map(face => now[faces.indexOf(face)]), reach); // biome-ignore format: one call
}

/** A pin that is just as thick as the wall leaves a hollow without width, where the kernel finds no end to it. */
function walledPastPins(
  shape: KernelShape,
  open: readonly KernelShape[],
  reach: Reach,
): KernelShape | undefined {
  const isFilled = (face: KernelShape) => Math.abs(bulgeOf(face) - reach.inwards) < 1e-6;
  if (!facesOf(shape).some(face => !open.includes(face) && isFilled(face))) return undefined;
  return walled(shape, open, { ...reach, inwards: reach.inwards + HAIR });
}
const HAIR = 1e-6; // millimetres

/** Some seconds for each side of a wall. Nearly all that succeeds needs a tenth of it. */
const PATIENCE = 500_000;
/** For all that might help where no wall is found. What does help is mostly found in a third of it. */
const HELP = 30_000;

function walled(shape: KernelShape, open: readonly KernelShape[], reach: Reach): KernelShape {
  const solids = solidsOf(shape);
  if (solids.length > 1)
    return fuse(
      solids.map(solid => {
        const own = open.filter(face => facesOf(solid).includes(face));
        return own.length || !open.length ? walled(solid, own, reach) : solid;
      }),
    );
  if (isQuilt(shape)) return hollowQuilt(shape, open, reach);
  const { inwards, outwards } = reach;
  if (inwards && outwards) return walledBothWays(shape, open, reach);
  const made = walledOneWay(shape, open, reach);
  return inwards
    ? wholeAtSteps(shape, open, inwards, made, fewer => walledOneWay(shape, fewer, reach))
    : made;
}

function walledOneWay(shape: KernelShape, open: readonly KernelShape[], reach: Reach): KernelShape {
  const wall = reach.inwards - reach.outwards;
  return (
    attempt(() => closed(shape, shell(shape, open, wall))) ??
    attempt(() => closed(shape, behindSharpEdges(shape, open, wall))) ??
    finless(
      shape,
      open,
      wall,
      closed(
        shape,
        isFreeForm(shape)
          ? (betweenPatches(shape, open, reach) ??
              attempt(() => openedThrough(shape, open, reach, fewer => walled(shape, fewer, reach))) ??
              carvedWall(shape, open, reach, [{ longForms: true }]))
          : crossedWall(shape, open, reach),
      ),
    )
  );
}

const betweenPatches = (shape: KernelShape, open: readonly KernelShape[], reach: Reach) =>
  hasOnlyPatches(shape)
    ? attempt(() =>
        carvedWall(shape, open, reach, [
          { dropsPatches: true, ownRounds: true },
          { dropsPatches: true },
          { dropsPatches: true, ownRounds: true, inTurn: true },
        ]),
      )
    : undefined;

/** Between lines and circles on flats, cylinders, rounds and their corners the triangles always close. */
const isPlain = (shape: KernelShape): boolean =>
  edgesOf(shape).every(edge => ['LINE', 'CIRCLE'].includes(curveType(edge)) || isPole(edge)) &&
  facesOf(shape).every(
    face =>
      isFlatFace(face) ||
      surfaceType(face) === 'CYLINDRE' ||
      (['SPHERE', 'TORUS'].includes(surfaceType(face)) && edgesOf(face).length < 5),
  );

/** Fails where no other program could read the wall: the kernel may call it sound all the same. */
function closed<T extends KernelShape | null>(shape: KernelShape, wall: T): T {
  if (wall && isPlain(wall)) return wall;
  const closes = (one: KernelShape) => !!attempt(() => closedMesh(one, 0.002 * dist(...roughBounds(one)), 0.5)); // biome-ignore format: one call
  if (wall && !closes(wall) && closes(shape)) throw new KernelFailure('the wall does not close');
  return wall;
}

function walledBothWays(shape: KernelShape, open: readonly KernelShape[], reach: Reach): KernelShape {
  const rebuilt = isFreeForm(shape) && provenWall(shape, open, reach);
  if (rebuilt && !hasKeenCorner(shape, open)) return rebuilt;
  const sides = [{ ...reach, outwards: 0 }, { ...reach, inwards: 0 }]; // biome-ignore format: a pair
  const halves = attempt(() => sides.map(side => walled(shape, open, side)));
  const whole =
    halves &&
    (attempt(() => closed(shape, backToBack(shape, open, halves))) ??
      attempt(() => closed(shape, fusedWhole(halves))));
  if (whole) return whole;
  if (rebuilt) return finless(shape, open, reach.inwards, rebuilt);
  const sharp = facesOf(shape).every(isFlatFace) && provenWall(shape, open, reach);
  return closed(shape, sharp || carvedWall(shape, open, reach));
}

function fusedWhole(walls: readonly KernelShape[]): KernelShape {
  const whole = fuse(walls);
  const wanted = walls.reduce((sum, wall) => sum + volume(wall), 0);
  if (!(Math.abs(volume(whole) - wanted) < 1e-5 * wanted)) throw new KernelFailure('a piece of the wall is lost'); // biome-ignore format: one test
  return whole;
}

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
    !!attempt(() => withPatience(HELP, () => walled(shape, faces, other)));
  const strips = facesOf(shape).filter(face => !open.includes(face) && isStripBetween(open, face));
  if (strips.length && isMade([...open, ...strips], reach))
    return new Error('The narrow face between the open faces is in the way — pick it too');
  const tightFor = (other: Reach) =>
    facesOf(shape).filter(face => !open.includes(face) && bendsTightly(face, other));
  const tights = tightFor(reach);
  // Behind rounded edges a corner comes out sharp. What stands in the way is where they pinch each other.
  const pinched = tights.find(face => isPinched(shape, face));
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
const isPinched = (shape: KernelShape, face: KernelShape): boolean =>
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

/**
 * The kernel cannot make a round smaller than nothing. Behind a wall as thick as that the corner is
 * sharp, as if the edge had never been rounded.
 */
function behindSharpEdges(
  shape: KernelShape,
  open: readonly KernelShape[],
  wall: number,
): KernelShape | null {
  const rounds = facesOf(shape).filter(face => !open.includes(face) && isRoundedEdge(face, wall));
  const faces = facesByEdge(shape);
  const around = rounds.flatMap(round => edgesOf(round).flatMap(edge => faces.get(edge)!));
  // Beside other curved faces the corner does not come out true.
  if (!rounds.length || around.some(face => surfaceType(face) !== 'PLANE' && !rounds.includes(face)))
    return null;
  const sharp = sharpened(shape, rounds);
  if (!isValid(sharp)) return null;
  const openToo = facesOf(sharp).filter(face =>
    open.some(one => surfaceKey(one) && surfaceKey(one) === surfaceKey(face) && distance(one, face) < 1e-6),
  );
  if (openToo.length !== open.length) return null;
  const box = shell(sharp, openToo, wall);
  const hollowed = common(shape, [box]);
  const expected = volume(box) - volume(sharp) + volume(shape);
  return Math.abs(volume(hollowed) - expected) < 1e-6 * expected ? hollowed : null;
}

const isRoundedEdge = (face: KernelShape, largest: number): boolean =>
  surfaceType(face) !== 'TORUS' && bulgeOf(face) < largest + 1e-6;
