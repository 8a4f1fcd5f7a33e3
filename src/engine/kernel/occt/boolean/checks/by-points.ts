// The kernel now and then overlooks where two round faces cross, and gives a wrong solid without an error.
// Its own measures agree with the wrong solid. So points on either side of every skin are looked up in the
// triangles of what went in and of what came out.
import { add, dist, scale, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { area, roughBounds, timesHeld, volOf } from '../../measure';
import { facesOf, isFlatFace, isValid, solidsOf } from '../../shape';
import { Skin, STRAYS, trianglesOf } from '../../meshing';
import type { BooleanOperation } from '../run/operate';
import { attempt } from '../../runtime';

const HOLDS: Record<BooleanOperation, (inFirst: boolean, inTool: boolean) => boolean> = {
  BRepAlgoAPI_Fuse: (a, b) => a || b,
  BRepAlgoAPI_Cut: (a, b) => a && !b,
  BRepAlgoAPI_Common: (a, b) => a && b,
};

/** The kernel takes some milliseconds for each. */
const MOST_SUSPECTS = 40;

/** A prime number larger than there are points. */
const FAR_APART = 104_729;

/**
 * How large a shape is where triangles only come near to it. Flat walls they match, however large: beside a wall that
 * counted, all of a small solid would be too near to a skin to tell.
 */
export function bentSize(shape: KernelShape): number {
  const bent = shape.faceted ? [shape] : facesOf(shape).filter(face => !isFlatFace(face));
  return Math.max(0, ...bent.map(face => dist(...roughBounds(face))));
}

/** Tells of results of an operation whether they hold what they should. A rough look takes a fraction of the time. */
export function rightByPoints(
  operation: BooleanOperation,
  shapes: readonly KernelShape[],
  tools: readonly KernelShape[],
  roughness = 1,
): (result: KernelShape) => boolean {
  const inputs = [...shapes, ...tools];
  const sizes = inputs.map(shape => dist(...roughBounds(shape)));
  const slimmest = Math.min(...inputs.map(thickness), 0.1 * Math.min(...sizes));
  const bent = Math.max(...inputs.map(bentSize));
  const coarse = roughness * Math.max(0.04 * slimmest, 0.0003 * bent);
  // Any coarser, and no point within the slimmest would be clear of its skin. Much finer would take seconds.
  const clear = Math.max(0.3 * slimmest, 0.00004 * bent);
  const fine = inputs.some(input => input.faceted) ? coarse : Math.min(coarse, clear);
  const skinOf = (shape: KernelShape) => new Skin(trianglesOf(shape, fine, 0.3 * Math.sqrt(roughness)));
  const skins = inputs.map(skinOf);
  const isIn = (some: readonly Skin[], p: Vec3) => some.some(skin => skin.has(p));
  const isWanted = (p: Vec3) =>
    HOLDS[operation](isIn(skins.slice(0, shapes.length), p), isIn(skins.slice(shapes.length), p));
  const count = Math.min(1000, 10_000 / skins.length) / roughness;
  const points = skins
    .flatMap(skin => skin.points(count))
    .flatMap(({ p, n }) => [3, -3].map(side => add(p, scale(n, side * fine))))
    .map(p => ({ p, wanted: isWanted(p) }));

  return result => {
    const made = facesOf(result).length ? [skinOf(result)] : [];
    // The skin turns twice around what lies in a hollow that is inside out: that looks as empty as it should be.
    const isNewlyAskew = (p: Vec3) =>
      made.some(skin => skin.isAskew(p)) && !skins.some(skin => skin.isAskew(p));
    const isSuspect = ({ p, wanted }: (typeof points)[0]) =>
      (wanted !== isIn(made, p) || isNewlyAskew(p)) &&
      // Beside a skin its triangles decide nothing.
      ![...skins, ...made].some(skin => skin.isNear(p, 2 * fine));
    const suspects: Vec3[] = [];
    for (let i = 0; i < points.length && suspects.length < MOST_SUSPECTS; i++) {
      // From all over the solids, and each once.
      const point = points[(i * FAR_APART) % points.length];
      if (isSuspect(point)) suspects.push(point.p);
    }
    if (!suspects.length) return true;
    if (!isValid(result)) return false;
    // A solid that is inside out, and one that is right, look together as if neither were there.
    const each = solidsOf(result);
    const all = each.length > 1 ? [...made, ...each.map(skinOf)] : made;
    if (suspects.filter(p => all.some(skin => skin.isAskew(p))).length > STRAYS) return false;
    // The triangles may miss a piece of a face that is sound. The kernel itself knows better where a point lies.
    for (const p of suspects) {
      const wanted = HOLDS[operation](timesHeld(shapes, p) > 0, timesHeld(tools, p) > 0);
      if (timesHeld([result], p) !== Number(wanted)) return false;
    }
    return true;
  };
}

/** A long pipe is no coarse thing. */
const thickness = (shape: KernelShape): number => attempt(() => volOf(shape) / area(shape)) ?? Infinity;
