// Along outlines: contours, chamfers, deburring, traces and engraving.
import { roundTo, toRadians } from '../../../base/numbers';
import { polyLength } from '../../../base/polygon';
import type { Vec2, Vec3 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { faceHeight, faceLoops, upFaces } from '../context';
import { cutLoop, cutRun, type Heights, heights, leadPoint, Path3, positive, zLevels } from '../path';
import { offsetRegion, orient, unite } from '../geometry/regions';
import { goodRuns } from '../geometry/runs';
import { toolRadius } from '../tools';
import type { CamOperation, CamTool, MachiningContext, Region } from '../types';
import { keepOut, Zone } from '../geometry/zone';
import { addStrategies, type Strategy } from './table';

const ABOVE = 1e-3;
/** How finely a loop is tried against what stands in its way. */
const TRIED = 0.25;

const levelsOf = (op: CamOperation, h: Heights) =>
  op.multiDepth ? zLevels(h.top, h.bottom, positive(op.stepdown, 1)) : [h.bottom];

const pickedLoops = (op: CamOperation): Region => (op.faces ?? []).flatMap(faceLoops);

function cutRuns(path: Path3, runs: Vec2[][], z: number): void {
  for (const run of runs) {
    cutRun(
      path,
      run.map(([x, y]): Vec3 => [x, y, z]),
    );
    path.retract();
  }
}

export const opContour: Strategy = (op, tool, ctx) => {
  const h = heights(op, ctx);
  const path = new Path3(op, tool, h);
  const distance = toolRadius(tool) + (op.stockToLeave || 0);
  const picked = pickedLoops(op);
  const part = ctx.shadow(h.bottom + ABOVE);
  const whole = keepOut(part, distance);
  // The outline of a picked face may run into other parts of the body, and differently at each level.
  const levels = levelsOf(op, h).map(z => ({
    z,
    zone: picked.length ? keepOut(ctx.shadow(z + ABOVE), distance) : whole,
  }));
  // With the spindle turning right, climb milling has the material to the right, and so the lead to the left.
  const climb = op.direction !== 'conventional';
  const lead = op.leadIn === false ? 0 : (climb ? -0.5 : 0.5) * toolRadius(tool);

  for (const grown of offsetRegion(picked.length ? unite(picked) : part, distance)) {
    const loop = climb ? grown.toReversed() : grown;
    for (const { z, zone } of levels) {
      const free = picked.length ? goodRuns(loop, TRIED, point => !zone.has(point)) : null;
      const fitting = [lead, lead / 2, lead / 4].find(length =>
        zone.misses(leadPoint(loop, length), loop[0]),
      );
      if (free && !free.whole) cutRuns(path, free.runs, z);
      else cutLoop(path, loop, z, undefined, fitting);
    }
    path.retract();
  }
  return path.finish();
};

const POINTS = ['chamfer', 'csink', 'spot', 'engrave'];

/** Breaks edges by `width`: the cone's axis runs `beyond` outside them, its tip as deep as that takes. */
function edgeBreaker(path: Path3, tool: CamTool, ctx: MachiningContext, width: number, beyond: number) {
  const half = tool.type === 'chamfer' ? tool.taperAngle || 45 : (tool.tipAngle || 90) / 2;
  const slope = Math.tan(toRadians(half));
  const drop = (width + beyond) / slope;
  const r = toolRadius(tool);
  if (width + beyond > r + 1e-9)
    throw new Error(`The width and the tip offset together are more than the tool's radius of ${r} mm`);

  /** Where the tip would meet a floor, the cone a lower step, or the cone above the face a wall. */
  function blocked(z: number): Zone {
    const rise = (r - width - beyond) / slope / 4;
    const walls = [0, 1, 2, 3].map(i =>
      offsetRegion(ctx.shadow(z + 0.05 + i * rise), width + beyond + (i + 1) * rise * slope),
    );
    const steps = offsetRegion(ctx.shadow(z - width / slope), beyond / 2);
    return new Zone(unite(ctx.shadow(z - drop + 0.01), steps, ...walls));
  }
  const zones = new Map<number, Zone>();

  /** Answers the length that was cut. */
  return (outline: Region, z: number): number => {
    if (z - drop < ctx.modelBox.min[2] - 50) return 0;
    if (!zones.has(z)) zones.set(z, blocked(z));
    const zone = zones.get(z)!;
    const runs = offsetRegion(outline, beyond).flatMap(
      loop => goodRuns(loop, TRIED, point => !zone.has(point)).runs,
    );
    cutRuns(path, runs, z - drop);
    return runs.reduce((sum, run) => sum + polyLength(run), 0);
  };
}

export const opChamfer: Strategy = (op, tool, ctx) => {
  if (!POINTS.includes(tool.type))
    throw new Error('A chamfer needs a pointed tool: a chamfer mill, a countersink or a spot drill.');
  const path = new Path3(op, tool, heights(op, ctx));
  const top = ctx.modelBox.max[2];
  edgeBreaker(
    path,
    tool,
    ctx,
    positive(op.chamferWidth, 1),
    positive(op.tipOffset, 1),
  )(ctx.shadow(top - 0.01), top);
  return path.finish();
};

export const opDeburr: Strategy = (op, tool, ctx) => {
  if (!POINTS.includes(tool.type))
    throw new Error('Deburring needs a pointed tool: a chamfer mill, a countersink or a spot drill.');
  const path = new Path3(op, tool, heights(op, ctx));
  const [width, beyond] = [Math.max(0.02, op.chamferWidth || 0.3), Math.max(0.1, op.tipOffset || 0.5)];
  const breakEdges = edgeBreaker(path, tool, ctx, width, beyond);
  const edgeLength = upFaces(ctx).reduce(
    (sum, face) => sum + breakEdges(faceLoops(face), faceHeight(face)),
    0,
  );
  return { ...path.finish(), edgeLength };
};

function tracedLines(
  op: CamOperation,
  ctx: MachiningContext,
  h: Heights,
): { points: Vec2[]; isLoop: boolean }[] {
  if (op.curves?.length)
    return op.curves
      .filter(curve => curve.length)
      .map(curve => {
        const points = curve.map(([x, y]): Vec2 => [x, y]);
        const isLoop = points.length > 2 && dist(points[0], points.at(-1)!) < 1e-6;
        return { points: isLoop ? points.slice(0, -1) : points, isLoop };
      });
  const picked = pickedLoops(op);
  const loops = picked.length ? picked : ctx.shadow(h.bottom + Math.min(0.2, (h.top - h.bottom) / 10));
  return loops.map(points => ({ points, isLoop: true }));
}

export const opTrace: Strategy = (op, tool, ctx) => {
  const h = heights(op, ctx);
  const path = new Path3(op, tool, h);
  for (const { points, isLoop } of tracedLines(op, ctx, h)) {
    for (const z of levelsOf(op, h))
      if (isLoop) cutLoop(path, orient(points, op.direction === 'conventional'), z);
      else cutRuns(path, [points], z);
    path.retract();
  }
  return path.finish();
};

export const opEngrave: Strategy = (op, tool, ctx) => {
  const top = ctx.modelBox.max[2];
  const depth = positive(op.depth, 0.5);
  const once = { topRef: 'value', top, bottomRef: 'value', bottom: top - depth, multiDepth: false } as const;
  const angle = tool.type === 'chamfer' ? 2 * (tool.taperAngle || 45) : tool.tipAngle || 90;
  const engraveWidth = roundTo(2 * depth * Math.tan(toRadians(angle / 2)), 3);
  return { ...opTrace({ ...op, ...once }, tool, ctx), engraveWidth };
};

addStrategies({
  contour2d: opContour,
  chamfer2d: opChamfer,
  deburr: opDeburr,
  trace: opTrace,
  engrave: opEngrave,
});
