// More than three axes: paths with the tool tilted, and rings about X.
import { clamp, toDegrees, toRadians } from '../../../base/numbers';
import { add, dist, norm, scale, sub, type Vec2, type Vec3 } from '../../../base/vec';
import { polar, TAU } from '../../../base/vec2';
import { fieldAt } from '../geometry/fields';
import { ToolGuard } from '../geometry/guard';
import { centreAbout } from '../recognition/lathe-profile';
import { heights, Path3 } from '../path';
import { boxSize } from '../records';
import { simplifyLine } from '../geometry/regions';
import { TurnedCutter } from '../geometry/turned-cutter';
import { millShape, toolRadius } from '../tools';
import type { HeightField, ToolpathMove } from '../types';
import { opAdaptive } from './clearing';
import { opContour3d, opFlow } from './finishing';
import { addStrategies, type Strategy } from './table';
import { sizeOf } from '../usual';

const UP: Vec3 = [0, 0, 1];
const NEARLY_UP = Math.cos(toRadians(4));

/** The surface's normal, at most `most` radians from upright. */
function normalAt(field: HeightField, { x, y }: ToolpathMove, most: number): Vec3 {
  const d = 1.5 * field.cell;
  const gx = (fieldAt(field, x + d, y) - fieldAt(field, x - d, y)) / (2 * d);
  const gy = (fieldAt(field, x, y + d) - fieldAt(field, x, y - d)) / (2 * d);
  const slope = Math.hypot(gx, gy);
  if (!(slope > 0 && slope < Infinity)) return UP;
  const tilt = Math.min(most, Math.atan(slope));
  return [(-gx / slope) * Math.sin(tilt), (-gy / slope) * Math.sin(tilt), Math.cos(tilt)];
}

/** The point about which the tool turns, and its axis. */
type Pose = [pivot: Vec3, axis: Vec3];

/**
 * Stands the tool up by steps at both ends of every move on which it would lean into the part. Upright it
 * is clear, since the path was made so.
 */
function straighten(poses: Pose[], fouls: (from: Pose, to: Pose) => boolean): void {
  const leans = ([, axis]: Pose) => axis[2] < 1 - 1e-9;
  for (let n = 1; n < poses.length; n++) {
    const ends = [poses[n - 1], poses[n]] as const;
    if (!ends.some(leans) || !fouls(...ends)) continue;
    // The end that leans more is the likelier cause; a start that changes is the end of the move before.
    const start = ends[0][1][2] < ends[1][1][2];
    const pose = ends[start ? 0 : 1];
    pose[1] = pose[1][2] > NEARLY_UP ? UP : norm(add(pose[1], UP));
    n = Math.max(0, n - (start ? 2 : 1));
  }
}

/** A ball turns about its centre, so it touches the part where it did. */
const tilted =
  (upright: Strategy): Strategy =>
  (op, tool, ctx) => {
    const path = upright(op, tool, ctx);
    const field = ctx.heightField(Math.max(0.2, tool.dia / 6));
    const most = toRadians(clamp(op.maxTilt ?? 30, 0, 90));
    const lead = Math.sin(toRadians(op.lead || 0));
    const r = tool.type === 'ball' ? toolRadius(tool) : 0;
    const poses = path.moves.map((move, n): Pose => {
      const pivot: Vec3 = [move.x, move.y, move.z + r];
      if (move.k !== 'c' && move.k !== 'l') return [pivot, UP];
      const from = path.moves[n - 1];
      const [dx, dy] = [move.x - from.x, move.y - from.y];
      const forward = lead / Math.max(1e-9, Math.hypot(dx, dy));
      return [pivot, norm(add(normalAt(field, move, most), [dx * forward, dy * forward, 0]))];
    });

    // Of a ball, only the shank can meet anything new.
    const shape = millShape(tool);
    const guard = new ToolGuard(ctx.bodies, r ? { radius: r, corner: 0 } : shape);
    straighten(poses, ([a, from], [b, to]) => {
      const shank = Math.max(0, ctx.modelBox.max[2] - Math.min(a[2], b[2]));
      const steps = clamp(Math.ceil((dist(a, b) + shank * dist(from, to)) / (shape.radius / 4)), 1, 2000);
      for (let step = steps; step > 0; step--) {
        const at = (p: Vec3, q: Vec3) => add(p, scale(sub(q, p), step / steps));
        if (guard.fouls(at(a, b), norm(at(from, to)))) return true;
      }
      return false;
    });

    const moves = poses.map(([pivot, axis], n): ToolpathMove => {
      const [[x, y, z], [i, j, k3]] = [sub(pivot, scale(axis, r)), axis];
      return { k: path.moves[n].k, x, y, z, i, j, k3 };
    });
    const warning = r
      ? path.warning
      : 'Multi-axis paths are exact for ball end mills; with other tools keep the tilt small';
    return { ...path, moves, multiAxis: true, warning };
  };

/** How far a straight move about the rotary axis may lie from the way on which the ball rests on the part. */
const CHORD = 0.01;

/** An angle in radians, and the distance of the ball's centre from the rotary axis. */
type Place = [angle: number, ry: number];

interface Ring {
  restsAt: (angle: number) => number;
  /** Of the ball. */
  r: number;
  /** How far out the shank may still touch the part. */
  reach: number;
}

/** The places between two of a ring, as many as the ball needs to rest on the part all the way. */
function placesBetween(from: Place, to: Place, { restsAt, r, reach }: Ring): Place[] {
  // Of what is so thin that it stands between two places, no more than a chord's error reaches into the ball.
  const spacing = Math.sqrt(8 * r * CHORD);
  const places = [from];
  const refine = (a: Place, b: Place): void => {
    const [turn, rise] = [b[0] - a[0], b[1] - a[1]];
    const way = turn * reach;
    if (way < CHORD / 2) return;
    const placeAt = (share: number): Place => [a[0] + share * turn, restsAt(a[0] + share * turn)];
    const isStraight = ([angle, ry]: Place) =>
      Math.abs(ry - a[1] - (rise * (angle - a[0])) / turn) * way < (CHORD / 2) * Math.hypot(way, rise);
    const middle = placeAt(0.5);
    // Up the side of a pin, the middle may lie on the straight line by chance.
    const isClose = isStraight(middle) && (Math.abs(rise) < CHORD || isStraight(placeAt(0.25)));
    if (isClose && turn * Math.max(a[1], b[1]) <= 2 * spacing) return;
    refine(a, middle);
    places.push(middle);
    refine(middle, b);
  };
  refine(from, to);
  const unrolled = [...places, to].map(([angle, ry]): Vec2 => [angle * reach, ry]);
  return simplifyLine(unrolled, CHORD / 2)
    .slice(1, -1)
    .map(([way, ry]) => [way / reach, ry]);
}

/** The path is that of the ball's centre. */
const opRotary: Strategy = (op, tool, ctx) => {
  const path = new Path3(op, tool, heights(op, ctx));
  const [r, step] = [toolRadius(tool), Math.max(0.1, sizeOf(op, tool, 'stepover'))];
  const centre = centreAbout(ctx.bodies, ctx.modelBox, 0);
  const [length, depth, height] = boxSize(ctx.modelBox);
  const reach = Math.hypot(depth, height) / 2 + r + 1;
  const angles = clamp(Math.round((TAU * reach) / step), 8, 720);
  const cutter = new TurnedCutter(
    ctx.bodies.map(({ mesh }) => mesh),
    ctx.modelBox,
    centre,
    { radius: r, corner: r },
  );
  const rings = Array.from(
    { length: Math.floor(length / step + 1e-9) + 1 },
    (_, i) => ctx.modelBox.min[0] + i * step,
  );
  rings.forEach((x, ring) => {
    const restsAt = (angle: number) => cutter.at(x, angle) + r;
    const places = Array.from({ length: angles + 1 }, (_, k): Place => {
      const angle = (k * TAU) / angles;
      return [angle, restsAt(k < angles ? angle : 0)];
    }).flatMap((place, k, all) => [
      ...(k ? placesBetween(all[k - 1], place, { restsAt, r, reach }) : []),
      place,
    ]);
    (ring % 2 ? places.reverse() : places).forEach(([angle, ry], n) => {
      const [y, z] = polar(centre, ry, angle);
      Object.assign((n ? path.cut(x, y, z) : path.plungeTo(x, y, z)) ?? {}, { a: toDegrees(angle), ry });
    });
    path.retract();
  });
  // The stock turns under the tool too.
  const { min, max } = ctx.stock;
  const [dy, dz] = centre.map((at, i) => Math.max(at - min[i + 1], max[i + 1] - at));
  return {
    ...path.finish(),
    rotary: { cy: centre[0], cz: centre[1], safe: Math.max(reach + 5, Math.hypot(dy, dz) + r + 1) },
  };
};

addStrategies({
  flow5: tilted(opFlow),
  mcontour: tilted(opContour3d),
  mclearing: tilted(opAdaptive),
  rotary: opRotary,
});
