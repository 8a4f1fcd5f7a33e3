// The faces of a wall are called after those of the solid that they lie behind, whichever way the wall was found: what was
// put on them stays there when the next wall is found in another one.
import { add, dist, dot, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { nearestTo, roughBounds } from '../measure';
import { giveOrigins, isMaking, nameNew, namesOf, type Origin, originsOf } from '../names';
import { attempt } from '../runtime';
import { facesOf, isFlatFace, normalAt, planeOfFace, surfacePoint, surfaceType } from '../shape';
import { isQuilt } from './carved/patch-wall';
import type { Reach } from './proof/proof';
import { pointsWithin } from '../meshing';

const BEHIND = '>in';

/** Where faces of a wall lie that are called after a face of the solid, along its normal. */
interface Source {
  face: KernelShape;
  height: number;
}

export function callAfterSkin(
  wall: KernelShape,
  solid: KernelShape,
  open: readonly KernelShape[],
  { inwards, outwards }: Reach,
): void {
  // The wall behind a quilt is only found in one way.
  if (!isMaking() || wall.faceted || solid.faceted || isQuilt(solid)) return;
  const known = new Set(facesOf(solid).flatMap(namesOf));
  const isCalledAfter = (name: string) =>
    known.has(name) || (name.endsWith(BEHIND) && known.has(name.slice(0, -BEHIND.length)));
  // Picks of older designs go by these numbers. What was only turned round finds its name again.
  nameNew(wall);
  const others = facesOf(wall).filter(face => !namesOf(face).some(isCalledAfter));
  // Those of a mesh have none.
  if (!others.length || !known.size) return;
  const heights = [-inwards, outwards].filter(height => height);
  const sources = facesOf(solid).flatMap((face): Source[] =>
    (open.includes(face) ? [0] : heights).map(height => ({ face, height })),
  );
  for (const face of others) {
    const found = attempt(() => sourcesOf(face, sources, inwards + outwards)) ?? [];
    const names = found.flatMap(({ face: skin, height }) =>
      originsOf(skin).map(origin => ({ ...origin, name: origin.name + (height ? BEHIND : '') })),
    );
    if (names.length)
      giveOrigins(face, [...names, ...originsOf(face).map(one => ({ ...one, former: true }))]);
  }
}

/**
 * The outside of a wall is called after the skin, and its inside after what lies behind that, to whichever side the wall
 * was made: what is on the outside stays there when it is made to the other one.
 */
export function callBySides(wall: KernelShape, solid: KernelShape, open: readonly KernelShape[]): void {
  if (!isMaking() || wall.faceted || solid.faceted) return;
  const skin = new Map(
    facesOf(solid).flatMap(face =>
      open.includes(face) ? [] : namesOf(face).map(name => [name, face] as const),
    ),
  );
  for (const face of facesOf(wall)) {
    const [p] = pointsWithin(face, 1);
    const called = ({ name, ...origin }: Origin): Origin => {
      const own = name.endsWith(BEHIND) && !skin.has(name) ? name.slice(0, -BEHIND.length) : name;
      const from = skin.get(own);
      if (!from || !p) return { name, ...origin };
      const isOutside = dot(normalAt(from, p), normalAt(face, p)) > 0;
      return { name: isOutside ? own : own + BEHIND, ...origin };
    };
    giveOrigins(face, originsOf(face).map(called));
  }
}

/** All that it runs along; where it lies beside them, or a wall is fitted only roughly, the nearest. */
function sourcesOf(face: KernelShape, all: readonly Source[], wall: number): Source[] {
  const near = all.filter(source => isAlike(source, face) && gapBetween(source.face, face) < 2 * wall);
  // Around outer corners most faces have nothing alike.
  if (!near.length) return [];
  const exact = near.filter(source => runsAlong(source, face));
  if (exact.length) return exact;
  const places = pointsWithin(face, 3).map(p => ({ p, n: normalAt(face, p) }));
  // A rounding between two of them runs along neither.
  const most = isFitted(face) ? wall / 4 : EXACT;
  const [best] = near
    .filter(source => places.length && places.every(({ p, n }) => offFrom(source, p, n) < most))
    .map(source => ({ source, gap: nearestTo(source.face, places[0].p).distance - Math.abs(source.height) }))
    .sort((a, b) => a.gap - b.gap);
  return best ? [best.source] : [];
}

/** What is quickly seen. */
function isAlike({ face, height }: Source, other: KernelShape): boolean {
  if (!isFlatFace(face) || !isFlatFace(other))
    return surfaceType(face) === surfaceType(other) || isFitted(face) || isFitted(other);
  const [from, to] = [face, other].map(planeOfFace);
  return (
    (height < 0 ? -1 : 1) * dot(from.n, to.n) > 1 - 1e-6 &&
    Math.abs(dot(sub(to.o, from.o), from.n) - height) < EXACT
  );
}

const isFitted = (face: KernelShape): boolean =>
  ['BSPLINE_SURFACE', 'BEZIER_SURFACE', 'OFFSET_SURFACE'].includes(surfaceType(face));

const EXACT = 1e-3;

function runsAlong({ face, height }: Source, other: KernelShape): boolean {
  const way = height < 0 ? -1 : 1;
  const meets = (on: KernelShape, p: Vec3, n: Vec3, up: number) => {
    const { distance, a } = nearestTo(on, add(p, scale(n, up)));
    return distance < EXACT && way * dot(normalAt(on, a), n) > 1 - EXACT;
  };
  return (
    pointsWithin(other, 3).some(p => meets(face, p, normalAt(other, p), -way * height)) ||
    pointsWithin(face, 3).some(p => meets(other, p, normalAt(face, p), height))
  );
}

/** How much nearer or farther than its height a point lies, also beside the face; Infinity where the two lean. */
function offFrom({ face, height }: Source, p: Vec3, n: Vec3): number {
  const foot = surfacePoint(face, p);
  if ((height < 0 ? -1 : 1) * dot(normalAt(face, foot), n) < 0.9) return Infinity;
  return Math.abs(dist(foot, p) - Math.abs(height));
}

function gapBetween(a: KernelShape, b: KernelShape): number {
  const [[min, max], [low, high]] = [a, b].map(roughBounds);
  return Math.hypot(...min.map((v, i) => Math.max(v - high[i], low[i] - max[i], 0)));
}
