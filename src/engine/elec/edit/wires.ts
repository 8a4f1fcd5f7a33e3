// Laying wires on the sheet, and keeping their ends on the pins of a part that moves.
import type { Vec2 } from '../../../base/vec';
import { near, pointOnSeg, roundPoint } from '../geometry';
import { extractNets, ON_WIRE } from '../nets';
import { partPins } from '../placement';
import type { Schematic, SchematicPart, SchematicWire } from '../types';

/**
 * The points after `a` of a wire to `b`. Bend 0 runs along x first; the other corner is taken
 * when only that one keeps clear of wires and foreign pins.
 */
export function lPath(sch: Schematic, a: Vec2, b: Vec2, bend: number): Vec2[] {
  if (Math.abs(a[0] - b[0]) < 1e-9 || Math.abs(a[1] - b[1]) < 1e-9) return [b];
  const pins = sch.parts.flatMap(partPins).filter(pin => !near(pin.p, a) && !near(pin.p, b));
  const pieceClashes = (from: Vec2, to: Vec2) =>
    sch.wires.some(wire => runsAlong(wire, from, to)) ||
    pins.some(pin => pointOnSeg(pin.p, from, to, ON_WIRE));
  const clashes = (corner: Vec2) => pieceClashes(a, corner) || pieceClashes(corner, b);

  const corners: Vec2[] = [
    [b[0], a[1]],
    [a[0], b[1]],
  ];
  const [preferred, other] = bend ? corners.reverse() : corners;
  return [clashes(preferred) && !clashes(other) ? other : preferred, b];
}

const runsAlong = ({ a, b }: SchematicWire, from: Vec2, to: Vec2) =>
  [0, 1].some(across => {
    if ([a, b, to].some(p => Math.abs(p[across] - from[across]) >= 1e-6)) return false;
    const [p, q, r, s] = [a, b, from, to].map(point => point[1 - across]);
    return Math.min(Math.max(p, q), Math.max(r, s)) - Math.max(Math.min(p, q), Math.min(r, s)) > 1e-6;
  });

/** True when the wire just laid to `q` has met another there. */
export function meetsWire(sch: Schematic, q: Vec2): boolean {
  const endsHere = ({ a, b }: SchematicWire) => near(a, q) || near(b, q);
  const touching = sch.wires.filter(wire => pointOnSeg(q, wire.a, wire.b, ON_WIRE));
  return touching.length > 1 || touching.some(wire => !endsHere(wire));
}

export interface AttachedEnd {
  wire: SchematicWire;
  end: 'a' | 'b';
  /** The pin's place in the symbol: imported symbols may use a number twice. */
  pin: number;
}

export const attachedWireEnds = (sch: Schematic, part: SchematicPart): AttachedEnd[] =>
  partPins(part).flatMap(({ p }, pin) =>
    sch.wires.flatMap(wire =>
      (['a', 'b'] as const).filter(end => near(wire[end], p)).map(end => ({ wire, end, pin })),
    ),
  );

export function followPins(part: SchematicPart, ends: AttachedEnd[]): void {
  const pins = partPins(part);
  for (const { wire, end, pin } of ends) if (pins[pin]) wire[end] = roundPoint(pins[pin].p);
}

export function withWires(sch: Schematic, part: SchematicPart, change: Partial<SchematicPart>): void {
  const ends = attachedWireEnds(sch, part);
  followPins(Object.assign(part, change), ends);
}

/** The name of the first net with a wire through the point. */
export function netAt(sch: Schematic, q: Vec2): string | null {
  const through = new Set(sch.wires.filter(({ a, b }) => pointOnSeg(q, a, b, ON_WIRE)).map(wire => wire.id));
  return extractNets(sch).nets.find(net => net.wires.some(id => through.has(id)))?.name ?? null;
}
