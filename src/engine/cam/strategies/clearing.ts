// Clearing: facing the stock, pocketing floors, and clearing round the part level by level.
import { toRadians } from '../../../base/numbers';
import { polyLength } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { dist, polar, TAU } from '../../../base/vec2';
import { faceHeight, faceLoops, grownBox, upFaces } from '../context';
import { cutLoop, goRound, heights, Path3, positive, TOO_FINE, zLevels } from '../path';
import {
  closed,
  loopArea,
  offsetRegion,
  orient,
  rect,
  regionMinus,
  regionSpan,
  startNear,
} from '../geometry/regions';
import { toolRadius } from '../tools';
import type { CamFace, Loop, MachiningContext, Region } from '../types';
import { keepOut, RIM, Zone } from '../geometry/zone';
import { addStrategies, type Strategy } from './table';

/** A floor at the very level is not in the way. */
const ABOVE = 1e-3;
/** However flat the ramp, a turn descends this much. */
const LEAST_PITCH = 0.05;

export const opFace: Strategy = (op, tool, ctx) => {
  const h = heights(op, ctx);
  const { min, max } = ctx.stock;
  if (op.bottomRef === 'model') h.bottom = ctx.modelBox.max[2] + (op.axialStock || 0);
  if (op.topRef === 'model') [h.top, h.feed] = [max[2], h.feed + Math.max(0, max[2] - h.top)];
  const r = toolRadius(tool);
  const step = positive(op.stepover, 0.95) * tool.dia;
  const [first, last] = [min[1] + 0.8 * r, max[1] - 0.8 * r];
  if ((last - first) / step > 1e5) throw new Error(TOO_FINE);
  const rows: number[] = [];
  for (let y = first; y < last - 1e-6; y += step) rows.push(y);
  rows.push(last > first ? last : (min[1] + max[1]) / 2);

  const ends = [min[0] - 1.1 * r, max[0] + 1.1 * r];
  const path = new Path3(op, tool, h);
  for (const z of op.multiDepth ? zLevels(h.top, h.bottom, positive(op.stepdown, 1)) : [h.bottom]) {
    rows.forEach((y, i) => {
      if (i) path.link(ends[i % 2], y, z);
      else path.plungeTo(ends[0], y, z);
      path.cut(ends[1 - (i % 2)], y, z);
    });
    path.retract();
  }
  return path.finish();
};

/** The region and its offsets inwards, from the outside in. */
function passesOf(region: Region, step: number): Region[] {
  const most = Math.ceil(regionSpan(region) / (2 * step)) + 2;
  if (most > 5000) throw new Error(TOO_FINE);
  const passes: Region[] = [];
  for (
    let pass = region;
    pass.length && passes.length < most;
    pass = offsetRegion(region, -passes.length * step)
  )
    passes.push(pass);
  return passes;
}

interface Descent {
  from: number;
  to: number;
  /** Depth for each millimetre of way. */
  slope: number;
}

function helixDown(path: Path3, at: Vec2, radius: number, { from, to, slope }: Descent): void {
  path.rapidTo(at[0] + radius, at[1]);
  path.add('r', at[0] + radius, at[1], from);
  const turns = Math.max(1, (from - to) / Math.max(LEAST_PITCH, TAU * radius * slope));
  const n = from - to < 1e-6 ? 0 : Math.ceil(24 * turns);
  for (let i = 1; i <= n; i++) path.link(...polar(at, radius, (i * TAU) / 24), from - ((from - to) * i) / n);
  path.link(...at, to);
}

/** Whole laps, so that it ends at the ring's first point. */
function rampDown(path: Path3, ring: Loop, { from, to, slope }: Descent): void {
  path.rapidTo(...ring[0]);
  path.add('r', ...ring[0], from);
  const lap = polyLength(closed(ring));
  const laps = Math.ceil((from - to) / Math.max(LEAST_PITCH, lap * slope));
  let gone = 0;
  for (let i = 1; i <= laps * ring.length; i++) {
    const next = ring[i % ring.length];
    gone += dist(path.xy!, next);
    path.link(...next, Math.max(to, from - ((from - to) * gone) / (laps * lap)));
  }
}

/** Where the tool's centre may go over a floor. An opening in the floor is no island: its stock goes too. */
function freeOver(floor: CamFace, ctx: MachiningContext, distance: number): Region {
  const outlines = faceLoops(floor).filter(loop => loopArea(loop) > 0);
  return offsetRegion(regionMinus(outlines, ctx.shadow(faceHeight(floor) + ABOVE)), -distance);
}

export const opPocket: Strategy = (op, tool, ctx) => {
  const h = heights(op, ctx);
  const path = new Path3(op, tool, h);
  const r = toolRadius(tool);
  const top = Math.min(h.top, ctx.stock.max[2]);
  const slope = Math.tan(toRadians(Math.min(89, positive(op.rampAngle, 2))));

  for (const floor of op.faces?.length ? op.faces : ctx.pocketFaces()) {
    const free = freeOver(floor, ctx, r + (op.stockToLeave || 0));
    const zone = new Zone(offsetRegion(free, RIM));
    const rings = passesOf(free, positive(op.stepover, 0.4) * tool.dia)
      .reverse()
      .flat()
      .map(ring => (op.direction === 'conventional' ? ring.toReversed() : ring));
    const enter = (ring: Loop, z: number) => {
      const descent = { from: Math.max(z, top + 1), to: z, slope };
      const radius = Math.min(0.8 * r, 3, zone.distance(ring[0]) - RIM);
      // A helix much narrower than the tool is a plunge.
      if (radius >= Math.min(0.25 * r, 3)) helixDown(path, ring[0], radius, descent);
      else rampDown(path, ring, descent);
    };
    const bottom = (op.bottomRef === 'value' ? op.bottom : null) ?? faceHeight(floor) + (op.axialStock || 0);
    const step = op.multiDepth === false ? 0 : positive(op.stepdown, Math.max(1, r));
    for (const z of zLevels(top, bottom, step)) {
      rings.forEach((given, i) => {
        const ring = i ? startNear(given, path.xy!) : given;
        if (i && zone.holds(path.xy!, ring[0])) path.link(...ring[0], z);
        else enter(ring, z);
        goRound(path, ring, z);
      });
      path.retract();
    }
  }
  return path.finish();
};

export const opHorizontal: Strategy = (op, tool, ctx) =>
  opPocket({ ...op, faces: upFaces(ctx), multiDepth: false, bottomRef: 'model' }, tool, ctx);

export const opAdaptive: Strategy = (op, tool, ctx) => {
  const h = heights(op, ctx);
  const path = new Path3(op, tool, h);
  const r = toolRadius(tool);
  const step = positive(op.stepover, 0.4) * tool.dia;
  const radial = op.stockToLeave ?? 0.5;
  const axial = op.axialStock ?? radial;
  const climb = op.direction !== 'conventional';
  const { min, max } = grownBox(ctx.stock, 0.98 * r);
  const stock = [rect(min[0], min[1], max[0], max[1])];

  const plan = (part: Region) => {
    const passes = passesOf(regionMinus(stock, offsetRegion(part, r + radial)), step);
    if (op.insideOut && part.length) passes.reverse();
    const rings = passes
      .flat()
      .map(ring => (part.length ? (climb ? ring : ring.toReversed()) : orient(ring, climb)));
    return { rings, zone: keepOut(part, r + radial), aboveAll: !part.length };
  };
  // Between upright walls one level is like the next.
  let [planned, plannedFor] = [plan([]), '[]'];

  const floor = Math.max(h.bottom, ctx.modelBox.min[2] + axial);
  for (const z of zLevels(h.top, floor, positive(op.stepdown, Math.max(1, r)))) {
    const part = ctx.shadow(z - axial + ABOVE);
    const key = JSON.stringify(part);
    if (key !== plannedFor) [planned, plannedFor] = [plan(part), key];
    const { rings, zone, aboveAll } = planned;
    rings.forEach((given, i) => {
      const ring = i ? startNear(given, path.xy!) : given;
      if (i && (aboveAll || dist(path.xy!, ring[0]) <= 3 * step) && zone.misses(path.xy!, ring[0])) {
        path.link(...ring[0], z);
        goRound(path, ring, z);
      } else cutLoop(path, ring, z);
    });
    path.retract();
  }
  return path.finish();
};

addStrategies({
  face: opFace,
  pocket2d: opPocket,
  slot: opPocket,
  horizontal: opHorizontal,
  adaptive2d: opAdaptive,
  adaptive: opAdaptive,
  pocket3d: opAdaptive,
});
