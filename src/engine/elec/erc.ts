// The electrical rule check of a schematic.
import type { Vec2 } from '../../base/vec';
import { placeOf } from './geometry';
import { deviceById, footprintOf } from './library/registry';
import { alikeNames, alikeText, extractNets, islandsOf, type Net, pinKey } from './nets';
import { partPins } from './placement';
import type { ElecIssue, Footprint, Schematic, SchematicPart } from './types';

const warning = (text: string, at: Vec2): ElecIssue => ({ kind: 'warning', text, at });
const error = (text: string, at: Vec2): ElecIssue => ({ kind: 'error', text, at });

export function erc(sch: Schematic): ElecIssue[] {
  const { nets } = extractNets(sch);
  const parts = sch.parts.filter(part => !deviceById(part.dev)?.supply);
  return [
    ...openPins(parts, nets),
    ...nets.flatMap(loneNet),
    ...doubles(parts),
    ...nets.flatMap(shortedSupplies),
    ...alikeNames(nets).map(names =>
      error(alikeText(names), nets.findLast(net => net.names.includes(names.at(-1)!))!.points[0]),
    ),
    ...parts.flatMap(part => bridged(part, nets)),
    ...parts.flatMap(exchangedLegs),
    ...looseLabels(sch),
  ];
}

function openPins(parts: SchematicPart[], nets: Net[]): ElecIssue[] {
  const connected = new Set(nets.flatMap(net => net.pins.map(pinKey)));
  return parts.flatMap(part =>
    partPins(part)
      .filter(pin => !connected.has(`${part.ref}.${pin.n}`))
      .map(pin => warning(`${part.ref} pin ${pin.name || pin.n} is not connected`, pin.p)),
  );
}

/**
 * Pins without a net on the board that were surely meant to have one: a wire only crosses another there, or a part with
 * two pins is joined by one. A chip may have any number of open pins.
 */
export function forgottenPins(sch: Schematic): string[] {
  const { nets } = extractNets(sch);
  const isLoose = ({ pins, names }: Net) => pins.length === 1 && !names.length;
  const joined = new Set(nets.filter(net => !isLoose(net)).flatMap(net => net.pins.map(pinKey)));
  const wired = new Set(nets.filter(isLoose).flatMap(net => net.pins.map(pinKey)));
  return sch.parts.filter(footprintOf).flatMap(part => {
    const pins = deviceById(part.dev)!.symbol.pins.map(pin => pinKey({ ref: part.ref, pin: pin.n }));
    const isHalf = pins.length === 2 && pins.some(pin => joined.has(pin));
    return pins.filter(pin => wired.has(pin) || (isHalf && !joined.has(pin)));
  });
}

function loneNet({ name, pins, wires, supplies, points }: Net): ElecIssue[] {
  if (pins.length === 1 && !supplies.length)
    return [warning(`Net ${name} has only one pin (${pinKey(pins[0])})`, points[0])];
  return !pins.length && wires.length ? [warning(`Net ${name} has wires but no pins`, points[0])] : [];
}

function doubles(parts: SchematicPart[]): ElecIssue[] {
  const seen = new Set<string>();
  return parts.flatMap(part => {
    const isDouble = seen.has(part.ref);
    seen.add(part.ref);
    return isDouble ? [error(`Duplicate reference ${part.ref}`, placeOf(part))] : [];
  });
}

const shortedSupplies = ({ names, supplies, points }: Net): ElecIssue[] =>
  supplies.length && names.length > 1
    ? [error(`Supplies ${names.join(' and ')} are shorted together`, points[0])]
    : [];

/** A warning only: a link over the traces of a single-sided board is meant to be so. */
function bridged(part: SchematicPart, nets: Net[]): ElecIssue[] {
  const device = deviceById(part.dev);
  const numbers = new Set(device?.symbol.pins.map(pin => pin.n));
  if (!device || device.cat === 'Connector' || numbers.size < 2) return [];
  const net = nets.find(net => net.pins.some(pin => pin.part === part.id));
  const own = new Set(net?.pins.filter(pin => pin.part === part.id).map(pin => pin.pin));
  return own.size === numbers.size
    ? [warning(`${part.ref} is bridged: all its pins are on ${net!.name}`, placeOf(part))]
    : [];
}

const TRANSISTORS = ['NPN', 'PNP'];

/** Parts whose legs are known by their type, seen from the front. Those of SOT-23 are B-E-C and G-S-D. */
const LEGS: [devices: string[], type: RegExp, legs: string][] = [
  [TRANSISTORS, /^\s*(BC8|MMBT)\d/i, 'B-E-C'],
  [TRANSISTORS, /^\s*BC\d/i, 'C-B-E'],
  [TRANSISTORS, /^\s*(2N[2-5]|PN|MPS)\d/i, 'E-B-C'],
  [TRANSISTORS, /^\s*TIP\d/i, 'B-C-E'],
  [TRANSISTORS, /^\s*BD(13|14|4|6)\d/i, 'E-C-B'],
  [['NMOS'], /2N7002|BSS138|AO34|SI23|IRLML/i, 'G-S-D'],
  [['NMOS'], /2N7000/i, 'S-G-D'],
  [['NMOS'], /BS170/i, 'D-G-S'],
  [['VREG'], /(?<!\d)78L\d\d/i, 'OUT-GND-IN'],
  [['VREG'], /(?<!\d)(317|1117|108[3-6])(?!\d)|LM3(38|50)/i, 'ADJ-OUT-IN'],
  [['VREG'], /(?<!\d)(79\D{0,2}\d\d|337)(?!\d)/, 'GND-IN-OUT'],
  [['VREG'], /(?<!\d)78\D{0,2}\d\d(?!\d)/, 'IN-GND-OUT'],
];

function exchangedLegs(part: SchematicPart): ElecIssue[] {
  const legs = LEGS.find(([devices, type]) => devices.includes(part.dev) && type.test(part.value))?.[2];
  const chosen = footprintOf(part);
  // Most types are also sold in a surface package, with legs in its order.
  if (!legs || !chosen?.pads.every(pad => pad.drill)) return [];
  const order = legs.replace('ADJ', 'GND');
  const orderOf = ({ pads }: Footprint) => pads.map(pad => pad.n).join('-');
  if (orderOf(chosen) === order) return [];
  const right = deviceById(part.dev)!.footprints.find(footprint => orderOf(footprint) === order);
  const cure = right
    ? `Choose the package ${right.name}`
    : 'None of its packages has that order, so import the part';
  const text = `${part.ref} (${part.value}) has its legs in the order ${legs}, its pads are ${orderOf(chosen)}. ${cure}`;
  return [error(text, placeOf(part))];
}

const looseLabels = (sch: Schematic): ElecIssue[] =>
  islandsOf(sch)
    .joints.filter(
      ({ wires, pins, supplies, passing }) => !(wires.length + pins.length + supplies.length + passing),
    )
    .flatMap(({ labels }) =>
      labels.map(label => warning(`Label ${label.net} is on no wire`, placeOf(label))),
    );
