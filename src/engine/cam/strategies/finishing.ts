// Finishing in three dimensions: patterns dropped onto the part, and waterlines round it.
import { toRadians } from '../../../base/numbers';
import { polyLength } from '../../../base/polygon';
import type { Vec2, Vec3 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { cutRun, heights, Path3, positive, TOO_FINE, zLevels } from '../path';
import {
  blend,
  flow,
  type Layout,
  morph,
  morphedSpiral,
  type Pattern,
  radial,
  raster,
  scallop,
  spiral,
} from '../geometry/patterns';
import { boxSize } from '../records';
import { closed, densify, startNear } from '../geometry/regions';
import { goodRuns } from '../geometry/runs';
import { emitRun, TipSurface } from '../geometry/surface';
import { toolRadius } from '../tools';
import { sizeOf } from '../usual';
import type { CamOperation, CamTool, Loop, MachiningContext } from '../types';
import { addStrategies, type Strategy } from './table';

const ABOVE = 1e-3;

/** What every strategy here starts with. */
function begin(
  op: CamOperation,
  tool: CamTool,
  ctx: MachiningContext,
  step = sizeOf(op, tool, 'stepover'),
  finest?: number,
) {
  const h = heights(op, ctx);
  const cell = finest ?? Math.min(tool.dia / 6, Math.max(0.2, step / 2));
  const [width, depth] = boxSize(ctx.modelBox);
  if ((Math.hypot(width, depth) + tool.dia) ** 2 / (step * cell) > 1e8) throw new Error(TOO_FINE);
  const layout: Layout = { ctx, radius: toolRadius(tool), step, cell };
  const floor = op.bottomRef === 'value' ? h.bottom : ctx.modelBox.min[2] + ABOVE;
  const path = new Path3(op, tool, h);
  const top = Math.min(h.top, ctx.modelBox.max[2]) - ABOVE;
  return {
    path,
    layout,
    top,
    surfaceAt: (radial = 0) => new TipSurface(ctx, tool, cell, radial),
    levels: () => zLevels(top, floor, sizeOf(op, tool, 'stepdown')),
    /** A run ends below the floor and above the top: lowered to either, it would go through the part. */
    cutLines(
      surface: TipSurface,
      lines: Iterable<Vec2[]>,
      wanted = (_x: number, _y: number, z: number) => z >= floor,
    ) {
      for (const line of lines)
        for (const run of surface.runs(line, (x, y, z) => z <= h.top + 1e-6 && wanted(x, y, z)))
          emitRun(path, surface, run);
    },
    floor,
  };
}

const surfaceRun =
  (pattern: Pattern): Strategy =>
  (op, tool, ctx) => {
    const { path, layout, surfaceAt, cutLines } = begin(op, tool, ctx);
    cutLines(surfaceAt(), pattern(layout));
    return path.finish();
  };

export const opFlow = surfaceRun(flow);

export const opParallel: Strategy = (op, tool, ctx) =>
  surfaceRun(layout => raster(layout, toRadians(op.angle || 0)))(op, tool, ctx);

/** From where the tool is, so that it need not lift to the next level. */
const nearest = (loop: Loop, { xy }: Path3): Loop => (xy ? startNear(loop, xy) : loop);
const atHeight = (line: Vec2[], z: number) => line.map(([x, y]): Vec3 => [x, y, z]);

/** The heights at a distance to the left, right, front and back. */
const around = (surface: TipSurface, x: number, y: number, d: number) => [
  surface.at(x - d, y),
  surface.at(x + d, y),
  surface.at(x, y - d),
  surface.at(x, y + d),
];

export const opSteepShallow: Strategy = (op, tool, ctx) => {
  const { path, layout, surfaceAt, levels, cutLines, floor } = begin(op, tool, ctx);
  const threshold = Math.tan(toRadians(sizeOf(op, tool, 'slope')));
  const d = 1.5 * layout.cell;
  const steep = (surface: TipSurface, x: number, y: number) => {
    const [left, right, front, back] = around(surface, x, y, d);
    return !(Math.hypot(right - left, back - front) / (2 * d) < threshold);
  };
  const walls = surfaceAt(op.stockToLeave || 0);
  for (const z of levels())
    for (const loop of walls.waterlines(z))
      for (const run of goodRuns(nearest(loop, path), layout.cell, ([x, y]) => steep(walls, x, y)).runs)
        emitRun(path, walls, atHeight(run, z));
  const floors = op.stockToLeave ? surfaceAt() : walls;
  cutLines(floors, raster(layout, 0), (x, y, z) => z >= floor && !steep(floors, x, y));
  return path.finish();
};

export const opPencil: Strategy = (op, tool, ctx) => {
  const step = Math.max(0.1, sizeOf(op, tool, 'stepover'));
  const cell = Math.min(tool.dia / 8, Math.max(0.15, step / 2));
  const { path, layout, surfaceAt, cutLines } = begin(op, tool, ctx, step, cell);
  const surface = surfaceAt();
  const lowest = ctx.modelBox.min[2] + ABOVE + Math.max(0.01, 0.01 * tool.dia);
  const d = 2 * cell;
  // In a corner the Laplacian of the tip's surface is larger than the tool's own curvature.
  const corner = (x: number, y: number, z: number) =>
    z >= lowest &&
    around(surface, x, y, d).reduce((sum, height) => sum + height - z, 0) / d ** 2 > 2 / tool.dia;
  for (const angle of [0, Math.PI / 2]) cutLines(surface, raster({ ...layout, radius: 0 }, angle), corner);
  return path.finish();
};

export const opProject: Strategy = (op, tool, ctx) => {
  const cell = Math.max(0.15, tool.dia / 8);
  const surface = new TipSurface(ctx, tool, cell);
  const path = new Path3(op, tool, heights(op, ctx));
  const depth = positive(op.depth, 0);
  const within = (_x: number, _y: number, z: number) =>
    z >= ctx.modelBox.min[2] && z <= path.heights.top + 1e-6;
  if (!op.sketchCurves?.length)
    throw new Error(
      op.sketch
        ? 'The sketch that it follows is gone or empty. Choose another on the Passes tab'
        : 'There is no sketch to follow. Draw one, and choose it on the Passes tab',
    );
  for (const curve of op.sketchCurves) {
    for (const run of surface.runs(densify(curve, cell), within))
      cutRun(
        path,
        run.map(([x, y, z]): Vec3 => [x, y, z - depth]),
      );
    path.retract();
  }
  return path.finish();
};

export const opContour3d: Strategy = (op, tool, ctx) => {
  const { path, surfaceAt, levels } = begin(op, tool, ctx);
  const surface = surfaceAt(op.stockToLeave || 0);
  for (const z of levels())
    for (const loop of surface.waterlines(z)) {
      const ring = op.direction === 'conventional' ? loop : loop.toReversed();
      emitRun(path, surface, atHeight(closed(nearest(ring, path)), z));
    }
  return path.finish();
};

export const opRamp: Strategy = (op, tool, ctx) => {
  const { path, surfaceAt, levels, top } = begin(op, tool, ctx);
  const surface = surfaceAt(op.stockToLeave || 0);
  let above = top;
  for (const z of levels()) {
    for (const found of surface.waterlines(z)) {
      const loop = closed(nearest(found, path));
      const start: Vec3 = [...loop[0], above];
      if (path.xy && dist(path.xy, loop[0]) <= tool.dia && surface.frees(path, start)) path.link(...start);
      else path.plungeTo(...start);
      const lap = polyLength(loop);
      let gone = 0;
      for (const point of loop) {
        gone += dist(path.xy!, point);
        path.cut(...point, above + (z - above) * Math.min(1, gone / lap));
      }
    }
    above = z;
  }
  return path.finish();
};

addStrategies({
  parallel: opParallel,
  blend: surfaceRun(blend),
  flow: opFlow,
  radial: surfaceRun(radial),
  spiral: surfaceRun(spiral),
  scallop: surfaceRun(scallop),
  morph: surfaceRun(morph),
  morphedspiral: surfaceRun(morphedSpiral),
  steep: opSteepShallow,
  pencil: opPencil,
  project: opProject,
  contour3d: opContour3d,
  ramp: opRamp,
});
