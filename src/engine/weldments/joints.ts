// How the members of a frame lie, and how each is cut where it meets the others.
import { toDegrees, toRadians } from '../../base/numbers';
import { add, cross, dist, dot, len, norm, scale, segDist, sub, type Vec3 } from '../../base/vec';
import type { Section } from './profiles';
import { besideAt, holds, reachOf, type Standing } from './standing';

/** A line with the normal and the x direction of the plane that it was drawn on. */
export interface Segment {
  p0: Vec3;
  p1: Vec3;
  n: Vec3;
  x: Vec3;
  /** What it was drawn as. */
  of?: string;
}

export interface FrameOptions {
  corner?: string;
  rotate?: number;
  flip?: boolean;
  offsetX?: number;
  offsetY?: number;
}

export interface MemberEnd {
  member: Member;
  point: Vec3;
  /** From the joint into the member. */
  into: Vec3;
  /** How far the bar goes on past the end of its line; negative where it stops short. */
  extension: number;
  /** The normal of a slanted cut through `point`; what it points to stays. */
  mitre?: Vec3;
  /** The members that are cut out of this end. */
  copes: Member[];
  /** The bars of earlier frames that are. */
  standing: Standing[];
  label: string;
}

/** `side`, `up` and `d` are the x, y and z of its section. */
export interface Member {
  d: Vec3;
  side: Vec3;
  up: Vec3;
  length: number;
  /** From the line to the middle of the section. */
  offset: Vec3;
  ends: MemberEnd[];
  /** The line under it. */
  of?: string;
}

const TOUCH = 0.001;
/** The cosine below which two members are square to each other. */
const SQUARE = 0.02;

export function layOutFrame(
  segments: readonly Segment[],
  section: Section,
  options: FrameOptions,
  standing: readonly Standing[] = [],
): Member[] {
  const { corner = 'miter' } = options;
  const lines = segments.filter(({ p0, p1 }) => dist(p0, p1) > TOUCH);
  const members = (corner === 'none' ? lines : parted(lines)).map(line => memberOn(line, options));
  if (!members.length) throw new Error('No straight lines to put members on');
  if (corner === 'none') return members;
  const open = new Set(members.flatMap(member => member.ends));
  for (const { point } of open) {
    const joint = [...open].filter(end => dist(end.point, point) <= TOUCH);
    for (const end of joint) open.delete(end);
    const through = members.filter(member => passes(member, point));
    if (through.length) branch(joint, through, section);
    else if (joint.length === 2 && corner === 'miter') mitre(joint, section);
    else if (joint.length > 1) butt(corner === 'butt2' ? joint.reverse() : joint, section);
    for (const end of joint) stopAtStanding(end, standing);
  }
  return members;
}

/** Of two lines that cross, the later one ends at the earlier and goes on behind it; that piece comes last. */
function parted(lines: readonly Segment[]): Segment[] {
  const further: Segment[] = [];
  const first = lines.map((line, i) => {
    const { p0, p1 } = line;
    const cuts = lines
      .slice(0, i)
      .flatMap(other => crossing(line, other) ?? [])
      .sort((a, b) => a - b);
    const stops = cuts.filter((t, k) => !k || (t - cuts[k - 1]) * dist(p0, p1) > TOUCH);
    const points = [p0, ...stops.map(t => add(p0, scale(sub(p1, p0), t))), p1];
    const pieces = points.slice(1).map((end, k): Segment => ({ ...line, p0: points[k], p1: end }));
    further.push(...pieces.slice(1));
    return pieces[0];
  });
  return [...first, ...further];
}

type Line = Pick<Segment, 'p0' | 'p1'>;

/** Which share of the way along `a` the two lines cross, each between its ends. */
function crossing(a: Line, b: Line): number | null {
  const [u, v, way] = [sub(a.p1, a.p0), sub(b.p1, b.p0), sub(b.p0, a.p0)];
  const normal = cross(u, v);
  const square = dot(normal, normal);
  if (square < 1e-8 * dot(u, u) * dot(v, v) || Math.abs(dot(way, normal)) > TOUCH * Math.sqrt(square))
    return null;
  const [s, t] = [dot(cross(way, v), normal) / square, dot(cross(way, u), normal) / square];
  const isInside = (share: number, line: Vec3) => Math.min(share, 1 - share) * len(line) > TOUCH;
  return isInside(s, u) && isInside(t, v) ? s : null;
}

function memberOn(
  { p0, p1, n, x, of }: Segment,
  { rotate = 0, flip, offsetX = 0, offsetY = 0 }: FrameOptions,
): Member {
  const d = norm(sub(p1, p0));
  const across = norm(cross(Math.abs(dot(n, d)) >= 0.99 ? x : n, d));
  const turn = toRadians(rotate);
  const side = add(scale(across, Math.cos(turn)), scale(cross(d, across), Math.sin(turn)));
  const up = cross(d, side);
  const offset = add(scale(side, flip ? -offsetX : offsetX), scale(up, offsetY));
  const member: Member = { d, side, up, length: dist(p0, p1), offset, ends: [], of };
  const end = (point: Vec3, into: Vec3) => ({
    member,
    point,
    into,
    extension: 0,
    copes: [],
    standing: [],
    label: 'square',
  });
  member.ends = [end(p0, d), end(p1, scale(d, -1))];
  return member;
}

function passes({ ends: [start], d, length }: Member, point: Vec3): boolean {
  const way = sub(point, start.point);
  const along = dot(way, d);
  return along > TOUCH && along < length - TOUCH && len(cross(way, d)) <= TOUCH;
}

export const originOf = ({ ends, offset }: Member): Vec3 => add(ends[0].point, offset);

/** The box around a member: its middle, the ways from there to its sides, and how far it reaches. */
export function boxAround(member: Member, { width, height }: Section) {
  const { side, up, d, length, ends } = member;
  const [from, to] = [-ends[0].extension, length + ends[1].extension];
  const centre = add(originOf(member), scale(d, (from + to) / 2));
  const halves = [scale(side, width / 2), scale(up, height / 2), scale(d, (to - from) / 2)];
  return { member, centre, halves, reach: Math.hypot(...halves.map(len)) };
}

type Box = ReturnType<typeof boxAround>;

/** Whether two members lie in each other by their boxes, though neither was cut to the other. */
export function areCrowded(a: Box, b: Box): boolean {
  const way = sub(b.centre, a.centre);
  if (dot(way, way) > (a.reach + b.reach) ** 2) return false;
  const extent = ({ halves }: Box, v: Vec3) => halves.reduce((sum, half) => sum + Math.abs(dot(half, v)), 0);
  const areApart = (v: Vec3) => Math.abs(dot(way, v)) > extent(a, v) + extent(b, v) - TOUCH;
  const [of, at] = [a, b].map(({ member: { side, up, d } }) => [side, up, d]);
  if (of.some(areApart) || at.some(areApart)) return false;
  const across = of.flatMap(u => at.map(v => cross(u, v))).filter(v => len(v) > 1e-6);
  return !across.map(norm).some(areApart) && !areCutToEachOther(a.member, b.member);
}

/** Whether two lines meet, other than side by side: where corners are left as they are drawn, the bars overlap there. */
export function doMeet(a: Member, b: Member): boolean {
  if (Math.abs(dot(a.d, b.d)) > 1 - 1e-9) return false;
  const [p, q] = [a, b].map(({ ends: [{ point: p0 }, { point: p1 }] }) => ({ p0, p1 }));
  const isOn = (point: Vec3, { p0, p1 }: typeof p) => segDist(point, p0, p1) <= TOUCH;
  return isOn(q.p0, p) || isOn(q.p1, p) || isOn(p.p0, q) || isOn(p.p1, q) || crossing(p, q) !== null;
}

const areCutToEachOther = (a: Member, b: Member): boolean =>
  a.ends.some(end => end.copes.includes(b)) ||
  b.ends.some(end => end.copes.includes(a)) ||
  a.ends.some(
    end => end.mitre && b.ends.some(({ mitre, point }) => mitre && dist(point, end.point) <= TOUCH),
  );

/** How far the box around a member's section reaches from its line, along a unit vector. */
const reach = ({ side, up, offset }: Member, v: Vec3, { width, height }: Section): number =>
  (Math.abs(dot(v, side)) * width + Math.abs(dot(v, up)) * height) / 2 + dot(offset, v);

function mitre([a, b]: MemberEnd[], section: Section): void {
  const normal = norm(sub(a.into, b.into));
  const size = Math.max(section.width, section.height);
  for (const end of [a, b]) {
    const slant = Math.acos(Math.min(1, Math.abs(dot(normal, end.into))));
    // Lines that go on straight need no cut; between lines that lie on each other there is none.
    if (toDegrees(slant) < 0.05 || toDegrees(slant) > 89.5) continue;
    end.mitre = scale(normal, end === a ? 1 : -1);
    end.extension = Math.max(2 * size, (size + len(end.member.offset)) * Math.tan(slant));
    end.label = `miter ${toDegrees(slant).toFixed(1)}°`;
  }
}

/** The first runs through to the far side of the others; each of these stops at all before it. */
function butt(ends: MemberEnd[], section: Section): void {
  const [first, ...others] = ends;
  first.extension = Math.max(...others.map(({ member }) => reach(member, scale(first.into, -1), section)));
  for (const [i, end] of others.entries())
    stopAt(
      end,
      ends.slice(0, i + 1).map(({ member }) => member),
      section,
    );
}

/** Ends on members that go on. A post stands whole; a diagonal beside it is cut at the post too. */
function branch(ends: MemberEnd[], through: readonly Member[], section: Section): void {
  const along = through[0].d;
  const lean = ({ into }: MemberEnd) => Math.abs(dot(into, along));
  const isSquare = (end: MemberEnd) => lean(end) < SQUARE;
  const before: MemberEnd[] = [];
  for (const end of ends.toSorted((a, b) => lean(a) - lean(b))) {
    stopAt(end, through, section);
    const reaches = (a: MemberEnd, b: MemberEnd) => reach(a.member, b.into, section) > TOUCH - b.extension;
    const areApart = (other: MemberEnd) =>
      dot(end.into, other.into) < SQUARE && (!reaches(end, other) || !reaches(other, end));
    for (const other of before) {
      if (isSquare(end) ? areApart(other) : areOpposite(end, other, along)) continue;
      end.copes.push(other.member);
      end.label = 'coped';
    }
    before.push(end);
  }
}

/** Whether two ends lie on either side of the member that they end on. */
function areOpposite(a: MemberEnd, b: MemberEnd, along: Vec3): boolean {
  const [p, q] = [a, b].map(({ into }) => norm(cross(along, into)));
  return dot(p, q) < -0.9;
}

function stopAt(end: MemberEnd, obstacles: readonly Member[], section: Section): void {
  for (const other of obstacles) {
    if ('diameter' in section.outer || Math.abs(dot(other.d, end.into)) >= SQUARE) {
      end.copes.push(other);
      end.label = 'coped';
    } else end.extension = Math.min(end.extension, -reach(other, end.into, section));
  }
}

function stopAtStanding(end: MemberEnd, standing: readonly Standing[]): void {
  for (const bar of standing) {
    const lean = Math.abs(dot(bar.d, end.into));
    // What goes on in line with a bar does not end on it.
    if (lean > 0.99 || !holds(bar, end.point)) continue;
    if (bar.isFlat && lean < SQUARE) {
      end.extension = Math.min(end.extension, -reachOf(bar, end.point, end.into));
      continue;
    }
    end.standing.push(bar);
    end.label = 'coped';
  }
  for (const bar of besideAt(standing, end.point, end.into)) {
    if (Math.abs(dot(bar.d, end.into)) > 0.99) continue;
    end.standing.push(bar);
    end.label = 'coped';
  }
}
