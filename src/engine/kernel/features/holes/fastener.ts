// A standard part seated on the round edge of a hole, or at a point of a face. It stays a body of its own.
import { pickGone } from '../../missing';
import { keepInRecord, lengthOr, orZero, warn } from '../../evaluation';
import { toDegrees } from '../../../../base/numbers';
import {
  add,
  cross,
  dist,
  dot,
  len,
  m4Dir,
  m4I,
  m4Move,
  m4Mul,
  m4Rot,
  type Mat4,
  scale,
  sub,
  type Vec3,
} from '../../../../base/vec';
import { buildFastener, type Toothing } from '../../../fasteners/build';
import { fastenerName } from '../../../fasteners/names';
import { circleCenterOf } from '../../bodies';
import {
  axisOfFace,
  edgesOf,
  faceCentre,
  isFlatFace,
  moved,
  normalAt,
  pointsOnEdge,
  surfaceType,
} from '../../occt';
import { checkReach, type EdgePick, facesNear, findEdge, type FoundFace } from '../../picks';
import { frameMatrix } from '../../planes';
import type { BodyRecord, FeatureOf, KernelShape } from '../../types';
import { faceOf, headingOn, narrowed, rideOnPicked } from '../picked';
import { feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    fastener: Toothing & {
      ftype?: string;
      size?: string;
      length?: number;
      edge?: Vec3;
      p?: Vec3;
      flip?: boolean;
      offset?: number;
      angle?: number;
      /** It belongs to the part that it sits on, and goes where that is put. Older records lack this. */
      rides?: boolean;
      /** How wide the hole was when the size was chosen. */
      sizedFor?: number;
    };
  }
}

/** These lie on the face instead of going into the hole. */
const ON_THE_FACE = ['nut', 'nylock', 'washer', 'lockwasher', 'gear', 'rack', 'key'];
const ORIGIN: Vec3 = [0, 0, 0];
const EIGHTHS = [0, 1, 2, 3, 4, 5, 6, 7, 8].map(i => i / 8);

/** A point, and the unit normal out of the material there. */
interface Seat {
  o: Vec3;
  n: Vec3;
  on?: FoundFace;
  under?: BodyRecord;
  /** How wide its hole is. */
  rim?: number;
}

feature('fastener', (f, bodies) => {
  const ftype = f.ftype || 'shcs';
  const size = String(f.size || 'M3');
  const length = lengthOr(f.length, 10, 'length');
  const seat = f.edge ? seatOnEdge(narrowed(bodies, f.body), f.edge) : seatOnFace(bodies, f.p);
  const d = ON_THE_FACE.includes(ftype) === !f.flip ? seat.n : sub(ORIGIN, seat.n);
  const o = sub(seat.o, scale(d, orZero(f.offset, 'offset')));
  const usual = downAlong(d);
  const along = seat.on && headingOn(seat.on, f.p!, d, m4Dir(usual, [1, 0, 0]));
  const turned = along ? frameMatrix({ o: ORIGIN, x: along, n: scale(d, -1) }) : usual;
  const place = [m4Move(o), turned, m4Rot(orZero(f.angle, 'angle'), ORIGIN, [0, 0, 1])].reduce(m4Mul);
  if (seat.rim) tellMisfit(f, size, seat.rim);
  const under = f.rides ? seat.under : undefined;
  rideOnPicked(bodies, seat.under?.key);
  bodies.push({
    key: f.id,
    name: fastenerName(ftype, size, length, f),
    shape: moved(buildFastener(ftype, size, length, f), place),
    fastener: true,
    fastenerInfo: { o, d, ftype, size, length, on: under?.key },
    comp: under?.comp,
  });
});

/** A hole that is drilled for another size later keeps its screw. */
function tellMisfit(f: FeatureOf<'fastener'>, size: string, rim: number): void {
  const chosenFor = f.sizedFor ?? rim;
  keepInRecord(f, { sizedFor: chosenFor });
  if (Math.abs(rim - chosenFor) < 0.02 * chosenFor) return;
  warn(
    `${size} was chosen when this hole was ${rim > chosenFor ? 'smaller' : 'larger'} — edit the fastener and choose the size that fits`,
  );
}

function seatOnEdge(bodies: BodyRecord[], pick: EdgePick): Seat {
  const edge = findEdge(bodies, pick);
  if (!edge) throw pickGone('Hole edge');
  const [a, b, c] = pointsOnEdge(edge, [0, 1 / 3, 2 / 3]);
  if (len(cross(sub(b, a), sub(c, a))) < 1e-9) throw new Error('Pick a round hole edge');
  const faces = bodies
    .flatMap(({ shape }) => [...facesNear(shape, a, 0.001, edge)])
    .filter(face => edgesOf(face).includes(edge));
  const flat = faces.findLast(isFlatFace);
  const under = bodies.find(({ shape }) => edgesOf(shape).includes(edge));
  if (!flat) return { ...seatOnRound(faces, edge, [a, b, c]), under };
  const o = circleCenterOf(edge).c;
  return { o, n: normalAt(flat), under, rim: 2 * dist(o, a) };
}

/** Where a hole ends in a round face, its edge is no circle: the hole itself tells the way, and the highest point the height. */
function seatOnRound(faces: KernelShape[], edge: KernelShape, points: Vec3[]): Seat {
  const [turning] = faces
    .filter(face => surfaceType(face) !== 'SPHERE' && axisOfFace(face))
    .sort((a, b) => axisOfFace(a)!.r - axisOfFace(b)!.r);
  const { c, n } = circleCenterOf(edge);
  const { o, d } = turning ? axisOfFace(turning)! : { o: c, d: n };
  let out = dot(d, faces.flatMap(face => points.map(p => normalAt(face, p))).reduce(add, ORIGIN));
  if (Math.abs(out) < 0.001) {
    // A rounded mouth goes over into the hole smoothly.
    const hole = faces.find(face => surfaceType(face) === 'CYLINDRE') ?? turning;
    out = hole ? dot(d, sub(c, faceCentre(hole))) : 1;
  }
  const up = out < 0 ? scale(d, -1) : d;
  const heights = pointsOnEdge(edge, EIGHTHS).map(p => dot(sub(p, o), up));
  return { o: add(o, scale(up, Math.max(...heights))), n: up };
}

function seatOnFace(bodies: BodyRecord[], p?: Vec3): Seat {
  if (!p) throw new Error('Pick a hole edge or a point on a face');
  const on = faceOf(bodies, { o: p });
  checkReach(on);
  return { o: on.point, n: normalAt(on.face, on.point), on, under: on.body };
}

/** The shortest turn that makes -Z point along `d`. */
function downAlong(d: Vec3): Mat4 {
  const axis = cross([0, 0, -1], d);
  if (len(axis) > 1e-9) return m4Rot(toDegrees(Math.atan2(len(axis), -d[2])), ORIGIN, axis);
  return d[2] > 0 ? m4Rot(180, ORIGIN, [1, 0, 0]) : m4I();
}
