// Small circuits for tests.
import type { Vec2 } from '../../base/vec';
import { addPart, addWire, newBoard, newDocument, newId } from './document';
import { deviceById } from './library/registry';
import { extractNets, pinKey } from './nets';
import { partPins } from './placement';
import type { Board, BoardPart, ElectronicsDocument, Schematic, Side } from './types';

/** Parts of these devices, one below the other. */
export function withParts(...devices: string[]): ElectronicsDocument {
  const doc = newDocument();
  // References are dealt in the order of `devices`, since each part is in the sheet before the
  // next asks for one. The third part is asked for at y -50.8.
  for (const [i, dev] of devices.entries()) addPart(doc.sch, dev, 0, -25.4 * i);
  return doc;
}

/**
 * `spec` is a reference and a pin number with a dot between, as in `R1.2`. A pin that the part
 * does not have throws here, so a misspelt test stops at once.
 */
export function pinAt(sch: Schematic, spec: string): Vec2 {
  const [ref, n] = spec.split('.');
  return partPins(sch.parts.find(part => part.ref === ref)!).find(pin => pin.n === n)!.p;
}

/**
 * Gives undefined when both pins snap to one grid point, because `drawWire` makes no wire without
 * length.
 */
export const join = (sch: Schematic, a: string, b: string) => addWire(sch, [pinAt(sch, a), pinAt(sch, b)])[0];

export function label(sch: Schematic, net: string, at: string | Vec2): void {
  const [x, y] = typeof at === 'string' ? pinAt(sch, at) : at;
  sch.labels.push({ id: newId('l'), net, x, y, rot: 0 });
}

export const netsOf = (sch: Schematic) =>
  extractNets(sch).nets.map(net => [net.name, ...net.pins.map(pinKey)].join(' '));

type Placed = [ref: string, dev: string, x: number, y: number, more?: Partial<BoardPart>];

/**
 * `more` is spread last and so wins over the defaults. `nets` is not filled in; a test of
 * `handOverCopper` has to set it.
 */
export function boardWith(parts: Placed[], netOf: Record<string, string> = {}): Board {
  const placed = parts.map(
    ([ref, dev, x, y, more]): BoardPart => ({
      ref,
      dev,
      x,
      y,
      rot: 0,
      side: 'top',
      fp: deviceById(dev)!.fp,
      value: '',
      ...more,
    }),
  );
  return { ...newBoard(), parts: placed, netOf };
}

export function trace(brd: Board, net: string | null, a: Vec2, b: Vec2, layer: Side = 'top', w = 0.3): void {
  brd.traces.push({ id: newId('t'), net, layer, a, b, w });
}
