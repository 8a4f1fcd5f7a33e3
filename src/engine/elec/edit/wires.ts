// Laying wires on the sheet.
import type { Vec2 } from '../../../base/vec';
import { add, mul, sub, unit } from '../../../base/vec2';
import { drawWire, newId } from '../document';
import { near, pointOnSeg, SCHEMATIC_GRID, snapPoint } from '../geometry';
import { extractNets, islandsOf, ON_WIRE } from '../nets';
import { partPins } from '../placement';
import type { PlacedPin, Schematic, SchematicWire } from '../types';
import { wireWay } from './wire-way';

/**
 * The points after `a` of a wire to `b`. Bend 0 runs along x first; the other corner is taken when only that one
 * keeps clear of wires and foreign pins.
 */
export function lPath(sch: Schematic, a: Vec2, b: Vec2, bend: number): Vec2[] {
  if (Math.abs(a[0] - b[0]) < 1e-9 || Math.abs(a[1] - b[1]) < 1e-9) return [b];
  const pins = sch.parts.flatMap(partPins).filter(pin => !near(pin.p, a) && !near(pin.p, b));
  const clashes = (corner: Vec2) =>
    piecesOf([a, corner, b]).some(
      ([from, to]) =>
        sch.wires.some(wire => runsAlong(wire, from, to)) ||
        pins.some(pin => pointOnSeg(pin.p, from, to, ON_WIRE)),
    );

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

/** The name of the first net with a wire through the point. */
export function netAt(sch: Schematic, q: Vec2): string | null {
  const through = new Set(sch.wires.filter(({ a, b }) => pointOnSeg(q, a, b, ON_WIRE)).map(wire => wire.id));
  return extractNets(sch).nets.find(net => net.wires.some(id => through.has(id)))?.name ?? null;
}

const piecesOf = (line: Vec2[]) => line.slice(1).map((b, i): [Vec2, Vec2] => [line[i], b]);

/** True when a wire along these points would join more than what is at its two ends, or at the `meant` places. */
export function joinsMore(sch: Schematic, line: Vec2[], meant = [line[0], line.at(-1)!]): boolean {
  const islands = islandsOf(sch);
  const through = (p: Vec2) =>
    sch.wires.flatMap(({ a, b }, i) => (pointOnSeg(p, a, b, ON_WIRE) ? islands.ofWire(i) : []));
  const ends = new Set(meant.flatMap(p => [islands.at(p), ...through(p)]));
  const pieces = piecesOf(line);
  return (
    islands.joints.some(
      ({ p }, i) => !ends.has(islands.ofJoint(i)) && pieces.some(([a, b]) => pointOnSeg(p, a, b, ON_WIRE)),
    ) || line.some(p => through(p).some(island => !ends.has(island)))
  );
}

/**
 * A wire from pin to pin with one corner where that joins nothing else, or led round what is in its way; null when
 * there is no room for it. Empty where wires join them already, and one point where these only cross.
 */
export function connection(sch: Schematic, a: Vec2, b: Vec2, bend = false): Vec2[] | null {
  const islands = islandsOf(sch);
  const [from, to] = [islands.at(a)!, islands.at(b)!];
  if (from === to) return [];
  const corners: Vec2[] = [
    [b[0], a[1]],
    [a[0], b[1]],
  ];
  if (bend) corners.reverse();
  const plain = corners.map(corner => [a, corner, b]).find(line => !joinsMore(sch, line));
  return plain ?? wireWay(sch, islands, new Set([from]), new Set([to]));
}

export function drawConnection(sch: Schematic, line: Vec2[]): void {
  if (line.length !== 1) return void drawWire(sch, line);
  // An end joins what only crosses.
  const [p] = line;
  const wire = sch.wires.find(({ a, b }) => pointOnSeg(p, a, b, ON_WIRE))!;
  drawWire(sch, [p, wire.b], wire.net);
  wire.b = [...p];
}

/** A label on a stub that sticks out of the pin; on the pin itself where the stub would meet something. */
export function nameAtPin(sch: Schematic, { p, b }: PlacedPin, net: string): void {
  const out = unit(sub(p, b));
  const ends = [2, 1].map(steps => snapPoint(add(p, mul(out, steps * SCHEMATIC_GRID)), SCHEMATIC_GRID));
  const end = ends.find(end => !near(p, end) && !joinsMore(sch, [p, end], [p]));
  if (end) drawWire(sch, [p, end]);
  const [x, y] = end ?? p;
  sch.labels.push({ id: newId('l'), net, x, y, rot: out[0] < -0.01 ? 180 : 0 });
}
