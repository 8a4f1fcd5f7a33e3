// More than three axes: paths with the tool tilted, slanted walls cut with its side, and rings about X.
import { clamp, toDegrees, toRadians } from '../../../base/numbers';
import { add, norm, scale, sub, type Vec2, type Vec3 } from '../../../base/vec';
import { polar, TAU } from '../../../base/vec2';
import { type TriMesh, vertexAt } from '../../meshops/mesh';
import { fieldAt } from '../fields';
import { centreAbout } from '../lathe-profile';
import { rimOf, sectionsOf } from '../outlines';
import { heights, Path3 } from '../path';
import { boxSize } from '../records';
import { closed, densify } from '../regions';
import { millShape, toolRadius } from '../tools';
import type { CamFace, HeightField, MachiningContext, ToolpathMove } from '../types';
import { keepOut, Zone } from '../zone';
import { opAdaptive } from './clearing';
import { opContour3d, opFlow } from './finishing';
import { addStrategies, type Strategy } from './table';

const UP: Vec3 = [0, 0, 1];
const ABOVE = 1e-3;

function lean(move: ToolpathMove | undefined, [i, j, k3]: Vec3): void {
  if (move) Object.assign(move, { i, j, k3 });
}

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

/** A ball turns about its centre, so it touches the part where it did. */
const tilted =
  (upright: Strategy): Strategy =>
  (op, tool, ctx) => {
    const path = upright(op, tool, ctx);
    const field = ctx.heightField(Math.max(0.2, tool.dia / 6));
    const most = toRadians(clamp(op.maxTilt ?? 30, 0, 90));
    const lead = Math.sin(toRadians(op.lead || 0));
    const r = tool.type === 'ball' ? toolRadius(tool) : 0;
    const moves = path.moves.map((move, n): ToolpathMove => {
      let axis = UP;
      if (move.k === 'c' || move.k === 'l') {
        const from = path.moves[n - 1];
        const [dx, dy] = [move.x - from.x, move.y - from.y];
        const forward = lead / Math.max(1e-9, Math.hypot(dx, dy));
        axis = norm(add(normalAt(field, move, most), [dx * forward, dy * forward, 0]));
      }
      const [i, j, k3] = axis;
      return { k: move.k, x: move.x - r * i, y: move.y - r * j, z: move.z + r * (1 - k3), i, j, k3 };
    });
    const warning = r
      ? undefined
      : 'Multi-axis paths are exact for ball end mills; with other tools keep the tilt small';
    return { ...path, moves, multiAxis: true, warning };
  };

function bottomEdge(mesh: TriMesh, face: CamFace): Vec3[] {
  const edges = rimOf(mesh, face.triangles).map(ends => ends.map(v => vertexAt(mesh.pos, v)));
  return edges.reduce((low, edge) => (edge[0][2] + edge[1][2] < low[0][2] + low[1][2] - 1e-9 ? edge : low));
}

/** The stretches of a level line on which the tool stays `distance` from the walls beside its own. */
function clearStretches([a, b]: Vec3[], distance: number, ctx: MachiningContext): Vec3[][] {
  if (Math.abs(a[2] - b[2]) > ABOVE) return [[a, b]];
  const walls = keepOut(ctx.slice(a[2] + ABOVE), distance);
  const stretches: Vec2[][] = [[]];
  for (const point of densify([a, b], 0.05))
    if (!walls.has(point)) stretches.at(-1)!.push(point);
    else if (stretches.at(-1)!.length) stretches.push([]);
  return stretches
    .filter(({ length }) => length > 1)
    .map(points => [points[0], points.at(-1)!].map(([x, y]) => [x, y, a[2]]));
}

function cutWall(path: Path3, edge: Vec3[], n: Vec3, ctx: MachiningContext): void {
  const { radius, corner } = millShape(path.tool);
  const up = norm([-n[0] * n[2], -n[1] * n[2], 1 - n[2] ** 2]);
  const k = radius + (path.op.stockToLeave || 0);
  const tips = edge.map(point => sub(add(point, scale(n, k)), scale(up, (k * n[2]) / up[2])));
  const raised = (tip: Vec3, by: number) => add(tip, scale(up, by / up[2]));

  for (const stretch of clearStretches(tips, k / up[2], ctx)) {
    // Leaning, the tool's rim hangs below its tip: over a floor it is drawn back along its axis.
    const floor = new Zone(ctx.slice(stretch[0][2] - ABOVE));
    const [from, to] = stretch.map(([x, y]): Vec2 => [x, y]);
    const hang = floor.misses(from, to) ? 0 : (radius - corner) * Math.abs(n[2]) + corner * (1 - up[2]);
    const [a, b] = stretch.map(tip => raised(tip, hang));
    // Under an overhang, the only way in and out is along the axis.
    const outside = (tip: Vec3) => (n[2] < 0 ? raised(tip, Math.max(0, path.heights.feed - tip[2])) : tip);
    lean(path.plungeTo(...outside(a), path.heights.feed + (n[2] < 0 ? 1 : 0)), up);
    lean(path.add('p', ...a), up);
    lean(path.cut(...b), up);
    lean(path.link(...outside(b)), up);
    path.retract();
  }
}

const opSwarf: Strategy = (op, tool, ctx) => {
  const path = new Path3(op, tool, heights(op, ctx));
  let walls = 0;
  for (const { mesh, faces } of ctx.bodies)
    for (const face of faces) {
      if (!face.normal || Math.abs(face.normal[2]) > 0.97 || Math.abs(face.normal[2]) < 0.001) continue;
      cutWall(path, bottomEdge(mesh, face), face.normal, ctx);
      walls++;
    }
  const warning = walls
    ? undefined
    : 'No slanted flat walls found — Swarf cuts drafted walls with the side of the tool';
  return { ...path.finish(), multiAxis: true, warning };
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

/** The path is that of the ball's centre. */
const opRotary: Strategy = (op, tool, ctx) => {
  const path = new Path3(op, tool, heights(op, ctx));
  const [r, step] = [toolRadius(tool), Math.max(0.1, op.stepover || 1)];
  const centre = centreAbout(ctx.bodies, ctx.modelBox, 0);
  const [length, depth, height] = boxSize(ctx.modelBox);
  const reach = Math.hypot(depth, height) / 2 + r + 1;
  const angles = clamp(Math.round((TAU * reach) / step), 8, 720);
  const rings = Array.from(
    { length: Math.floor(length / step + 1e-9) + 1 },
    (_, i) => ctx.modelBox.min[0] + i * step,
  );
  const surface = surfaceAbout(ctx, centre, rings, Math.max(0.2, r / 4));
  rings.forEach((x, ring) => {
    const radii = restingRadii(surface, x, r, angles);
    for (let n = 0; n <= angles; n++) {
      const k = ring % 2 ? angles - n : n;
      const [angle, ry] = [(k * TAU) / angles, radii[k % angles]];
      const [y, z] = polar(centre, ry, angle);
      Object.assign((n ? path.cut(x, y, z) : path.plungeTo(x, y, z)) ?? {}, { a: toDegrees(angle), ry });
    }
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
  swarf: opSwarf,
  rotary: opRotary,
});
