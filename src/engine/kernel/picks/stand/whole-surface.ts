// The whole surface of which a curved face is a part. It stays where it is when edges of the face are cut off, and so
// it tells how the face was moved.
import { dot, m4Dir, m4Pt, type Mat4, near3, scale, sub, type Vec3 } from '../../../../base/vec';
import { roundTo } from '../../../../base/numbers';
import { attempt, placeOfSurface } from '../../occt';
import type { KernelShape, SurfacePlace } from '../../types';

const SAME = 1e-4;

const rounded = (v: Vec3): Vec3 => v.map(x => roundTo(x, 9)) as Vec3;

/** Where that surface lies in a frame. */
export function wholeSurface(face: KernelShape, back: Mat4): SurfacePlace | undefined {
  const place = attempt(() => placeOfSurface(face));
  return (
    place && {
      points: place.points.map(p => rounded(m4Pt(back, p))),
      sizes: place.sizes.map(size => roundTo(size, 9)),
      ...(place.along && { along: rounded(m4Dir(back, place.along)) }),
      ...(place.hasTip && { hasTip: place.hasTip }),
    }
  );
}

/** How it was moved, but for the way in which it has no end. Undefined where it is another one now, or has turned. */
function surfaceMove(was?: SurfacePlace, now?: SurfacePlace): Vec3 | undefined {
  if (!was || !now || was.points.length !== now.points.length || was.sizes.length !== now.sizes.length)
    return undefined;
  if (was.sizes.some((size, i) => Math.abs(size - now.sizes[i]) > SAME)) return undefined;
  const { along } = was;
  if (along && Math.abs(dot(along, now.along ?? [0, 0, 0])) < 1 - 1e-9) return undefined;
  const aside = (by: Vec3) => (along && !was.hasTip ? sub(by, scale(along, dot(by, along))) : by);
  const [first, ...others] = was.points.map((p, i) => aside(sub(now.points[i], p)));
  return others.every(by => near3(by, first, SAME)) ? first : undefined;
}

/**
 * How a face was moved along each of those axes, where `by` says what its ends tell: it goes with its surface. Where
 * that has no end, or is a cone, which gets another tip when it gets wider, those of the face count.
 */
export function withSurface(
  by: Vec3,
  ends: readonly number[][],
  axes: readonly Vec3[],
  was?: SurfacePlace,
  now?: SurfacePlace,
): Vec3 {
  const move = surfaceMove(was, now);
  if (!move) return by;
  return axes.map((way, i) => {
    const shift = dot(move, way);
    if (!was!.along || Math.abs(dot(way, was!.along)) < SAME) return shift;
    const [least, most] = ends[i].toSorted((a, b) => a - b);
    const isCut = most - least > SAME && least - SAME < shift && shift < most + SAME;
    return was!.hasTip && isCut ? shift : by[i];
  }) as Vec3;
}
