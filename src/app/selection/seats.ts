// The middle of what is round, for fields that ask where parts are joined: it lies in the air or inside the part,
// where nobody can click.
import { cross, dot, len, m4Dir, m4Inverse, m4Pt, near3, norm, scale, sub, type Vec3 } from '../../base/vec';
import {
  type Arc,
  arcOf,
  axisOfFace,
  edgesOf,
  facesByEdge,
  footOnAxis,
  isFlatFace,
  normalAt,
  outerWireOf,
  outlineCentre,
  parameterRange,
  type RoundAxis,
  sameShape,
  surfaceType,
} from '../../engine/kernel/occt';
import type { KernelShape } from '../../engine/kernel/types';
import type { DisplayedBody } from '../../viewer/types';
import { A } from '../state';

export type SeatKind = 'holes' | 'rims' | 'pins';

interface Seat {
  point: Vec3;
  normal: Vec3;
}

const RIM_PIXELS = 12;
/** Fillets turn less: their middles mean nothing to anybody. */
const HALF_ROUND = 3;
const ROUND = 6;

/**
 * The axis of a wall that runs at least half around it, as those of holes, pins and ends of slots do. In the whole
 * shape, what lines of its sketch have parted counts together.
 */
function wallAxis(face: KernelShape, whole?: KernelShape): RoundAxis | null {
  const axis = surfaceType(face) === 'SPHERE' ? null : axisOfFace(face);
  if (!axis) return null;
  const pieces = new Set([face]);
  if (whole)
    for (const piece of pieces)
      for (const edge of edgesOf(piece))
        for (const other of facesByEdge(whole).get(edge) ?? []) {
          const own = axisOfFace(other);
          if (isSameAxis(axis, own) && Math.abs(own!.r - axis.r) < 1e-3) pieces.add(other);
        }
  const sweep = [...pieces].reduce((sum, piece) => {
    const [from, to] = parameterRange(piece).u;
    return sum + to - from;
  }, 0);
  return sweep > HALF_ROUND ? axis : null;
}

/** Material lies around it, and not within. */
function isHollow(face: KernelShape, { o, d }: RoundAxis, p: Vec3): boolean {
  const way = sub(o, p);
  return dot(normalAt(face, p), sub(way, scale(d, dot(way, d)))) > 0;
}

/** A click into a hole stands for its middle; with 'rims' one beside a round edge too, and with 'pins' one on any round wall. */
export function roundSeat(body: DisplayedBody, face: KernelShape, p: Vec3, on: SeatKind): Seat | undefined {
  const reach = RIM_PIXELS * A.viewer.pixelSize();
  const near = (rims: Rim[]) => {
    const best = rims.reduce<Rim | null>((a, b) => (a && beside(a, p) <= beside(b, p) ? a : b), null);
    return best && beside(best, p) < reach ? best : undefined;
  };
  if (isFlatFace(face) && on === 'holes') return undefined;
  if (isFlatFace(face)) {
    const rims = rimsOf(face, body.shape).map(rim => ({ ...rim, up: normalAt(face) }));
    // At the round end of a bar with a pin in it, the pin is meant.
    const own =
      on === 'pins' && near(rims.filter(({ sweep, edge }) => sweep > ROUND || !isOutline(face, edge)));
    return seatOf(own || near(rims));
  }
  const axis = wallAxis(face, body.shape);
  if (!axis) return undefined;
  const ends = endsOf(body.shape, face, axis);
  const isPin = !isHollow(face, axis, p);
  if (isPin && on === 'holes') return undefined;
  if (isPin) return seatOf(on === 'pins' ? ends.sort((a, b) => height(a, p) - height(b, p))[0] : near(ends));

  const eye = towardsEye(body, p);
  const open = ends.filter(({ up }) => dot(up, eye) > 0);
  // The floor looks the same way as the opening: it is meant only beside its rim.
  const found = near(open) ?? open.find(end => dot(end.up, sub(end.o, outlineCentre(face))) > 0) ?? open[0];
  // A hole across a round part opens at no circle.
  return (
    seatOf(found) ?? {
      point: footOnAxis(face, outlineCentre(face))!,
      normal: dot(axis.d, eye) < 0 ? scale(axis.d, -1) : axis.d,
    }
  );
}

/** Whether a hole in a flat face, or the rim of a slotted end, is less than so many pixels from a point on it. */
export function isByHole(whole: KernelShape, face: KernelShape, p: Vec3, pixels = RIM_PIXELS): boolean {
  const reach = pixels * A.viewer.pixelSize();
  const isSlotted = ({ sweep }: Arc) => sweep <= HALF_ROUND;
  return rimsOf(face, whole).some(
    rim => beside(rim, p) < reach && (isSlotted(rim) || !isOutline(face, rim.edge)),
  );
}

const isOutline = (face: KernelShape, edge: KernelShape): boolean =>
  edgesOf(outerWireOf(face)).some(own => sameShape(own, edge));

/** A round edge with the way in which the flat face beside it looks. */
type Rim = Arc & { up: Vec3 };

const seatOf = (rim: Rim | undefined): Seat | undefined => rim && { point: rim.o, normal: rim.up };

const rimsOf = (face: KernelShape, whole?: KernelShape): (Arc & { edge: KernelShape })[] =>
  edgesOf(face).flatMap(edge => {
    const arc = arcOf(edge);
    const isRim = arc && (arc.sweep > HALF_ROUND || (whole && isPiece(arc, edge, whole)));
    return isRim ? [{ ...arc, edge }] : [];
  });

/** A slot across a round end leaves pieces of its rim. */
const isPiece = (arc: Arc, edge: KernelShape, whole: KernelShape): boolean =>
  facesByEdge(whole)
    .get(edge)!
    .filter(face => !isFlatFace(face) && wallAxis(face))
    .some(wall => {
      const pieces = edgesOf(wall)
        .map(arcOf)
        .filter(one => one && near3(one.o, arc.o, 1e-3));
      return pieces.reduce((sum, piece) => sum + piece!.sweep, 0) > HALF_ROUND;
    });

/** How far a point lies from a round edge. */
function beside({ o, n, r, sweep, start, end }: Arc, p: Vec3): number {
  const way = sub(p, o);
  const out = sub(start, o);
  const angle = Math.atan2(dot(cross(out, way), n), dot(out, way));
  if ((angle < 0 ? angle + 2 * Math.PI : angle) > sweep)
    return Math.min(len(sub(p, start)), len(sub(p, end)));
  const up = dot(way, n);
  return Math.hypot(up, len(sub(way, scale(n, up))) - r);
}
const height = ({ o, n }: Arc, p: Vec3): number => Math.abs(dot(sub(p, o), n));

const isSameAxis = (a: RoundAxis, b: RoundAxis | null): boolean =>
  !!b && len(cross(a.d, b.d)) < 1e-4 && len(cross(sub(b.o, a.o), a.d)) < 1e-3;

/** Where a wall ends at flat faces: a countersink, a chamfer or a rounding on its axis belongs to it. */
function endsOf(shape: KernelShape, wall: KernelShape, axis: RoundAxis): Rim[] {
  const sides = facesByEdge(shape);
  const walls = new Set([wall]);
  const ends: Rim[] = [];
  for (const face of walls)
    for (const { edge, ...rim } of rimsOf(face, shape))
      for (const other of sides.get(edge) ?? []) {
        if (isFlatFace(other)) ends.push({ ...rim, up: normalAt(other) });
        else if (isSameAxis(axis, axisOfFace(other))) walls.add(other);
      }
  return ends;
}

/** As the body's own shape has it: a driven one is shown elsewhere. */
function towardsEye({ away }: DisplayedBody, p: Vec3): Vec3 {
  const [x, y] = A.viewer.toScreen(away ? m4Pt(away, p) : p);
  const way = A.viewer.setRay(x, y).direction.toArray() as Vec3;
  return scale(norm(away ? m4Dir(m4Inverse(away), way) : way), -1);
}
