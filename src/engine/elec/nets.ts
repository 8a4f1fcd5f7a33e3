// The nets of a schematic: what wires, touching pins, labels and supply symbols join.
import { boxOf } from '../../base/box2';
import { groupBy } from '../../base/maps';
import { nameKey } from '../../base/names';
import { Sets } from '../../base/sets';
import type { Vec2 } from '../../base/vec';
import { forMeetingBoxes, placeOf, pointOnSeg } from './geometry';
import { deviceById } from './library/registry';
import { partXform } from './placement';
import type { NetLabel, Schematic, SchematicPart } from './types';

export interface NetPin {
  ref: string;
  pin: string;
  name: string;
  /** The id of the schematic part. */
  part: string;
}

export interface Net {
  name: string;
  /** All that supplies and labels call it; empty for an automatic name. */
  names: string[];
  /** Without those of supply symbols. */
  pins: NetPin[];
  wires: string[];
  labels: string[];
  supplies: string[];
  points: Vec2[];
}

export interface NetExtraction {
  nets: Net[];
  junctions: Vec2[];
}

/** How far beside a wire a point still lies on it. */
export const ON_WIRE = 0.05;

export const isAutomatic = (name: string): boolean => name.startsWith('N$');
export const pinKey = (pin: { ref: string; pin: string }): string => `${pin.ref}.${pin.pin}`;

/** A place where something connects. */
export interface Joint {
  p: Vec2;
  wires: string[];
  pins: NetPin[];
  supplies: SchematicPart[];
  labels: NetLabel[];
  /** How many wires run through it without ending. */
  passing: number;
}

/** What hangs together on the sheet, whatever it is called: each joint and each wire with its island. */
export interface Islands {
  joints: Joint[];
  ofJoint(index: number): number;
  ofWire(index: number): number;
  /** Of the joint at this place; undefined where nothing ends. */
  at(p: Vec2): number | undefined;
}

export function islandsOf(sch: Schematic): Islands {
  const { points, wireEnds, known } = connectionPoints(sch);
  const sets = new Sets(points.length);
  for (const [a, b] of wireEnds) sets.join(a, b);

  const boxes = [...points.map(({ p }) => boxOf([p])), ...sch.wires.map(({ a, b }) => boxOf([a, b]))];
  forMeetingBoxes(boxes, 2 * ON_WIRE, (i, j) => {
    if (i >= points.length || j < points.length) return;
    const { a, b } = sch.wires[j - points.length];
    const ends = wireEnds[j - points.length];
    if (ends.includes(i) || !pointOnSeg(points[i].p, a, b, ON_WIRE)) return;
    points[i].passing++;
    sets.join(i, ends[0]);
  });
  return {
    joints: points,
    ofJoint: i => sets.root(i),
    ofWire: i => sets.root(wireEnds[i][0]),
    at(p) {
      const index = known.get(placeKey(p));
      return index === undefined ? undefined : sets.root(index);
    },
  };
}

export function extractNets(sch: Schematic): NetExtraction {
  const { joints, ofJoint } = islandsOf(sch);
  const age = new Map([...sch.parts, ...sch.labels].map((item, i) => [item, i]));
  const nets = mergedByName(
    grouped(joints, ofJoint)
      .map(points => netOf(points, age))
      .filter(isNet),
  );
  numberUnnamed(nets);
  const dotted = joints.filter(at => at.wires.length + at.pins.length + at.supplies.length + at.passing >= 3);
  return { nets, junctions: dotted.map(at => at.p) };
}

const placeKey = ([x, y]: Vec2) => `${Math.round(x * 1000)},${Math.round(y * 1000)}`;

function connectionPoints(sch: Schematic) {
  const points: Joint[] = [];
  const known = new Map<string, number>();
  const indexAt = (p: Vec2) => {
    const key = placeKey(p);
    if (!known.has(key)) {
      known.set(key, points.length);
      points.push({ p, wires: [], pins: [], supplies: [], labels: [], passing: 0 });
    }
    return known.get(key)!;
  };

  const wireEnds = sch.wires.map(wire => {
    const ends = [indexAt(wire.a), indexAt(wire.b)];
    for (const end of ends) points[end].wires.push(wire.id);
    return ends;
  });
  for (const part of sch.parts) {
    const device = deviceById(part.dev);
    for (const pin of device?.symbol.pins ?? []) {
      const point = points[indexAt(partXform(part, placeOf(pin)))];
      if (device!.supply) point.supplies.push(part);
      else point.pins.push({ ref: part.ref, pin: pin.n, name: pin.name, part: part.id });
    }
  }
  for (const label of sch.labels) points[indexAt(placeOf(label))].labels.push(label);
  return { points, wireEnds, known };
}

/** In the order of each set's first member. */
const grouped = <T>(items: T[], setOf: (index: number) => number): T[][] => [
  ...groupBy(items, (_, i) => setOf(i)).values(),
];

/** The oldest supply or label names the net, so that the way its wires run does not matter. */
function netOf(points: Joint[], age: Map<SchematicPart | NetLabel, number>): Net {
  const byAge = (a: SchematicPart | NetLabel, b: SchematicPart | NetLabel) => age.get(a)! - age.get(b)!;
  const supplies = points.flatMap(at => at.supplies).sort(byAge);
  const labels = points.flatMap(at => at.labels).sort(byAge);
  const names = [...new Set([...supplies.map(part => part.value), ...labels.map(label => label.net)])].filter(
    Boolean,
  );
  return {
    name: names[0] ?? '',
    names,
    pins: points.flatMap(at => at.pins),
    wires: [...new Set(points.flatMap(at => at.wires))],
    labels: labels.map(label => label.id),
    supplies: supplies.map(part => part.ref),
    points: points.map(at => at.p),
  };
}

/** A pin or a supply symbol by itself is no net. */
const isNet = ({ wires, labels, pins, supplies }: Net) =>
  wires.length || labels.length || pins.length > (supplies.length ? 0 : 1);

/** Groups that share a name are one net, also by way of a third that carries both their names. */
function mergedByName(groups: Net[]): Net[] {
  const sets = new Sets(groups.length);
  const owners = new Map<string, number>();
  groups.forEach(({ names }, i) => {
    for (const name of names) {
      sets.join(i, owners.get(name) ?? i);
      owners.set(name, i);
    }
  });
  return grouped(groups, i => sets.root(i)).map(same =>
    same.length === 1
      ? same[0]
      : {
          name: same[0].name,
          names: [...new Set(same.flatMap(net => net.names))],
          pins: same.flatMap(net => net.pins),
          wires: same.flatMap(net => net.wires),
          labels: same.flatMap(net => net.labels),
          supplies: same.flatMap(net => net.supplies),
          points: same.flatMap(net => net.points),
        },
  );
}

/** By reference, the pins of each part that something is joined to, with their places. */
export function joinedPins(sch: Schematic): Map<string, string> {
  const count = ({ wires, pins, supplies, labels, passing }: Joint) =>
    wires.length + pins.length + supplies.length + labels.length + passing;
  const joined = islandsOf(sch).joints.filter(joint => count(joint) > 1);
  const pins = joined.flatMap(({ p, pins }) => pins.map(({ ref, pin }) => [ref, `${pin} at ${placeKey(p)}`]));
  const byPart = groupBy(pins.sort(), ([ref]) => ref);
  return new Map([...byPart].map(([ref, own]) => [ref, own.join()]));
}

/** The nets of before that a change of the sheet has made one, by their names. */
export function joinedNets(before: Schematic, after: Schematic): string[][] {
  const old = new Map(extractNets(before).nets.flatMap(net => net.pins.map(pin => [pinKey(pin), net.name])));
  return extractNets(after)
    .nets.map(({ pins }) => [...new Set(pins.flatMap(pin => old.get(pinKey(pin)) ?? []))].sort())
    .filter(names => names.length > 1);
}

/** Names of different nets that a reader takes for one, although nothing joins them. */
export function alikeNames(nets: { names: string[] }[]): string[][] {
  const uses = nets.flatMap((net, i) => net.names.map(name => ({ name, net: i })));
  return [...groupBy(uses, ({ name }) => nameKey(name)).values()]
    .filter(alike => new Set(alike.map(({ net }) => net)).size > 1)
    .map(alike => [...new Set(alike.map(({ name }) => name))]);
}

export const alikeText = (names: string[]): string =>
  `Nets ${names.join(' and ')} differ only in capitals or blanks: nothing joins them on the board`;

/** A number that a label has taken is passed over: two nets of one name would be one on the board. */
function numberUnnamed(nets: Net[]): void {
  const taken = new Set(nets.flatMap(net => net.names));
  let n = 0;
  for (const net of nets) while (!net.name) if (!taken.has(`N$${++n}`)) net.name = `N$${n}`;
}
