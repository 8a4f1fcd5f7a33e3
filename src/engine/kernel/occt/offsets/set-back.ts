// Openings at the back of a step that is narrower than the wall is thick. The kernel ends the wall under the step in their
// plane, which cuts into the wall of the face below it or through it, or it lets that wall go on and closes the opening.
import { add, dist, dot, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { common, cut } from '../boolean';
import { thickenShell } from '../fillets';
import { distanceTo, gapToBounds, holdsPoint, nearestTo, roughBounds } from '../measure';
import {
  compound,
  edgesOf,
  facesByEdge,
  facesOf,
  isFlatFace,
  isInner,
  isValid,
  normalAt,
  pointsOnEdge,
} from '../shape';
import { attempt } from '../runtime';
import { staysShut } from './carved/lips';
import { type Reach, wallProof } from './proof/proof';
import { under, waysThrough } from './ways/through-flats';

export class NarrowStep extends Error {
  constructor() {
    super(
      'Beside an open face, a step is narrower than the wall is thick — pick the narrow face too, or try a thinner wall',
    );
  }
}

/** The wall inside, or a better one where it is wrong at such openings. `made` makes it with fewer faces open. */
export function wholeAtSteps(
  solid: KernelShape,
  open: readonly KernelShape[],
  inwards: number,
  wall: KernelShape,
  made: (open: KernelShape[]) => KernelShape,
): KernelShape {
  const setBack = open.filter(mouth => stepsAt(solid, open, mouth).length);
  if (!setBack.length) return wall;
  const reach = { inwards, outwards: 0 };
  const cutsInto = (one: KernelShape) => (mouth: KernelShape) => isCutShort(solid, open, mouth, inwards, one);
  const cutting = setBack.filter(cutsInto(wall));
  if (!cutting.length && !staysShut(open, wall, reach)) return wall;
  const wrong = cutting.length ? cutting : setBack;
  const better = attempt(() => {
    const closed = made(open.filter(face => !wrong.includes(face)));
    return cut(closed, wrong.flatMap(mouth => waysIn(mouth, reach, wall, closed))); // biome-ignore format: one call
  });
  const isRight =
    better &&
    isValid(better) &&
    !staysShut(open, better, reach) &&
    !wrong.some(cutsInto(better)) &&
    wallProof(solid, open, reach).holds(better);
  if (isRight) return better;
  if (cutting.length) throw new NarrowStep();
  return wall;
}

/** Through the wall that closes an opening, but not beyond its edges. */
function waysIn(mouth: KernelShape, reach: Reach, wall: KernelShape, closed: KernelShape): KernelShape[] {
  if (!isFlatFace(mouth)) return [cut(thickenShell(mouth, -reach.inwards), [wall])];
  const column = under(mouth, reach.inwards);
  return waysThrough(closed, mouth, reach).map(way => common(way, [column]));
}

/** The edges at which a face that stays juts out before an opening. */
function stepsAt(
  solid: KernelShape,
  open: readonly KernelShape[],
  mouth: KernelShape,
): { edge: KernelShape; step: KernelShape }[] {
  const neighbours = facesByEdge(solid);
  return edgesOf(mouth).flatMap(edge => {
    const step = neighbours.get(edge)!.find(face => !open.includes(face));
    return step && isInner(solid, edge) ? { edge, step } : [];
  });
}

/** Whether a piece of the wall is missing under the steps, just behind the plane of the opening. */
function isCutShort(
  solid: KernelShape,
  open: readonly KernelShape[],
  mouth: KernelShape,
  inwards: number,
  wall: KernelShape,
): boolean {
  const rims = compound(open.flatMap(edgesOf));
  const isMissing = (p: Vec3) => distanceTo(wall, p) > 0.01 * inwards + BLUR && holdsPoint(solid, p);
  return stepsAt(solid, open, mouth).some(({ edge, step }) => {
    const others = facesOf(solid).filter(face => face !== step && !open.includes(face));
    const places = pointsOnEdge(edge, [0.1, 0.3, 0.5, 0.7, 0.9]).flatMap(p => {
      const [out, up] = [mouth, step].map(face => normalAt(face, p));
      return [0.3, 0.7].flatMap(down =>
        [0.02, 0.3].map(back => add(p, add(scale(up, -down * inwards), scale(out, -back * inwards)))),
      );
    });
    return places.some(p => others.some(face => isBehind(face, p, 0.98 * inwards, rims)) && isMissing(p));
  });
}
/** A wall that was fitted is right to some micrometres. */
const BLUR = 2e-3;

/** Straight behind the face, not beyond its edges, nor beside an opening. */
function isBehind(face: KernelShape, p: Vec3, depth: number, rims: KernelShape): boolean {
  if (gapToBounds(roughBounds(face), p) > depth) return false;
  const { distance, a: foot } = nearestTo(face, p);
  return (
    distance < depth &&
    dot(normalAt(face, foot), sub(foot, p)) > 0.999 * dist(foot, p) &&
    distanceTo(rims, foot) > 1e-4
  );
}
