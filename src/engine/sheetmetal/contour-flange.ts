// A sheet whose side view is an open run of sketch lines, with a bend at every corner.
import { inSteps } from '../../base/numbers';
import { crossesItself } from '../../base/polygon';
import { scale, sub as sub3, type Vec2 } from '../../base/vec';
import { add, crs, dist, dot, mul, perp, sub, unit } from '../../base/vec2';
import { sizeOr } from '../kernel/evaluation';
import { sketchOf } from '../kernel/features/sketched/sketch-based';
import { extrude, flatFace, type Stroke, strokeWire } from '../kernel/occt';
import { offsetPlane, toWorld } from '../kernel/planes';
import { holding, noteFollowed, onPlane, runningAsBefore, sketchChains } from '../kernel/profiles';
import type { BodyRecord, BuiltSketch, KernelShape, RegenContext } from '../kernel/types';
import type { SketchChain } from '../sketchcore/types';
import { lineTo } from './bend-solids';
import { isBuiltFlat, radiusOf, rememberBend, ruleOf, thicknessOf } from './context';
import type { ContourFlangeFields, Named } from './records';
import { addSheet } from './sheets';

/** The open chain that holds an entity, else the one of most curves. */
export function openChain(sketch: BuiltSketch, entity?: string | null): SketchChain {
  const open = sketchChains(sketch).filter(chain => !chain.closed && chain.segs.length);
  if (!open.length) throw new Error('Draw an open profile first — lines that do not close into a loop');
  const held = holding(sketch, open, entity);
  if (held) noteFollowed(sketch, [held], entity);
  // Among chains with equally many curves the first one stays chosen, as only a longer one
  // replaces it.
  const chosen = held ?? open.reduce((most, chain) => (chain.segs.length > most.segs.length ? chain : most));
  return runningAsBefore(sketch, [chosen])[0];
}

type Arc = [start: Vec2, via: Vec2, end: Vec2];

interface Corner {
  /**
   * The change of direction in radians, not the angle between the lines: near 0 is almost straight
   * on, and a square corner is π/2.
   */
  theta: number;
  /** 1 to the left, -1 to the right. */
  turn: number;
  /** The thickness lies inside the turn. */
  inside: boolean;
  /** From the corner of the profile to either end of its arc. */
  tangent: number;
  centre: Vec2;
  onProfile: Arc;
  onOffset: Arc;
  BA: number;
}

export interface ContourLayout {
  directions: Vec2[];
  /** At the end of each line but the last; null where the next goes straight on. */
  corners: (Corner | null)[];
  /** Where each corner begins in the flat. */
  positions: number[];
  length: number;
}

/** The thickness lies to the left of the profile where `side` is 1, to the right where it is -1. */
export function contourLayout(P: Vec2[], t: number, R: number, k: number, side: number): ContourLayout {
  if (P.length < 2) throw new Error('The profile needs at least one line');
  const lengths = P.slice(1).map((p, i) => dist(P[i], p));
  // Checked before the directions are taken, because a line without length has none.
  if (lengths.some(length => length < 1e-6)) throw new Error('The profile has a zero-length line');
  const directions = P.slice(1).map((p, i) => unit(sub(p, P[i])));

  // Corner i lies between lines i and i + 1, at point P[i + 1].
  const corners = directions.slice(1).map((after, i): Corner | null => {
    const [before, p] = [directions[i], P[i + 1]];
    const theta = Math.atan2(Math.abs(crs(before, after)), dot(before, after));
    if (theta < 1e-4) return null;
    // The tangent grows with tan(theta / 2), which is already about 100 at this limit and has no
    // bound towards π.
    if (theta > Math.PI - 0.02)
      throw new Error('A line doubles straight back on the one before it — open the corner up a little');
    const turn = crs(before, after) > 0 ? 1 : -1;
    const inside = turn * side > 0;
    // The inner face of a bend has radius R and the outer one R + t, whichever of them the profile
    // is. With R = 3 and t = 2, a profile with the thickness inside the turn gets 5 and its offset
    // 3; otherwise it is the other way round.
    const [rs, ro] = inside ? [R + t, R] : [R, R + t];
    const tangent = rs * Math.tan(theta / 2);
    const [Ta, Tb] = [sub(p, mul(before, tangent)), add(p, mul(after, tangent))];
    const centre = add(Ta, mul(perp(before), turn * rs));
    // The corner point lies on the line that halves the bend, so drawn in to radius r it gives the
    // middle of the arc.
    const arc = (r: number) => [Ta, p, Tb].map(q => add(centre, mul(unit(sub(q, centre)), r))) as Arc;
    return {
      theta,
      turn,
      inside,
      tangent,
      centre,
      onProfile: arc(rs),
      onOffset: arc(ro),
      BA: theta * (R + k * t),
    };
  });

  // What is left of each line after the bends at its ends. The first and last lines have one
  // neighbour only, and a null corner takes nothing. Shortfalls within rounding become 0.
  const straights = lengths.map((length, i) => {
    const straight = length - (corners[i - 1]?.tangent ?? 0) - (corners[i]?.tangent ?? 0);
    if (straight >= -1e-6) return Math.max(0, straight);
    throw new Error(
      `Line ${i + 1} of the profile is too short for the bends at its ends — make it longer or use a smaller bend radius`,
    );
  });
  let length = straights[0];
  // Adds up zones and straights along the blank. Lines of 20 and 30 at a right angle with R = 3, t
  // = 2, k = 0.5 and the thickness inside lose 5 each: the bend begins at 15, takes π/2 · 4 =
  // 6.28, and the length is 46.28.
  const positions = corners.map((corner, i) => {
    const xc = length;
    length += (corner?.BA ?? 0) + straights[i + 1];
    return xc;
  });
  return { directions, corners, positions, length };
}

/** `width` is the thickness, negative to the right of the profile. */
function section(P: Vec2[], layout: ContourLayout, width: number, flat: boolean): KernelShape {
  const { directions, length } = layout;
  const corners = flat ? [] : layout.corners.filter(corner => corner !== null);
  // Flat, the section is a plain rectangle that runs on from the first point in the direction of
  // the first line.
  const end = flat ? add(P[0], mul(directions[0], length)) : P[P.length - 1];
  const across = (p: Vec2, d: Vec2) => lineTo(add(p, mul(perp(d), width)));
  const round = ([from, via, to]: Vec2[]): Stroke[] => [lineTo(from), { t: 'arc', via, to }];
  // Out along the profile, across the thickness, then back along the offset face, so there both
  // the corners and their arcs are taken in reverse.
  const strokes = [
    ...corners.flatMap(corner => round(corner.onProfile)),
    lineTo(end),
    across(end, directions[flat ? 0 : directions.length - 1]),
    ...corners.toReversed().flatMap(corner => round(corner.onOffset.toReversed())),
    across(P[0], directions[0]),
  ];
  return flatFace(strokeWire(P[0], strokes, true));
}

/** Whether parts of the bent sheet would lie in each other, seen from its side. */
function runsThroughItself(P: Vec2[], { directions, corners }: ContourLayout, width: number): boolean {
  const bent = corners.filter(corner => corner !== null);
  // Arcs become short chords, since the crossing test works on points. A left turn is a positive
  // angle, counterclockwise about the centre.
  const round = ([from]: Arc, { centre, turn, theta }: Corner) =>
    inSteps(12).map(t => turnedAbout(from, centre, turn * theta * t));
  const [start, end] = [P[0], P[P.length - 1]];
  const across = (p: Vec2, d: Vec2) => add(p, mul(perp(d), width));
  return crossesItself([
    start,
    ...bent.flatMap(corner => round(corner.onProfile, corner)),
    end,
    across(end, directions[directions.length - 1]),
    ...bent.toReversed().flatMap(corner => round(corner.onOffset, corner).reverse()),
    across(start, directions[0]),
  ]);
}

const turnedAbout = (p: Vec2, o: Vec2, angle: number): Vec2 => {
  const [x, y] = sub(p, o);
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return add(o, [x * cos - y * sin, x * sin + y * cos]);
};

export function makeContourFlange(
  f: Named & ContourFlangeFields,
  bodies: BodyRecord[],
  sketches: Record<string, BuiltSketch>,
  ctx: RegenContext,
): void {
  const sketch = sketchOf(sketches, f.sketch);
  const { segs, pts: P } = openChain(sketch, f.entity);
  if (segs.some(seg => seg.t !== 'line'))
    throw new Error(
      'A contour flange profile is made of straight lines only — the corners are rounded to the bend radius for you',
    );
  // The sign is dropped because the direction field decides the side. Written as a negated
  // comparison, the next check also refuses NaN.
  const distance = Math.abs(Number(f.distance));
  if (!(distance >= 0.01)) throw new Error('Give the flange a distance');
  const rule = ruleOf(f, ctx);
  const [t, R, side] = [thicknessOf(f, rule), radiusOf(f, rule), f.flip ? -1 : 1];
  const layout = contourLayout(P, t, R, sizeOr(f.k, rule.k, 'K factor'), side);
  const flat = isBuiltFlat(f, ctx);
  // Tested on the bent shape even when the sheet is built flat, and before any body is added.
  if (runsThroughItself(P, layout, side * t))
    throw new Error('The bent sheet would run through itself — lead the lines of the profile farther apart');
  const { plane } = sketch;
  // Where the extrusion starts along the plane normal: a distance of 40 runs from 0 to 40, from
  // -40 to 0 reversed, or from -20 to 20 when symmetric.
  const a = f.direction === 'reverse' ? -distance : f.direction === 'sym' ? -distance / 2 : 0;
  const drawn = onPlane(section(P, layout, side * t, flat), offsetPlane(plane, a));
  const body = addSheet(f, extrude(drawn, scale(plane.n, distance)), t, bodies, ctx);

  const { directions, corners, positions, length } = layout;
  const inWorld = (d: Vec2) => sub3(toWorld(plane, d), plane.o);
  corners.forEach((corner, i) => {
    if (!corner) return;
    const { theta, turn, inside, BA } = corner;
    const [xc, w] = [positions[i], directions[flat ? 0 : i]];
    // The frame's x = 0 lies xc before the bend, on the face that becomes the inner one, with n
    // pointing towards the bend's centre. Flat, all bends share one line along the blank, so only
    // the face differs; bent, the origin is found by going back xc from the start of the inner
    // arc.
    const origin = flat
      ? add(P[0], mul(perp(w), inside ? side * t : 0))
      : sub((inside ? corner.onOffset : corner.onProfile)[0], mul(w, xc));
    // Null corners are passed over, so the leg reaches to the next real bend, or to the end of the
    // blank after the last one.
    const next = positions.find((_, j) => j > i && corners[j]) ?? length;
    rememberBend(ctx, f, {
      ...{ origin: toWorld(plane, origin), u: plane.n, w: inWorld(w), n: inWorld(mul(perp(w), turn)) },
      ...{ body: body.key, xc, R, t, theta, BA, a, b: a + distance, leg: next - xc - BA, flat },
    });
  });
}
