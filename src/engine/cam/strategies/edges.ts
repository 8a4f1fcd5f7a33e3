// Broken edges: the chamfers of the model, chamfers round the top, and deburring.
import { toRadians } from '../../../base/numbers';
import { polyLength } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { counted } from '../../../base/words';
import { faceHeight, faceLoops, upFaces } from '../context';
import { cutRuns, heights, Path3 } from '../path';
import { closed, densify, loopArea, offsetRegion, segmentDistance, unite } from '../geometry/regions';
import { type Chamfer, modelledChamfers } from '../recognition/chamfers';
import { goodRuns } from '../geometry/runs';
import { toolRadius } from '../tools';
import type { CamTool, MachiningContext, Region } from '../types';
import { Zone } from '../geometry/zone';
import { addStrategies, type Strategy } from './table';
import { sizeOf } from '../usual';

/** How finely a loop is tried against what stands in its way. */
const TRIED = 0.25;
/** Nearer than this to a chamfer, a point is on its edge. */
const ON_EDGE = 0.05;

const POINTS = ['chamfer', 'csink', 'spot', 'engrave'];

const anglesOf = (tool: CamTool) =>
  toRadians(tool.type === 'chamfer' ? tool.taperAngle || 45 : (tool.tipAngle || 90) / 2);

/**
 * Breaks edges by `width`: the cone's axis runs `beyond` outside them, its tip as deep as that takes. Where the
 * model has the broken edge, nothing else of the part may be touched.
 */
function edgeBreaker(
  path: Path3,
  tool: CamTool,
  ctx: MachiningContext,
  width: number,
  beyond: number,
  isModelled = false,
) {
  const slope = Math.tan(anglesOf(tool));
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
    const beside = (isModelled ? [0.25, 0.5, 0.75, 1] : []).map(share =>
      offsetRegion(ctx.shadow(z - ((1 - share) * width) / slope - 1e-3), beyond + share * width - ON_EDGE),
    );
    return new Zone(unite(ctx.shadow(z - drop + 0.01), steps, ...walls, ...beside));
  }
  const zones = new Map<number, Zone>();

  /** The runs past the wanted places of an outline at a height. */
  const runsOf = (outline: Region, z: number, wanted = (_point: Vec2) => true): Vec2[][] => {
    if (z - drop < ctx.modelBox.min[2] - 50) return [];
    if (!zones.has(z)) zones.set(z, blocked(z));
    const zone = zones.get(z)!;
    return offsetRegion(outline, beyond).flatMap(
      loop => goodRuns(loop, TRIED, point => wanted(point) && !zone.has(point)).runs,
    );
  };
  return { runsOf, cut: (runs: Vec2[][], z: number) => cutRuns(path, runs, z - drop) };
}

const isOn = ({ band }: Chamfer, point: Vec2) => band.has(point) || band.distance(point) <= ON_EDGE;

const widthOf = ({ low, high }: Chamfer, tool: CamTool) => (high - low) * Math.tan(anglesOf(tool));

/** The tip runs as far outside as there is room. Answers whether all of the chamfer is cut. */
function cutChamfer(path: Path3, tool: CamTool, ctx: MachiningContext, chamfer: Chamfer, offset: number) {
  const { low, high, isBeside } = chamfer;
  const width = widthOf(chamfer, tool);
  const room = toolRadius(tool) - width;
  // Right at its lower edge, the outline follows the chamfer.
  const outline = ctx.shadow(low + 1e-3);
  const edge = outline.flatMap(loop => densify(closed(loop), 0.5)).filter(point => isBeside(point, ON_EDGE));
  const tries = [1, 0.5, 0.2, 0.1].map(share => {
    const beyond = Math.min(room, offset * share);
    const { runsOf, cut } = edgeBreaker(path, tool, ctx, width, beyond, true);
    const runs = runsOf(outline, high, point => isBeside(point, beyond + ON_EDGE));
    const reached = (point: Vec2) =>
      runs.some(run =>
        run.some((b, i) => i > 0 && segmentDistance(...point, run[i - 1], b) < 1.5 * beyond + 0.1),
      );
    return { cut: () => cut(runs, high), missed: edge.filter(point => !reached(point)).length };
  });
  const best = tries.reduce((a, b) => (b.missed < a.missed ? b : a));
  best.cut();
  return best.missed <= 0.02 * edge.length;
}

export const opChamfer: Strategy = (op, tool, ctx) => {
  if (!POINTS.includes(tool.type))
    throw new Error('A chamfer needs a pointed tool: a chamfer mill, a countersink or a spot drill.');
  const path = new Path3(op, tool, heights(op, ctx));
  const top = ctx.modelBox.max[2];
  const offset = sizeOf(op, tool, 'tipOffset');
  const outline = ctx.shadow(top - 0.01);
  // A slope wider than the tool is a wall of the part.
  const modelled = modelledChamfers(ctx.bodies, anglesOf(tool)).filter(
    chamfer => widthOf(chamfer, tool) < toolRadius(tool) - ON_EDGE,
  );
  const missed = modelled.filter(chamfer => !cutChamfer(path, tool, ctx, chamfer, offset));
  const broken = (point: Vec2) => modelled.some(chamfer => isOn(chamfer, point));
  // Where the model breaks the edges round the top, those that it leaves sharp are to stay so.
  const rim = outline.filter(loop => loopArea(loop) > 0).flatMap(loop => densify(closed(loop), 0.5));
  const breaksEdges = !rim.some(broken);
  if (breaksEdges) {
    const { runsOf, cut } = edgeBreaker(path, tool, ctx, sizeOf(op, tool, 'chamferWidth'), offset);
    cut(
      runsOf(
        outline.filter(loop => !loop.some(broken)),
        top,
      ),
      top,
    );
  }
  const warning = missed.length
    ? `${counted(missed.length, 'chamfer')} of the model ${missed.length > 1 ? 'are' : 'is'} not cut all round: a wall or a floor is in the way of the tool`
    : undefined;
  return { ...path.finish(), ...(breaksEdges && { breaksEdges }), warning };
};

export const opDeburr: Strategy = (op, tool, ctx) => {
  if (!POINTS.includes(tool.type))
    throw new Error('Deburring needs a pointed tool: a chamfer mill, a countersink or a spot drill.');
  const path = new Path3(op, tool, heights(op, ctx));
  const [width, beyond] = [
    Math.max(0.02, sizeOf(op, tool, 'chamferWidth')),
    Math.max(0.1, sizeOf(op, tool, 'tipOffset')),
  ];
  const { runsOf, cut } = edgeBreaker(path, tool, ctx, width, beyond);
  let edgeLength = 0;
  for (const face of upFaces(ctx)) {
    const runs = runsOf(faceLoops(face), faceHeight(face));
    cut(runs, faceHeight(face));
    edgeLength += runs.reduce((sum, run) => sum + polyLength(run), 0);
  }
  return { ...path.finish(), edgeLength };
};

addStrategies({ chamfer2d: opChamfer, deburr: opDeburr });
