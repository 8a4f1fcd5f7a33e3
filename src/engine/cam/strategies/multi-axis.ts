// More than three axes: paths with the tool tilted, and rings about X.
import { clamp, toDegrees, toRadians } from '../../../base/numbers';
import { add, dist, norm, scale, sub, type Vec2, type Vec3 } from '../../../base/vec';
import { polar, TAU } from '../../../base/vec2';
import { fieldAt } from '../geometry/fields';
import { ToolGuard } from '../geometry/guard';
import { centreAbout } from '../recognition/lathe-profile';
import { sectionsOf } from '../geometry/outlines';
import { heights, Path3 } from '../path';
import { boxSize } from '../records';
import { closed, densify } from '../geometry/regions';
import { millShape, toolRadius } from '../tools';
import type { HeightField, MachiningContext, ToolpathMove } from '../types';
import { opAdaptive } from './clearing';
import { opContour3d, opFlow } from './finishing';
import { addStrategies, type Strategy } from './table';
import { sizeOf } from '../usual';

const UP: Vec3 = [0, 0, 1];
const NEARLY_UP = Math.cos(toRadians(4));
const ABOVE = 1e-3;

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

/** Points of the surface in sections across X, each as angle and distance about the rotary axis. */
function surfaceAbout(ctx: MachiningContext, [cy, cz]: Vec2, rings: number[], spacing: number) {
  const { min, max } = ctx.modelBox;
  const steps = ctx.bodies.flatMap(({ faces }) =>
    faces.flatMap(({ normal, box }) =>
      normal && Math.abs(normal[0]) > 0.999 ? [box.min[0] - ABOVE * normal[0]] : [],
    ),
  );
  const between = Array.from(
    { length: Math.ceil((max[0] - min[0]) / spacing) },
    (_, i) => min[0] + i * spacing,
  );
  const places = [...rings, ...steps, ...between].map(x => clamp(x, min[0] + ABOVE, max[0] - ABOVE));
  const xs = [...new Set(places)].sort((a, b) => a - b);
  const stood = ctx.bodies.map(({ mesh: { pos, idx } }) => ({
    pos: pos.map((_, i) => pos[i % 3 === 2 ? i - 2 : i + 1]),
    idx,
  }));
  return sectionsOf(stood, xs).map((section, i) => ({
    x: xs[i],
    points: section
      .flatMap(loop => densify(closed(loop), spacing / 3))
      .map(([y, z]) => [Math.atan2(z - cz, y - cy), Math.hypot(y - cy, z - cz)]),
  }));
}

/** For each angle, how near the axis a ball at `x` gets before it touches the part. */
function restingRadii(
  surface: ReturnType<typeof surfaceAbout>,
  x: number,
  r: number,
  angles: number,
): Float64Array {
  const radii = new Float64Array(angles).fill(r);
  const step = TAU / angles;
  for (const section of surface) {
    const squared = r * r - (section.x - x) ** 2;
    if (squared <= 0) continue;
    for (const [angle, far] of section.points) {
      const seen = Math.asin(Math.min(1, Math.sqrt(squared) / far));
      for (let k = Math.ceil((angle - seen) / step); k * step <= angle + seen; k++) {
        const off = k * step - angle;
        const rests = far * Math.cos(off) + Math.sqrt(Math.max(0, squared - (far * Math.sin(off)) ** 2));
        const at = (k + angles) % angles;
        if (rests > radii[at]) radii[at] = rests;
      }
    }
  }
  return radii;
}

/** Of a ring that is known at every place: each `every`th, and those between where a chord would cut a corner. */
function placesOn(radii: Float64Array, every: number): number[] {
  const places = [0];
  for (let from = 0; from < radii.length; from += every) {
    const [first, last] = [radii[from], radii[(from + every) % radii.length]];
    const between = Array.from({ length: every - 1 }, (_, i) => from + i + 1);
    const cutsCorner = between.some(k => radii[k] > first + ((last - first) * (k - from)) / every + 0.02);
    places.push(...(cutsCorner ? between : []), from + every);
  }
  return places;
}

/** The path is that of the ball's centre. */
const opRotary: Strategy = (op, tool, ctx) => {
  const path = new Path3(op, tool, heights(op, ctx));
  const [r, step] = [toolRadius(tool), Math.max(0.1, sizeOf(op, tool, 'stepover'))];
  const centre = centreAbout(ctx.bodies, ctx.modelBox, 0);
  const [length, depth, height] = boxSize(ctx.modelBox);
  const reach = Math.hypot(depth, height) / 2 + r + 1;
  const angles = clamp(Math.round((TAU * reach) / step), 8, 720);
  const rings = Array.from(
    { length: Math.floor(length / step + 1e-9) + 1 },
    (_, i) => ctx.modelBox.min[0] + i * step,
  );
  const surface = surfaceAbout(ctx, centre, rings, Math.max(0.2, r / 4));
  const every = clamp(Math.ceil((TAU * reach) / angles / 0.25), 1, Math.floor(2880 / angles));
  rings.forEach((x, ring) => {
    const radii = restingRadii(surface, x, r, angles * every);
    const places = placesOn(radii, every);
    (ring % 2 ? places.reverse() : places).forEach((k, n) => {
      const [angle, ry] = [(k * TAU) / radii.length, radii[k % radii.length]];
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
