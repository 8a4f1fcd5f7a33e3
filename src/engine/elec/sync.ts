// Keeps the board in step with the schematic: its parts, its nets, and the nets of its copper.
import { boxOf } from '../../base/box2';
import type { Vec2 } from '../../base/vec';
import { handOverCopper } from './copper-nets';
import { near, placeOf, snapPoint } from './geometry';
import { deviceById, footprintOf } from './library/registry';
import { extractNets, pinKey } from './nets';
import { boardOutline } from './placement';
import type { Board, Schematic } from './types';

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

  const [, , right, top] = boxOf(boardOutline(brd));
  const slot = (i: number): Vec2 =>
    snapPoint([right + 10 + (i % 4) * SLOT, top - 6 - Math.floor(i / 4) * SLOT], brd.grid);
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
