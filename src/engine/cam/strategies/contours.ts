// Along outlines: contours, traces and engraving.
import { roundTo, toRadians } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { faceHeight, faceLoops, grownBox, upFaces } from '../context';
import { cutLoop, cutRuns, type Heights, heights, leadPoint, Path3, zLevels } from '../path';
import { rayHit } from '../geometry/patterns';
import {
  closed,
  densify,
  loopArea,
  offsetRegion,
  orient,
  rect,
  regionMinus,
  unite,
} from '../geometry/regions';
import { pickedFaces } from '../picked';
import { goodRuns } from '../geometry/runs';
import { toolRadius } from '../tools';
import type { CamFace, CamOperation, Loop, MachiningContext, Region } from '../types';
import { keepOut, type Zone } from '../geometry/zone';
import { cutSlot } from './clearing';
import { isDrilled, narrowParts, slackOf, tooNarrow } from './narrow-floors';
import { addStrategies, type Strategy } from './table';
import { sizeOf } from '../usual';

const ABOVE = 1e-3;
/** How finely a loop is tried against what stands in its way. */
const TRIED = 0.25;

const levelsOf = ({ op, tool, heights: { top, bottom } }: Path3) =>
  op.multiDepth ? zLevels(top, bottom, sizeOf(op, tool, 'stepdown')) : [bottom];

const pickedLoops = (op: CamOperation): Region => (pickedFaces(op) ?? []).flatMap(faceLoops);

/**
 * Slots through the part, and notches, that leave the tool no room to go round: where it just fits, it goes down
 * their middle. Answers what stays uncut.
 */
function cutSlots(path: Path3, outlines: Region, ctx: MachiningContext): string | undefined {
  const { op, tool, heights: h } = path;
  const [r, leave] = [toolRadius(tool), op.stockToLeave || 0];
  const part = outlines.filter(loop => loopArea(loop) > 0 || !isDrilled(loop, tool.dia + slackOf(r)));
  const { min, max } = grownBox(ctx.modelBox, 2 * tool.dia);
  const around = [rect(min[0], min[1], max[0], max[1])];
  const [ground, free, slack] = [0, r + leave, r + leave - slackOf(r)].map(distance =>
    regionMinus(around, offsetRegion(part, distance)),
  );
  const { slots, widths } = narrowParts({ ground, walls: part, free, slack, r, leave }, 3 * slackOf(r));
  const top = Math.min(h.top, ctx.stock.max[2]);
  const levels = op.multiDepth ? levelsOf(path) : zLevels(top, h.bottom, Math.max(1, r));
  for (const line of slots) cutSlot(path, line, top, levels);
  return tooNarrow(widths, tool.dia, leave, ['An opening', 'Openings']);
}

/** The floors that a picked face rises from: round a boss, the tool has room down to there and no further. */
function floorsBeside(op: CamOperation, h: Heights, ctx: MachiningContext): number[] {
  const top = Math.min(...(pickedFaces(op) ?? []).map(faceHeight));
  return upFaces(ctx)
    .map(face => roundTo(faceHeight(face), 4))
    .filter(z => z > h.bottom + ABOVE && z < Math.min(top, h.top) - ABOVE);
}

/**
 * Where a groove runs through a picked face, its floor ends the cut, and the face goes on behind it: beside there the
 * loop is cut to the bottom, here it is not.
 */
function grooveWarning(loops: Region, bottom: Zone, picked: CamFace[], ctx: MachiningContext) {
  const level = upFaces(ctx)
    .filter(face => picked.some(one => Math.abs(faceHeight(face) - faceHeight(one)) < ABOVE))
    .flatMap(faceLoops);
  const isGrooved = (loop: Loop) => {
    const line = densify(closed(loop), 1);
    const shut = line.flatMap((b, i): [Vec2, Vec2][] => (i && bottom.has(b) ? [[line[i - 1], b]] : []));
    const across = shut.filter(([a, b]) =>
      rayHit(level, b, Math.atan2(b[1] - a[1], b[0] - a[0]) - Math.PI / 2),
    );
    return shut.length < line.length - 1 && across.length > shut.length / 2;
  };
  if (!loops.some(isGrooved)) return undefined;
  return 'A groove runs through the picked face, and along it the part is not cut free. For the outline of the part pick no face';
}

export const opContour: Strategy = (op, tool, ctx) => {
  const h = heights(op, ctx);
  const path = new Path3(op, tool, h);
  const distance = toolRadius(tool) + (op.stockToLeave || 0);
  const picked = pickedLoops(op);
  const part = ctx.shadow(h.bottom + ABOVE);
  const whole = keepOut(part, distance);
  // The outline of a picked face may run into other parts of the body, and differently at each level.
  const floors = picked.length ? floorsBeside(op, h, ctx) : [];
  const levels = [...new Set([...levelsOf(path), ...floors])]
    .sort((a, b) => b - a)
    .map(z => ({ z, zone: picked.length ? keepOut(ctx.shadow(z + ABOVE), distance) : whole }));
  // With the spindle turning right, climb milling has the material to the right, and so the lead to the left.
  const climb = op.direction !== 'conventional';
  const lead = op.leadIn === false ? 0 : (climb ? -0.5 : 0.5) * toolRadius(tool);

  const loops = offsetRegion(picked.length ? unite(picked) : part, distance);
  const warning = picked.length
    ? grooveWarning(loops, whole, pickedFaces(op)!, ctx)
    : cutSlots(path, part, ctx);
  for (const grown of loops) {
    const loop = climb ? grown.toReversed() : grown;
    for (const [i, { z, zone }] of levels.entries()) {
      // In one pass, each place is cut as deep as it goes.
      const lower = op.multiDepth ? [] : levels.slice(i + 1);
      const isOpen = (point: Vec2) => !zone.has(point) && lower.every(level => level.zone.has(point));
      const free = picked.length ? goodRuns(loop, TRIED, isOpen) : null;
      const fitting = [lead, lead / 2, lead / 4].find(length =>
        zone.misses(leadPoint(loop, length), loop[0]),
      );
      if (free && !free.whole) cutRuns(path, free.runs, z);
      else cutLoop(path, loop, z, undefined, fitting);
    }
    path.retract();
  }
  return { ...path.finish(), warning };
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

/** The tool's centre runs on the lines, so whatever lies below a picked face is cut in two there. */
function throughWarning(op: CamOperation, bottom: number): string | undefined {
  const deep = Math.max(...(pickedFaces(op) ?? []).map(face => faceHeight(face) - bottom));
  if (op.curves?.length || op.bottomRef !== 'model' || !(deep > ABOVE)) return undefined;
  return `It cuts right through the part, ${roundTo(deep, 2)} mm below the picked face. For lines on the face, set Bottom Height on the Heights tab to Absolute`;
}

export const opTrace: Strategy = (op, tool, ctx) => {
  const h = heights(op, ctx);
  const path = new Path3(op, tool, h);
  for (const { points, isLoop } of tracedLines(op, ctx, h)) {
    for (const z of levelsOf(path))
      if (isLoop) cutLoop(path, orient(points, op.direction === 'conventional'), z);
      else cutRuns(path, [points], z);
    path.retract();
  }
  return { ...path.finish(), warning: throughWarning(op, h.bottom) };
};

function unreachedWarning(op: CamOperation, top: number, depth: number): string | undefined {
  const below = Math.max(...(pickedFaces(op) ?? []).map(face => top - faceHeight(face)));
  if (op.curves?.length || !(below >= depth - ABOVE)) return undefined;
  return `A picked face lies ${roundTo(below, 2)} mm below the top of the part, from which the depth counts, so nothing is engraved there. Project puts the lines of a sketch on it`;
}

export const opEngrave: Strategy = (op, tool, ctx) => {
  const top = ctx.modelBox.max[2];
  const depth = sizeOf(op, tool, 'depth');
  const once = { topRef: 'value', top, bottomRef: 'value', bottom: top - depth, multiDepth: false } as const;
  const angle = tool.type === 'chamfer' ? 2 * (tool.taperAngle || 45) : tool.tipAngle || 90;
  const engraveWidth = roundTo(2 * depth * Math.tan(toRadians(angle / 2)), 3);
  const warning = unreachedWarning(op, top, depth);
  return { ...opTrace({ ...op, ...once }, tool, ctx), engraveWidth, warning };
};

addStrategies({
  contour2d: opContour,
  trace: opTrace,
  engrave: opEngrave,
});
