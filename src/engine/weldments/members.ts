// The solids of a frame. Each is built along the z axis and then put in its place, so that members
// which are cut alike, as most of a large frame are, are built once.
import { roundTo } from '../../base/numbers';
import { dot, type Mat4, m4Move, m4Mul, scale, sub, type Vec2, type Vec3 } from '../../base/vec';
import {
  bboxOverlap,
  bounds,
  circleWire,
  common,
  cut,
  extrude,
  faceIn,
  moved,
  planeFace,
  type Stroke,
  solidsOf,
  strokeWire,
  volOf,
} from '../kernel/occt';
import { planeFromNormal } from '../kernel/planes';
import type { KernelShape } from '../kernel/types';
import type { WeldInfo } from './cut-list';
import {
  areCrowded,
  boxAround,
  doMeet,
  type FrameOptions,
  layOutFrame,
  type Member,
  originOf,
  type Segment,
} from './joints';
import { dimsOf, type Outline, profileLabel, type Section, sectionOf } from './profiles';
import type { Standing } from './standing';

export interface BuiltMember {
  /** Null where the other members leave nothing of it. */
  shape: KernelShape | null;
  weld: WeldInfo;
  /** The place of an earlier member that it runs into. Told of one only. */
  into?: number;
  /** The line under it. */
  of?: string;
  /** Where its line begins, and which way it runs. */
  place: Mat4;
  length: number;
  /** Its section drawn out, before anything was cut from that. */
  drawn?: KernelShape;
}

/** Angles may lie in each other: only the solids tell. So many pairs are enough to find a mistake of drawing. */
const MOST_PAIRS = 200;

function tellOverlap(built: BuiltMember[], members: Member[], section: Section, areCut: boolean): void {
  const boxes = members.map(member => boxAround(member, section));
  const pairs: [number, number][] = [];
  for (const [i, box] of boxes.entries())
    for (let k = 0; k < i; k++)
      if (areCrowded(box, boxes[k]) && (areCut || !doMeet(members[i], members[k]))) pairs.push([i, k]);
  const found = pairs.slice(0, MOST_PAIRS).find(([i, k]) => {
    const [a, b] = [built[i].shape, built[k].shape];
    return a && b && bboxOverlap(a, b) && volOf(common(a, [b])) > 1e-3;
  });
  if (found) built[found[0]].into = found[1];
}

export function buildMembers(
  segments: readonly Segment[],
  options: FrameOptions & { profile?: string; size?: string },
  standing: readonly Standing[] = [],
): BuiltMember[] {
  const { profile = 'sqtube', flip = false } = options;
  const section = sectionOf(profile, options.size);
  const members = layOutFrame(segments, section, options, standing);
  const wire = (outline: Outline) => wireOf(outline, flip);
  const bars = cutter(faceIn(wire(section.outer), section.bore ? [wire(section.bore)] : []));
  const envelopes = cutter(faceIn(wire(section.envelope ?? section.outer)));
  const coped = new Map<string, Cut | null>();

  const solidOf = (member: Member): Cut | null => {
    const copes = member.ends
      .flatMap(end => end.copes)
      .map(other => ({ other, m: m4Mul(fromWorld(member), toWorld(other)) }));
    const before = member.ends
      .flatMap(end => end.standing)
      .map(bar => ({ bar, m: m4Mul(bar.own, toWorld(member)) }));
    const key = keyOf([
      cutsOf(member),
      copes.map(({ other, m }) => [cutsOf(other), m]),
      before.map(({ bar, m }) => [bar.box, m]),
    ]);
    if (!coped.has(key)) {
      const tools = copes.flatMap(({ other, m }) => {
        const envelope = envelopes(other);
        return envelope?.shape ? moved(envelope.shape, m) : [];
      });
      tools.push(...before.map(({ bar }) => moved(bar.envelope(), fromWorld(member))));
      const bar = bars(member);
      coped.set(key, bar && { drawn: bar.drawn, shape: trimmed(bar.shape, tools) });
    }
    return coped.get(key)!;
  };

  const kind = {
    profile,
    size: dimsOf(profile, options.size).label,
    label: profileLabel(profile, options.size),
  };
  const built = members.map((member): BuiltMember => {
    const { shape: solid = null, drawn } = solidOf(member) ?? {};
    const place = toWorld(member);
    const length = solid ? roundTo(bounds(solid)[1][2] - bounds(solid)[0][2], 2) : 0;
    const weld = { ...kind, length, ends: member.ends.map(end => end.label) };
    const shape = solid && moved(solid, place);
    return { shape, weld, of: member.of, place, length: member.length, drawn };
  });
  tellOverlap(built, members, section, options.corner !== 'none');
  return built;
}

function wireOf(outline: Outline, mirror: boolean): KernelShape {
  if ('diameter' in outline) return circleWire([0, 0], outline.diameter / 2);
  if ('corners' in outline) {
    const corners = mirror ? outline.corners.map(([x, y]): Vec2 => [-x, y]).reverse() : outline.corners;
    return strokeWire(
      corners[0],
      corners.slice(1).map(to => ({ t: 'line', to })),
      true,
    );
  }
  const { r } = outline;
  const [x, y] = [outline.w / 2 - r, outline.h / 2 - r];
  const centres = [[x, y], [-x, y], [-x, -y], [x, -y]]; // biome-ignore format: four corners
  const strokes = centres.flatMap(([cx, cy], i): Stroke[] => {
    const at = (eighths: number): Vec2 => [
      cx + r * Math.cos((eighths * Math.PI) / 4),
      cy + r * Math.sin((eighths * Math.PI) / 4),
    ];
    return [
      { t: 'line', to: at(2 * i) },
      { t: 'arc', via: at(2 * i + 1), to: at(2 * i + 2) },
    ];
  });
  return strokeWire([x + r, -y], strokes, true);
}

// ---------- between the world and a member's own coordinates

const turned = ({ side, up, d }: Member, v: Vec3): Vec3 => [dot(v, side), dot(v, up), dot(v, d)];

const toWorld = (member: Member): Mat4 =>
  originOf(member)
    .flatMap((o, k) => [member.side[k], member.up[k], member.d[k], o])
    .concat(0, 0, 0, 1);

const fromWorld = (member: Member): Mat4 =>
  [member.side, member.up, member.d]
    .flatMap(axis => [...axis, -dot(axis, originOf(member))])
    .concat(0, 0, 0, 1);

// ---------- cutting

/** Where a bar begins and ends, and the planes of its mitres. */
function cutsOf(member: Member) {
  const [start, end] = member.ends;
  const mitres = member.ends.flatMap(({ point, mitre }) =>
    mitre ? { o: turned(member, sub(point, originOf(member))), n: turned(member, mitre) } : [],
  );
  return { from: -start.extension, to: member.length + end.extension, mitres };
}

const keyOf = (numbers: unknown): string =>
  JSON.stringify(numbers, (_, value) => (typeof value === 'number' ? roundTo(value, 8) : value));

interface Cut {
  drawn: KernelShape;
  /** Null where nothing is left of it. */
  shape: KernelShape | null;
}

/** Gives a section drawn out and mitred as a member is. */
function cutter(face: KernelShape): (member: Member) => Cut | null {
  const known = new Map<string, Cut | null>();
  const make = ({ from, to, mitres }: ReturnType<typeof cutsOf>) => {
    if (to - from < 0.001) return null;
    const size = 4 * (to - from) + 1000;
    const slabs = mitres.map(({ o, n }) =>
      extrude(planeFace(planeFromNormal(o, n), [-size, -size], [size, size]), scale(n, -size)),
    );
    const drawn = extrude(moved(face, m4Move([0, 0, from])), [0, 0, to - from]);
    return { drawn, shape: trimmed(drawn, slabs) };
  };
  return member => {
    const cuts = cutsOf(member);
    const key = keyOf(cuts);
    if (!known.has(key)) known.set(key, make(cuts));
    return known.get(key)!;
  };
}

/** What a cope leaves beyond the web of a beam is scrap, and no part of the member. */
function trimmed(bar: KernelShape | null, tools: KernelShape[]): KernelShape | null {
  if (!bar || !tools.length) return bar;
  const pieces = solidsOf(cut(bar, tools));
  return pieces.length > 1 ? pieces.reduce((a, b) => (volOf(b) > volOf(a) ? b : a)) : (pieces[0] ?? null);
}
