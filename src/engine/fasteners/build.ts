// A standard part as a solid in its own frame: on the Z axis, seated at the origin, the side that goes
// into the hole towards -Z.
import type { Vec3 } from '../../base/vec';
import { polar, TAU } from '../../base/vec2';
import { orNone, sizeOr, warn } from '../kernel/evaluation';
import { boxBetween, edgesOf, extrude, fillet, fuse, polygonFace, segmentOf, sphere } from '../kernel/occt';
import type { KernelShape } from '../kernel/types';
import { bevelled, bored, ring, rod } from './forms';
import { hasLength } from './names';
import { BEARINGS, dowelD, KEYS } from './sizes';
import { gearPoints, moduleOf, rackPoints, teethOf } from './teeth';
import { threadedPart } from './threaded';

/** What gears and racks have beside their module. */
export interface Toothing {
  teeth?: number;
  width?: number;
  bore?: number;
  height?: number;
}

export function buildFastener(type: string, size: string, length: number, more: Toothing = {}): KernelShape {
  if (hasLength(type) && !(length > 0)) throw new Error('The length has to be more than zero');
  if (type === 'bearing') return bearing(size);
  if (type === 'gear') return gear(size, more);
  if (type === 'rack') return rack(size, length, more);
  if (type === 'dowel') return dowel(size, length);
  if (type === 'key') return parallelKey(size, length);
  return threadedPart(type, size, length);
}

/** The balls sink a little into both rings, so that the bearing is one solid. */
function bearing(size: string): KernelShape {
  const row = BEARINGS.find(([name]) => name === size);
  if (!row) throw new Error(`Unknown bearing ${size}`);
  const [, bore, outside, width] = row;
  const wall = (outside - bore) / 2;
  const track = (outside + bore) / 4;
  const ball = Math.min(0.26 * wall, 0.42 * width);
  const count = Math.max(6, Math.floor((TAU * track) / (2.3 * ball)));
  const balls = Array.from({ length: count }, (_, i) =>
    sphere(ball, [...polar([0, 0], track, (TAU * i) / count), -width / 2]),
  );
  return fuse([
    ring(outside - 0.6 * wall, outside, -width, 0),
    ring(bore, bore + 0.6 * wall, -width, 0),
    ...balls,
  ]);
}

function knownModule(size: string): number {
  const module = moduleOf(size);
  if (!(module > 0)) throw new Error(`Unknown module ${size}`);
  return module;
}

function gear(size: string, more: Toothing): KernelShape {
  const module = knownModule(size);
  const teeth = teethOf(more.teeth);
  if (more.teeth !== undefined && more.teeth !== teeth)
    warn(`${more.teeth} teeth cannot be built: the gear has ${teeth}, and its pitch diameter goes by them`);
  const width = sizeOr(more.width, 10, 'width');
  const bore = orNone(more.bore, 'bore');
  const outline = gearPoints(module, teeth).map(([x, y]): Vec3 => [x, y, -width]);
  const wheel = extrude(polygonFace(outline), [0, 0, width]);
  if (!(bore > 0)) return wheel;
  if (bore < module * (teeth - 2.5)) return bored(wheel, bore, -width, 0);
  warn('The bore would cut through the teeth — it is left out');
  return wheel;
}

function rack(size: string, length: number, more: Toothing): KernelShape {
  const module = knownModule(size);
  const width = sizeOr(more.width, 10, 'width');
  const side = rackPoints(module, length, sizeOr(more.height, 4 * module, 'height'));
  return extrude(polygonFace(side.map(([x, z]) => [x - length / 2, -width / 2, z])), [0, width, 0]);
}

function dowel(size: string, length: number): KernelShape {
  const d = dowelD(size);
  if (!(d > 0)) throw new Error(`Unknown pin ${size}`);
  const bevel = Math.min(0.3 * d, 0.6);
  return bevelled(bevelled(rod(d, -length, 0), -length, bevel), 0, bevel);
}

function parallelKey(size: string, length: number): KernelShape {
  if (!Object.hasOwn(KEYS, size)) throw new Error(`Unknown key ${size}`);
  const [b, h] = KEYS[size];
  const half = Math.max(length, b + 0.1) / 2;
  const bar = boxBetween([-half, -b / 2, -h], [half, b / 2, 0]);
  const upright = edgesOf(bar).filter(edge => {
    const [from, to] = segmentOf(edge)!;
    return Math.abs(from[2] - to[2]) > h / 2;
  });
  return fillet(bar, upright, b / 2 - 0.001);
}
