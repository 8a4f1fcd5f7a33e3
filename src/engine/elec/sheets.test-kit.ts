// Random schematics, and their nets worked out by walking over the drawing.
import { dice } from '../../base/dice.test-kit';
import type { Vec2 } from '../../base/vec';
import { dist } from '../../base/vec2';
import { addPart, addWire, newId, newSchematic } from './document';
import { wireWay } from './edit/wire-way';
import { pointSegDist } from './geometry';
import { deviceById } from './library/registry';
import { islandsOf } from './nets';
import { partPins } from './placement';
import type { Schematic } from './types';

type Item = { points: Vec2[]; names: string[]; pins: string[]; on(p: Vec2): boolean };

/** Each net as its sorted pins; a net of one pin counts when it has a name. */
export function drawnNets(sch: Schematic): string[] {
  const items: Item[] = [
    ...sch.wires.map(({ a, b }) => ({
      points: [a, b],
      names: [],
      pins: [],
      on: (p: Vec2) => pointSegDist(p, a, b) < 0.04,
    })),
    ...sch.labels.map(({ x, y, net }) => spot([x, y], [net], [])),
    ...sch.parts.flatMap(part =>
      partPins(part).map(pin =>
        deviceById(part.dev)!.supply
          ? spot(pin.p, [part.value], [])
          : spot(pin.p, [], [`${part.ref}.${pin.n}`]),
      ),
    ),
  ];
  const nets: string[] = [];
  const seen = new Set<Item>();
  for (const first of items) {
    if (seen.has(first)) continue;
    const net = new Set([first]);
    for (const item of net)
      for (const other of items) {
        const meets = item.points.some(p => other.on(p)) || other.points.some(p => item.on(p));
        if (meets || item.names.some(name => other.names.includes(name))) net.add(other);
      }
    for (const item of net) seen.add(item);
    const pins = [...net].flatMap(item => item.pins).sort();
    if (pins.length > 1 || (pins.length && [...net].some(item => item.names.length)))
      nets.push(pins.join(' '));
  }
  return nets.sort();
}

const spot = (at: Vec2, names: string[], pins: string[]): Item => ({
  points: [at],
  names,
  pins,
  on: p => dist(p, at) < 0.001,
});

const DEVICES = ['R', 'R', 'C', 'LED', 'NPN', 'POT', 'IC8', 'HDR4', 'HDR2', 'VREG', 'SW'] as const;
const STEP = 2.54;

/** Parts in rows, wired at random: from pin to pin, to the middle of wires, by labels and by supply symbols. */
export function randomSheet(seed: number, count = 8): Schematic {
  const { below, pick } = dice(seed);
  const sch = newSchematic();
  const room = [9, 10, 12][below(3)];
  for (let k = 0; k < count; k++)
    addPart(sch, pick(DEVICES), (k % 4) * room * STEP + below(2) * STEP, -Math.floor(k / 4) * room * STEP, {
      rot: 90 * below(4),
      mirror: !below(3),
    });
  const pins = sch.parts.flatMap(partPins);
  for (let k = 0; k < count * 1.6; k++) {
    const [from, to] = [pick(pins).p, pick(pins).p];
    const kind = below(8);
    if (kind === 0) addPart(sch, pick(['GND', '+5V']), ...from);
    else if (kind === 1)
      sch.labels.push({ id: newId('l'), net: pick(['IN', 'OUT']), x: from[0], y: from[1], rot: 0 });
    else {
      const islands = islandsOf(sch);
      const [a, b] = [islands.at(from)!, islands.at(to)!];
      const way = a === b ? null : wireWay(sch, islands, new Set([a]), new Set([b]));
      if (way) addWire(sch, way);
      // A label in the middle of a wire.
      const wire = kind === 2 && way ? sch.wires.at(-1) : null;
      if (wire) sch.labels.push({ id: newId('l'), net: `L${k}`, x: wire.a[0], y: wire.a[1], rot: 0 });
    }
  }
  return sch;
}
