// Structural members: one body for each straight line of a frame.
import { norm, sub, type Vec2, type Vec3 } from '../../../base/vec';
import { counted } from '../../../base/words';
import {
  type BarSeat,
  buildMembers,
  type FrameOptions,
  nameBar,
  seatsOf,
  type Segment,
  type Standing,
  standingAt,
} from '../../weldments';
import { numbersByNames } from '../bodies';
import { keepInRecord, warn } from '../evaluation';
import { toWorld } from '../planes';
import { entityPoints } from '../profiles';
import type { BuiltSketch, FeatureOf } from '../types';
import { feature } from './registry';
import { sketchOf } from './sketched/sketch-based';

declare module '../types' {
  interface FeatureFields {
    weldment: FrameOptions & {
      /** Sketch and entity; without an entity, all lines of the sketch. */
      members?: { s: string; e?: string | null }[];
      segs?: [Vec3, Vec3][];
      profile?: string;
      size?: string;
      /** Ends stop at the bars of earlier frames. Those of scripts and of older designs go to the ends of their lines. */
      stops?: boolean;
      /** How its ends lay on those bars when it was made, by their lines. */
      seats?: Record<string, BarSeat[]>;
    };
  }
}

function segmentsIn({ feature: sketch, plane }: BuiltSketch, id?: string | null): Segment[] {
  const between = (a: Vec2, b: Vec2, of: string): Segment => ({
    p0: toWorld(plane, a),
    p1: toWorld(plane, b),
    n: plane.n,
    x: plane.x,
    // A copied sketch has lines of the same names.
    of: `${sketch.id}.${of}`,
  });
  return sketch.entities.flatMap(entity => {
    if (entity.cons || (id && entity.id !== id)) return [];
    if (entity.t === 'line') return between(entity.a, entity.b, entity.id);
    return (
      entityPoints(entity)?.map((p, i, corners) =>
        between(p, corners[(i + 1) % corners.length], `${entity.id}.${i}`),
      ) ?? []
    );
  });
}

/** Legs in a sketch of their own stay where they were drawn when the frame above them is made wider. */
function tellLeftBehind(f: FeatureOf<'weldment'>, segments: Segment[], standing: Standing[]): void {
  const seats = Object.fromEntries(
    segments.flatMap(({ p0, p1, of }) =>
      of ? [p0, p1].map((p, i) => [`${of}.${i}`, seatsOf(standing, p, norm(sub(p1, p0)))] as const) : [],
    ),
  );
  const before = f.seats ?? seats;
  const left = Object.entries(seats).filter(
    ([end, now]) =>
      before[end]?.length && !before[end].some(seat => now.some(other => isSameSeat(seat, other))),
  );
  if (left.length)
    warn(
      `The bars that ${counted(left.length, 'end')} of this frame met have gone elsewhere — move the lines after them, or edit this feature and press OK to leave it so`,
    );
  if (Object.values(before).some(({ length }) => length)) keepInRecord(f, { seats: before });
}

const isSameSeat = (a: BarSeat, b: BarSeat): boolean =>
  a.every((v, i) => v === b[i] || (v !== null && b[i] !== null && Math.abs(v - b[i]) < 0.02));

feature('weldment', (f, bodies, sketches) => {
  const drawn = (f.members ?? []).map(({ s, e }) =>
    segmentsIn(sketchOf(sketches, s, 'A sketch used by this member is missing'), e),
  );
  const given = (f.segs ?? []).map(([p0, p1]): Segment => ({ p0, p1, n: [0, 0, 1], x: [1, 0, 0] }));
  const segments = [...drawn.flat(), ...given];
  if (!segments.length) throw new Error('Pick the sketch lines the members run along');
  if (drawn.some(lines => !lines.length))
    warn('Only straight lines get members — some picks are none, or are gone');
  const ends = segments.flatMap(({ p0, p1 }) => [p0, p1]);
  const standing = f.stops ? standingAt(ends, bodies) : [];
  tellLeftBehind(f, segments, standing);
  const members = buildMembers(segments, f, standing);
  // A bar goes by its line: when another one is deleted, what was done to this bar stays on it.
  const numbers = numbersByNames(
    f,
    members.map(({ of }) => (of ? [of] : [])),
  );
  for (const [k, member] of members.entries()) {
    const { shape, weld, into } = member;
    const i = numbers[k];
    const name = `${weld.label} (${i + 1})`;
    if (shape) {
      nameBar(shape, member, `bar${i}`);
      bodies.push({ key: `${f.id}#${i}`, name, shape, weld });
    } else warn(`Nothing is left of ${name} — its line is too short for this profile`);
    if (into !== undefined)
      warn(
        `${name} and number ${numbers[into] + 1} lie closer than they are wide, and overlap — move their lines apart, or let them meet`,
      );
  }
});
