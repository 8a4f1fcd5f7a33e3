// What lies under the pointer. Tolerances are pixels, turned into millimetres by the scale `k`.
import { type Box2, boxOf } from '../../base/box2';
import type { Vec2 } from '../../base/vec';
import { dist, onSegment } from '../../base/vec2';
import { brdPartBox } from './fab/silk';
import { placeOf, pointInPoly, pointSegDist } from './geometry';
import { deviceById } from './library/registry';
import { allPads, type Placing, padBox, padCentre, partPads, partPins, partXform } from './placement';
import type { Board, BoardPad, Device, NetLabel, PlacedPad, Schematic, Side } from './types';

/** A board part goes by its reference, everything else by its id. */
export interface ElecHit {
  kind: 'label' | 'part' | 'wire' | 'via' | 'trace' | 'zone' | 'hole' | 'text';
  id: string;
  pad?: PlacedPad;
  /** Distance from a wire or trace. */
  d?: number;
  layer?: Side;
}

/** Where a route or a via can attach. `layer` is null for what lies on both. */
export interface BoardConnection {
  p: Vec2;
  net: string | null;
  layer: Side | null;
  kind: 'pad' | 'via' | 'tend' | 'tbody';
  pad?: BoardPad;
}

const square = ([x, y, r]: readonly [number, number, number]): Vec2[] => [
  [x - r, y - r],
  [x + r, y + r],
];
const padCorners = (pad: PlacedPad): Vec2[] => {
  const { x0, y0, x1, y1 } = padBox(pad);
  return [
    [x0, y0],
    [x1, y1],
  ];
};
const within = ([x, y]: Vec2, [x0, y0, x1, y1]: Box2) => x >= x0 && x <= x1 && y >= y0 && y <= y1;

/** The points that span a symbol, in its own coordinates. */
function symbolLocalPts({ symbol }: Device): Vec2[] {
  const { rects = [], lines = [], polys = [], circles = [], arcs = [], pins } = symbol;
  // biome-ignore format: two points each
  const points = [
    ...rects.flatMap(([x, y, w, h]): Vec2[] => [[x, y], [x + w, y + h]]),
    ...lines.flatMap(([x1, y1, x2, y2]): Vec2[] => [[x1, y1], [x2, y2]]),
    ...pins.flatMap(({ x, y, bx, by }): Vec2[] => [[x, y], [bx, by]]),
    ...[...circles, ...arcs].flatMap(square),
    ...polys.flat(),
  ];
  return points.length ? points : square([0, 0, 1]);
}

export const symbolBox = (device: Device): Box2 => boxOf(symbolLocalPts(device));

export function partBox(part: Placing & { dev: string }, grow = 0): Box2 {
  const device = deviceById(part.dev);
  return boxOf(
    device ? symbolLocalPts(device).map(p => partXform(part, p)) : square([part.x, part.y, 1]),
    grow,
  );
}

/** The length of a label's flag behind its point. */
export const flagLength = (label: NetLabel): number => 1.25 * label.net.length + 1.2;
export const flagSide = (label: NetLabel): number => (label.rot === 180 ? -1 : 1);

/** Labels before parts before wires. */
export function schHit(sch: Schematic, p: Vec2, k: number): ElecHit | null {
  const tol = 6 / k;
  const label = sch.labels.find(label => {
    const along = (p[0] - label.x) * flagSide(label);
    const onFlag = along >= 0 && along <= flagLength(label) + 1 && Math.abs(p[1] - label.y) < 1.2;
    return onFlag || dist(p, placeOf(label)) < 1.5 * tol;
  });
  if (label) return { kind: 'label', id: label.id };

  const part = sch.parts.findLast(part => within(p, partBox(part, 0.5)));
  if (part) return { kind: 'part', id: part.id };

  let wire: ElecHit | null = null;
  for (const { id, a, b } of sch.wires) {
    const d = pointSegDist(p, a, b);
    if (d < (wire?.d ?? tol)) wire = { kind: 'wire', id, d };
  }
  if (wire) return wire;

  const note = sch.texts.find(({ x, y, text, size }) =>
    within(p, [x, y, x + 0.6 * size * text.length, y + size]),
  );
  return note ? { kind: 'text', id: note.id } : null;
}

export function schPinAt(sch: Schematic, p: Vec2, tolerance = 1) {
  for (const part of sch.parts)
    for (const pin of partPins(part)) if (dist(p, pin.p) < tolerance) return { part, pin };
  return null;
}

const onDisc = (p: Vec2, disc: { x: number; y: number; d: number }, tol: number) =>
  dist(p, placeOf(disc)) < disc.d / 2 + 0.3 * tol;

/** Pads, vias, traces, part bodies, holes, texts, pours. Of the hidden layers only traces are spared. */
export function brdHit(brd: Board, p: Vec2, k: number, active: Side): ElecHit | null {
  const tol = 5 / k;
  for (const part of brd.parts.toReversed()) {
    const pad = partPads(part).find(pad => within(p, boxOf(padCorners(pad))));
    if (pad) return { kind: 'part', id: part.ref, pad };
  }
  const via = brd.vias.find(via => onDisc(p, via, tol));
  if (via) return { kind: 'via', id: via.id };

  let trace: ElecHit | null = null;
  for (const { id, a, b, w, layer } of brd.traces) {
    const d = pointSegDist(p, a, b);
    if (!brd.layers[layer] || d >= w / 2 + 0.5 * tol) continue;
    if (!trace || (layer === active && trace.layer !== active) || d < trace.d!)
      trace = { kind: 'trace', id, d, layer };
  }
  if (trace) return trace;

  const part = brd.parts.findLast(part => within(p, brdPartBox(part)));
  if (part) return { kind: 'part', id: part.ref };
  const hole = brd.holes.find(hole => onDisc(p, hole, tol));
  if (hole) return { kind: 'hole', id: hole.id };

  const text = brd.texts.find(({ x, y, text, size, layer }) => {
    // A text on the bottom is seen through the board and runs to the left.
    const along = (p[0] - x) * (layer === 'bottom' ? -1 : 1);
    return Math.abs(p[1] - y - size / 2) < size && along > -1 && along < text.length * size * 1.05 + 1;
  });
  if (text) return { kind: 'text', id: text.id };

  // Last, since a pour often covers the whole board.
  const zone = brd.zones.find(zone => pointInPoly(p, zone.pts));
  return zone ? { kind: 'zone', id: zone.id } : null;
}

export function brdConnAt(brd: Board, p: Vec2, k: number): BoardConnection | null {
  const tol = 4 / k;
  const pad = allPads(brd).find(pad => within(p, boxOf(padCorners(pad), 0.2 * tol)));
  if (pad)
    return {
      p: padCentre(pad),
      net: pad.net,
      layer: pad.layer === 'both' ? null : pad.layer,
      kind: 'pad',
      pad,
    };
  const via = brd.vias.find(via => onDisc(p, via, tol));
  if (via) return { p: placeOf(via), net: via.net, layer: null, kind: 'via' };

  for (const { a, b, w, net, layer } of brd.traces)
    for (const end of [a, b])
      if (dist(p, end) < w / 2 + 0.4 * tol) return { p: [...end], net, layer, kind: 'tend' };
  for (const { a, b, w, net, layer } of brd.traces)
    if (pointSegDist(p, a, b) < w / 2 + 0.2 * tol)
      return { p: onSegment(p, a, b), net, layer, kind: 'tbody' };
  return null;
}
