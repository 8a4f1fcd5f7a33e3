// Takes points of a sheet from one way that its bends lie to another. A point has the same developed
// coordinates [x, y, s] in the frame of its bend whether that is folded or flat: it is found in the one
// frame and put down in the other. What belongs to no bend stays where it is.
import { add, dot, m4I, type Mat4, m4Pt, norm, scale, sub, type Vec3 } from '../../base/vec';
import { normAng } from '../../base/vec2';
import type { BendFrame, BendRecord, BendZone } from './types';

export const inFrame = ({ origin, u, w, n }: BendFrame, [x, y, s]: Vec3): Vec3 =>
  add(add(origin, scale(w, x)), add(scale(n, y), scale(u, s)));

export function ofFrame({ origin, u, w, n }: BendFrame, p: Vec3): Vec3 {
  const v = sub(p, origin);
  return [dot(v, w), dot(v, n), dot(v, u)];
}

/** From where to where along `u` the sheet is bent. */
export const zoneEnds = ({ a, b, notch }: Pick<BendRecord, 'a' | 'b' | 'notch'>): [number, number] => [
  a + (notch?.a ?? 0),
  b - (notch?.b ?? 0),
];

/** The frame of the sheet at an angle round the bend; x counts on as it does in the flat. */
export function frameAt(bend: BendRecord, phi: number): BendFrame {
  if (bend.flat) return bend;
  const { xc, R, BA, theta, u } = bend;
  const [cos, sin] = [Math.cos(phi), Math.sin(phi)];
  const w = add(scale(bend.w, cos), scale(bend.n, sin));
  const n = sub(scale(bend.n, cos), scale(bend.w, sin));
  const onInnerFace = sub(inFrame(bend, [xc, R, 0]), scale(n, R));
  return { origin: sub(onInnerFace, scale(w, xc + (phi / theta) * BA)), u, w, n };
}

const legFrame = (bend: BendRecord): BendFrame => frameAt(bend, bend.theta);

/** Where developed coordinates lie in the world. */
function foldPoint(at: Vec3, bend: BendRecord): Vec3 {
  const part = Math.max(0, Math.min(1, (at[0] - bend.xc) / bend.BA));
  return inFrame(frameAt(bend, part * bend.theta), at);
}

/** The developed coordinates of a point in the zone of a bend. */
export function inZoneOf(p: Vec3, bend: BendRecord): Vec3 {
  const [x, y, s] = ofFrame(bend, p);
  if (bend.flat) return [x, y, s];
  const { xc, R, BA, theta } = bend;
  // Counted from opposite the middle of the zone, so that neither of its ends lies on the jump.
  const opposite = theta / 2 - Math.PI;
  const phi = normAng(Math.atan2(x - xc, R - y) - opposite) + opposite;
  return [xc + (phi / theta) * BA, R - Math.hypot(x - xc, R - y), s];
}

function opened(p: Vec3, bend: BendRecord): Vec3 {
  const { xc, R, BA, theta, t, a, b } = bend;
  const [x, y, s] = ofFrame(bend, p);
  if (beyond(s, a, b) > 0.05) return p;
  const folded = { ...bend, flat: false };
  const onLeg = ofFrame(legFrame(folded), p);
  const phi = Math.atan2(x - xc, R - y);
  // A leg of more than a right angle reaches back over the part that never moves.
  const isBack = onLeg[0] > xc + BA - ON && beyond(onLeg[1], -t, 0) < ON;
  if (phi > theta + 1e-4 || isBack) return inFrame(bend, onLeg);
  return phi < -1e-4 ? p : inFrame(bend, inZoneOf(p, folded));
}

/** For tools outside: where a point of the folded sheet lies on the developed one, whose bends are given. */
export const unfoldPoint = (p: Vec3, bends: BendRecord[]): Vec3 =>
  bends.filter(({ flat, BA }) => flat && BA > 0).reduce(opened, p);

/** One bend, as it lies and as it is to lie. */
export interface Hinge {
  from: BendRecord;
  to: BendRecord;
}

/** With the zone that a bend has or would have. */
export const sized = (bend: BendRecord): BendRecord => ({ ...bend, ...bend.bent });

export function hingesOf(from: BendRecord[], to: BendRecord[]): Hinge[] {
  const left = [...to];
  return from.flatMap(bend => {
    const i = left.findIndex(other => other.id === bend.id);
    return i < 0 ? [] : [{ from: sized(bend), to: sized(left.splice(i, 1)[0]) }];
  });
}

/** Those of one sheet: another that stands close by is none of its business. */
export const hingesIn = (hinges: Hinge[], body: string): Hinge[] =>
  hinges.filter(({ from }) => from.body === body);

/** A point's place in the zone of a bend, or in the leg behind it. */
export interface Place extends Hinge {
  inZone: boolean;
  at: Vec3;
  /** How far above or below the sheet. */
  off: number;
}

/** Less than the gap of a closed hem. */
const ON = 0.01;
const beyond = (v: number, low: number, high: number): number => Math.max(0, low - v, v - high);

export function placeOf(p: Vec3, hinges: Hinge[]): Place | undefined {
  const places = hinges.flatMap(hinge => {
    const bend = hinge.from;
    const { xc, BA, leg, t, a, b } = bend;
    // The first bend of a sheet stands on the part that never moves.
    const first = hinges.find(other => other.from.body === bend.body)!.from;
    const offBase = beyond(ofFrame(first, p)[1], -first.t, 0);
    const within = (inZone: boolean, at: Vec3, x0: number, x1: number): Place[] => {
      const off = beyond(at[1], -t, 0);
      const [low, high] = inZone ? zoneEnds(bend) : [a, b];
      const isOver = beyond(at[0], x0, x1) < ON && beyond(at[2], low, high) < ON;
      return isOver && off < offBase + ON ? [{ ...hinge, inZone, at, off }] : [];
    };
    return [
      ...within(true, inZoneOf(p, bend), xc, xc + BA),
      ...within(false, ofFrame(legFrame(bend), p), xc + BA, xc + BA + leg),
    ];
  });
  // A leg holds the bends that were cut out of it later, and their legs.
  const size = ({ inZone, from }: Place) => (inZone ? 0 : from.leg * (from.b - from.a));
  return places.sort((p, q) => (Math.abs(p.off - q.off) > ON ? p.off - q.off : size(p) - size(q)))[0];
}

/** The bend whose zone holds a point. */
export function bendAt(p: Vec3, bends: BendRecord[]): BendRecord | undefined {
  const place = placeOf(p, hingesOf(bends, bends));
  return place?.inZone && place.off < 0.05 ? place.from : undefined;
}

/** The bends between the part that never moves and the one that a bend stands on, the last one first. */
export function bendsBefore(bend: BendRecord, sheet: BendRecord[]): BendRecord[] {
  const others = sheet.filter(other => other !== bend);
  const hinges = others.map(other => ({ from: other, to: other }));
  const place = placeOf(inFrame(bend, [bend.xc - 2 * ON, -bend.t / 2, (bend.a + bend.b) / 2]), hinges);
  return place ? [place.from, ...bendsBefore(place.from, others)] : [];
}

export function carriedPoint(p: Vec3, hinges: Hinge[]): Vec3 {
  const place = placeOf(p, hinges);
  return place ? foldPoint(place.at, place.to) : p;
}

/** How far round the bend a place lies. */
const turnAt = ({ from, at, inZone }: Place): number =>
  inZone ? ((at[0] - from.xc) / from.BA) * from.theta : from.theta;

/** Square to the sheet at a place. */
export const normalAtPlace = (place: Place): Vec3 => frameAt(place.from, turnAt(place)).n;

/** The rigid motion of the sheet at a place. */
export function motionAt(place: Place | undefined): Mat4 {
  if (!place) return m4I();
  const phi = turnAt(place);
  return motionBetween(frameAt(place.from, phi), frameAt(place.to, phi));
}

export function motionBetween(from: BendFrame, to: BendFrame): Mat4 {
  const image = (p: Vec3) => inFrame(to, ofFrame(from, p));
  const o = image([0, 0, 0]);
  const axes: Vec3[] = [
    [1, 0, 0],
    [0, 1, 0],
    [0, 0, 1],
  ];
  const columns = [...axes.map(axis => sub(image(axis), o)), o];
  return [0, 1, 2].flatMap(row => columns.map(column => column[row])).concat(0, 0, 0, 1);
}

export const turned = (m: Mat4, d: Vec3): Vec3 => norm(sub(m4Pt(m, d), m4Pt(m, [0, 0, 0])));

export const movedBend = (bend: BendRecord, m: Mat4): BendRecord => ({
  ...bend,
  origin: m4Pt(m, bend.origin),
  u: turned(m, bend.u),
  w: turned(m, bend.w),
  n: turned(m, bend.n),
});

export function scaledBend(bend: BendRecord, factor: number, centre: Vec3): BendRecord {
  const zone = ({ theta, ...sizes }: BendZone): BendZone => ({
    theta,
    xc: sizes.xc * factor,
    BA: sizes.BA * factor,
    a: sizes.a * factor,
    b: sizes.b * factor,
  });
  const { origin, R, t, leg, edge, notch, bent } = bend;
  return {
    ...bend,
    ...zone(bend),
    origin: add(centre, scale(sub(origin, centre), factor)),
    R: R * factor,
    t: t * factor,
    leg: leg * factor,
    edge: edge && edge * factor,
    notch: notch && { a: notch.a * factor, b: notch.b * factor, length: notch.length * factor },
    bent: bent && zone(bent),
  };
}

/** A bend that was made on a sheet, at its place on the same sheet lying otherwise. */
export function carriedBend(bend: BendRecord, all: Hinge[]): BendRecord {
  const hinges = hingesIn(all, bend.body);
  const { t, edge, xc } = bend;
  const [a, b] = zoneEnds(bend);
  const motion = (s: number) =>
    motionAt(placeOf(inFrame(bend, [(edge ? 0 : xc) - 2 * ON, -t / 2, s]), hinges));
  const m = motion((a + b) / 2);
  const inset = Math.min(0.1, (b - a) / 2);
  const isTorn = (s: number) => motion(s).some((v, i) => Math.abs(v - m[i]) > 1e-6);
  if (edge && (isTorn(a + inset) || isTorn(b - inset))) throw new Error('The edge runs across a bend');
  return movedBend(bend, m);
}
