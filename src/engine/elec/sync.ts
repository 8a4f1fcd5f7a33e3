// Keeps the board in step with the schematic: its parts, its nets, and the nets of its copper.
import { groupBy } from '../../base/maps';
import type { Vec2 } from '../../base/vec';
import { discShape, padShape, touching, traceShape } from './copper';
import { near, placeOf, snapPoint } from './geometry';
import { deviceById, footprintOf } from './library/registry';
import { extractNets, isAutomatic, pinKey } from './nets';
import { allPads } from './placement';
import type { Board, BoardNet, Schematic, Trace, Via } from './types';

const SLOT = 14;
const SLOTS_SEARCHED = 400;

/** Answers the references of the parts that are new on the board, and the number of nets. */
export function syncBoard(sch: Schematic, brd: Board): { added: string[]; nets: number } {
  const { nets } = extractNets(sch);
  const added = syncParts(sch, brd);
  const before = brd.nets ?? [];
  brd.nets = nets.map(({ name, pins }) => ({ name, pins: pins.map(({ ref, pin }) => [ref, pin]) }));
  brd.netOf = Object.fromEntries(nets.flatMap(net => net.pins.map(pin => [pinKey(pin), net.name])));
  handOverCopper(brd, before);
  return { added, nets: nets.length };
}

/** New parts are parked to the right of the board, in rows of four. */
function syncParts(sch: Schematic, brd: Board): string[] {
  const wanted = sch.parts.filter(part => footprintOf(part) && !deviceById(part.dev)!.supply);
  const refs = new Set(wanted.map(part => part.ref));
  brd.parts = brd.parts.filter(part => refs.has(part.ref));

  const slot = (i: number): Vec2 =>
    snapPoint([brd.w + 10 + (i % 4) * SLOT, brd.h - 6 - Math.floor(i / 4) * SLOT], brd.grid);
  const isTaken = (at: Vec2) => brd.parts.some(part => near(placeOf(part), at, SLOT / 2));
  const placed = new Map(brd.parts.map(part => [part.ref, part]));
  const added: string[] = [];
  let next = 0;
  for (const { ref, dev, fp, value } of wanted) {
    const old = placed.get(ref);
    if (old) {
      Object.assign(old, { dev, fp, value });
      continue;
    }
    while (next < SLOTS_SEARCHED && isTaken(slot(next))) next++;
    const [x, y] = slot(next++);
    brd.parts.push({ ref, x, y, rot: 0, side: 'top', dev, fp, value });
    placed.set(ref, brd.parts.at(-1)!);
    added.push(ref);
  }
  return added;
}

/**
 * Automatic names are dealt out afresh after every edit, so copper follows the pins of its net and not
 * the name. Traces and vias of a net without a successor go; a pour stays.
 */
function handOverCopper(brd: Board, before: BoardNet[]): void {
  const names = new Set(brd.nets!.map(net => net.name));
  const successors = new Map(before.map(old => [old.name, successorOf(old, brd.netOf!)]));
  const heirOf = (net: string): string | undefined =>
    successors.get(net) ?? (names.has(net) && !(isAutomatic(net) && successors.has(net)) ? net : undefined);

  const claimed = new Map(before.flatMap(old => claimsAfterSplit(brd, old)));
  const stays = (copper: Trace | Via) => {
    if (!copper.net) return true;
    copper.net = claimed.get(copper) ?? heirOf(copper.net) ?? null;
    return copper.net !== null;
  };
  brd.traces = brd.traces.filter(stays);
  brd.vias = brd.vias.filter(stays);
  for (const zone of brd.zones)
    if (zone.net) zone.net = heirOf(zone.net) ?? (isAutomatic(zone.net) ? null : zone.net);
}

/**
 * Where a net has fallen apart, copper that reaches the pads of only one new net goes to that one.
 * So a short made by mistake and taken out again leaves the routing as it was.
 */
function claimsAfterSplit(brd: Board, old: BoardNet): [Trace | Via, string][] {
  const pins = new Set(old.pins.map(([ref, pin]) => pinKey({ ref, pin })));
  if (new Set([...pins].map(pin => brd.netOf![pin])).size < 2) return [];
  const pads = allPads(brd).filter(({ ref, n }) => pins.has(pinKey({ ref, pin: n })));
  const copper = [...brd.traces, ...brd.vias].filter(({ net }) => net === old.name);
  const islands = touching([
    ...copper.map(piece =>
      'a' in piece
        ? { shape: traceShape(piece), layer: piece.layer }
        : { shape: discShape(piece), layer: 'both' as const },
    ),
    ...pads.map(pad => ({ shape: padShape(pad), layer: pad.layer })),
  ]);
  const padsOn = groupBy(pads, (_, i) => islands.root(copper.length + i));
  return copper.flatMap((piece, i) => {
    const [net, ...others] = new Set(padsOn.get(islands.root(i))?.map(pad => pad.net));
    return net && !others.length ? [[piece, net] as [Trace | Via, string]] : [];
  });
}

/** The new net with most of the old one's pins; of equal ones, that which kept a given name. */
function successorOf(old: BoardNet, netOf: Record<string, string>): string | undefined {
  const votes = new Map<string, number>();
  for (const [ref, pin] of old.pins) {
    const name = netOf[pinKey({ ref, pin })];
    if (name) votes.set(name, (votes.get(name) ?? (name === old.name && !isAutomatic(name) ? 0.5 : 0)) + 1);
  }
  return [...votes].sort((a, b) => b[1] - a[1])[0]?.[0];
}
