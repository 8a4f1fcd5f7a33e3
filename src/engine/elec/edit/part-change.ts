// Moves, turns or mirrors a part on the sheet. What was joined to it stays joined: wires, branches and labels
// that hang on it alone come along, and any other wire is led anew from where something else joins it.
import { Sets } from '../../../base/sets';
import type { Vec2 } from '../../../base/vec';
import { dist, sub } from '../../../base/vec2';
import { newId } from '../document';
import { near, placeOf, pointOnSeg, rotPt, roundPoint } from '../geometry';
import { deviceById } from '../library/registry';
import { type Islands, islandsOf, type Joint, ON_WIRE } from '../nets';
import { type Placing, partPins, partXform } from '../placement';
import type { NetLabel, PlacedPin, Schematic, SchematicPart, SchematicWire } from '../types';
import { type Piece, wireWay } from './wire-way';

export interface PartChange {
  placing: Partial<Placing>;
  /** A pin that is dropped on something joins it. Otherwise nothing that was apart is joined. */
  drops?: boolean;
}

/** Answers the changed sheet, or a sentence that says why the part cannot be changed so. */
export function changedPart(sch: Schematic, id: string, change: PartChange): Schematic | string {
  const before = islandsOf(sch);
  const coming = ownIslands(sch, before, id);
  for (;;) {
    const bench = new Bench(sch, before, id, coming);
    const refusal = bench.change(change);
    if (refusal) return refusal;
    const shorted = bench.shorted();
    if (!shorted.size) return bench.sheet();
    // What would hit something on its way stays where it is, and a wire is led to it.
    const left = [...shorted].filter(island => coming.delete(island));
    if (!left.length) return `There is no room for the wires of ${bench.part.ref} there`;
  }
}

/** What sits right on a pin goes where the pin goes, unless it sits on another part's pin as well. */
const rides = ({ pins }: Joint, id: string) => pins.length > 0 && pins.every(pin => pin.part === id);

/** The islands that no other part is on. */
function ownIslands(sch: Schematic, { joints, ofJoint, at }: Islands, id: string): Set<number> {
  const part = sch.parts.find(part => part.id === id)!;
  const own = new Set(partPins(part).map(pin => at(pin.p)!));
  for (const [i, joint] of joints.entries()) {
    const isHeld =
      joint.pins.some(pin => pin.part !== id) ||
      (!rides(joint, id) && joint.supplies.some(supply => supply.id !== id));
    if (isHeld) own.delete(ofJoint(i));
  }
  return own;
}

/** A copy of the sheet on which a part is changed. Islands are those of the sheet as it was. */
class Bench {
  readonly part: SchematicPart;
  private readonly others: SchematicPart[];
  private readonly labels: NetLabel[];
  /** Supply symbols and labels right on the pins. */
  private readonly riders = new Set<SchematicPart | NetLabel>();
  private wires: SchematicWire[];
  private readonly islandOf = new Map<SchematicWire, number>();
  /** Where each island has to be joined again; what moves is added when it has moved. */
  private readonly places = new Map<number, Vec2[]>();
  /** The pins and labels that stay. */
  private readonly fixed: { p: Vec2; island: number; name: string }[] = [];
  private readonly homes: number[];
  private readonly joined: Sets;
  private latest?: { sheet: Schematic; islands: Islands; wires: number };
  /** The ways of the wires that were taken away. */
  private readonly ways: Piece[] = [];

  constructor(
    private readonly sch: Schematic,
    private readonly before: Islands,
    id: string,
    private readonly coming: Set<number>,
  ) {
    this.part = { ...sch.parts.find(part => part.id === id)! };
    this.others = sch.parts.filter(part => part.id !== id).map(part => ({ ...part }));
    this.labels = sch.labels.map(label => ({ ...label }));
    this.wires = sch.wires.map(wire => ({ ...wire }));
    for (const [i, wire] of this.wires.entries()) this.islandOf.set(wire, before.ofWire(i));
    this.joined = new Sets(before.joints.length);
    this.homes = this.pins().map(pin => before.at(pin.p)!);
    const riding = new Set(
      before.joints
        .filter(joint => rides(joint, id))
        .flatMap(joint => [...joint.supplies, ...joint.labels])
        .map(item => item.id),
    );
    for (const item of [...this.others, ...this.labels]) if (riding.has(item.id)) this.riders.add(item);
    const keep = (p: Vec2, name: string) => {
      const island = before.at(p)!;
      this.fixed.push({ p, island, name });
      this.place(island, p);
    };
    for (const part of this.others)
      if (!this.riders.has(part))
        for (const pin of partPins(part))
          keep(
            pin.p,
            deviceById(part.dev)!.supply
              ? `the symbol ${part.value}`
              : `${part.ref} pin ${pin.name || pin.n}`,
          );
    for (const label of this.labels)
      if (!this.riders.has(label) && !coming.has(before.at(placeOf(label))!))
        keep(placeOf(label), `the label ${label.net}`);
  }

  private pins(): PlacedPin[] {
    return partPins(this.part);
  }

  private place(island: number, p: Vec2): void {
    const places = this.places.get(island);
    if (places) places.push(p);
    else this.places.set(island, [p]);
  }

  sheet(): Schematic {
    const { sch, part, others, labels } = this;
    // Nets are numbered in the order of their wires, so that has to stay.
    const first = new Map<number, number>();
    sch.wires.forEach((_, i) => {
      const island = this.before.ofWire(i);
      if (!first.has(island)) first.set(island, i);
    });
    const place = new Map(sch.wires.map((wire, i) => [wire.id, i]));
    const rank = (wire: SchematicWire) =>
      place.get(wire.id) ?? first.get(this.islandOf.get(wire)!) ?? Infinity;
    const wires = this.wires
      .map(wire => ({ wire, rank: rank(wire) }))
      .sort((a, b) => (a.rank === b.rank ? 0 : a.rank - b.rank))
      .map(({ wire }) => wire);
    const parts = new Map([part, ...others].map(part => [part.id, part]));
    return { ...sch, parts: sch.parts.map(part => parts.get(part.id)!), labels, wires };
  }

  /** Answers a sentence when there is no room. */
  change({ placing, drops }: PartChange): string | null {
    const { part, homes, coming } = this;
    const was = { ...part };
    const alone = homes.filter(home => !coming.has(home) && !this.places.has(home));
    const stubs = new Set(alone.filter(home => alone.indexOf(home) === alone.lastIndexOf(home)));
    // Wires between the part's own pins are led anew.
    this.wires = this.wires.filter(wire => {
      const home = this.islandOf.get(wire)!;
      return stubs.has(home) || !alone.includes(home);
    });
    for (const [i, { p }] of this.pins().entries())
      if (!coming.has(homes[i]) && !alone.includes(homes[i])) this.loosen(p);
    Object.assign(part, placing);
    this.bringAlong(was);

    const pins = this.pins();
    for (const [i, pin] of pins.entries()) {
      const refusal = drops ? this.drop(pin, homes[i]) : this.clear(pin, homes[i]);
      if (refusal) return refusal;
      this.place(homes[i], pin.p);
    }
    // A wire to nowhere stays where it is, as far as the pins leave any of it.
    for (const wire of this.wires) {
      const home = this.islandOf.get(wire)!;
      if (stubs.delete(home)) this.places.get(home)!.unshift(wire.b);
    }
    const together = new Map<number, Vec2[]>();
    for (const [island, places] of this.places) {
      const root = this.joined.root(island);
      together.set(root, [...(together.get(root) ?? []), ...places]);
    }
    for (const [island, places] of together)
      if (!this.join(island, places)) return `There is no room for the wires of ${part.ref} there`;
    return null;
  }

  /** The islands that are one although they were not. */
  shorted(): Set<number> {
    const after = this.drawn().islands;
    const owners = new Map<number, number>();
    const found = new Set<number>();
    for (const [island, places] of this.places)
      for (const p of places) {
        const now = after.at(p)!;
        const owner = owners.get(now) ?? island;
        owners.set(now, owner);
        if (this.joined.root(owner) !== this.joined.root(island)) found.add(owner).add(island);
      }
    return found;
  }

  // ---------- wires

  private endsAt(p: Vec2): { wire: SchematicWire; end: 'a' | 'b' }[] {
    return this.wires.flatMap(wire =>
      (['a', 'b'] as const).filter(end => near(wire[end], p)).map(end => ({ wire, end })),
    );
  }

  /** Takes the wire away that leads to `p` alone. */
  private loosen(p: Vec2): void {
    const ends = this.endsAt(p);
    const isHeld =
      this.fixed.some(other => near(other.p, p)) ||
      this.wires.some(wire => !near(wire.a, p) && !near(wire.b, p) && pointOnSeg(p, wire.a, wire.b, ON_WIRE));
    if (ends.length === 1 && !isHeld) this.takeBack(ends[0].wire, ends[0].end);
  }

  /** From its end back to the first place where something else joins. */
  private takeBack(wire: SchematicWire, end: 'a' | 'b'): void {
    const far = end === 'a' ? 'b' : 'a';
    const from = wire[end];
    const joints = [
      ...this.fixed.map(other => other.p),
      ...this.wires.flatMap(other => (other === wire ? [] : [other.a, other.b])),
    ].filter(p => !near(p, wire.a) && !near(p, wire.b) && pointOnSeg(p, wire.a, wire.b, ON_WIRE));
    const stop = joints.sort((p, q) => dist(p, from) - dist(q, from))[0];
    this.ways.push([from, stop ?? wire[far]]);
    if (stop) {
      wire[end] = [...stop];
      return;
    }
    this.wires = this.wires.filter(other => other !== wire);
    this.loosen(wire[far]);
  }

  private add(island: number, a: Vec2, b: Vec2): SchematicWire {
    const wire = { id: newId('w'), a: roundPoint(a), b: roundPoint(b), net: null };
    this.wires.push(wire);
    this.islandOf.set(wire, island);
    return wire;
  }

  /** False where the wire ends there anyway. */
  private split(wire: SchematicWire, p: Vec2): boolean {
    if (near(wire.a, p) || near(wire.b, p)) return false;
    this.add(this.islandOf.get(wire)!, p, wire.b);
    wire.b = roundPoint(p);
    return true;
  }

  private splitAt(p: Vec2): boolean {
    return this.wires.some(wire => pointOnSeg(p, wire.a, wire.b, ON_WIRE) && this.split(wire, p));
  }

  /** The sheet as it is now; after the change only new wires alter it. */
  private drawn() {
    const { sch, part, others, wires, labels } = this;
    if (this.latest?.wires !== wires.length) {
      const sheet = { ...sch, parts: [...others, part], wires, labels };
      this.latest = { sheet, islands: islandsOf(sheet), wires: wires.length };
    }
    return this.latest;
  }

  /** Leads wires until all the places hang together. */
  private join(island: number, places: Vec2[]): boolean {
    if (places.length < 2) return true;
    for (;;) {
      const { sheet, islands: now } = this.drawn();
      // The part's own pins come last, and a wire starts at a pin.
      const [from, ...rest] = places.toReversed().map(p => now.at(p)!);
      const to = new Set(rest.filter(other => other !== from));
      if (!to.size) return true;
      const corners = wireWay(sheet, now, new Set([from]), to, this.ways);
      if (!corners) return false;
      // Where the two cross already, an end joins them.
      if (corners.length === 1 && !this.splitAt(corners[0])) return false;
      for (let i = 1; i < corners.length; i++) this.add(island, corners[i - 1], corners[i]);
    }
  }

  // ---------- what the part meets in its new place

  private bringAlong(was: Placing): void {
    const { part, coming, before } = this;
    const turned = was.rot !== part.rot || was.mirror !== part.mirror;
    const follow = (p: Vec2): Vec2 =>
      roundPoint(partXform(part, rotPt(rotPt(sub(p, placeOf(was)), -was.rot), 0, was.mirror)));
    for (const wire of this.wires)
      if (coming.has(this.islandOf.get(wire)!)) Object.assign(wire, { a: follow(wire.a), b: follow(wire.b) });
    for (const supply of this.others)
      if (this.riders.has(supply)) {
        const [x, y] = follow(placeOf(supply));
        const rot = was.mirror === part.mirror ? supply.rot - was.rot : was.rot - supply.rot;
        Object.assign(supply, { x, y, rot: (rot + part.rot + 720) % 360 });
      }
    for (const label of this.labels) {
      const island = before.at(placeOf(label))!;
      if (!this.riders.has(label) && !coming.has(island)) continue;
      const [x, y] = follow(placeOf(label));
      Object.assign(label, { x, y });
      this.place(island, [x, y]);
      // The flag points away from the part.
      const pin = this.pins()[this.homes.indexOf(island)];
      const inwards = Math.abs(pin.p[0] - x) > 0.01 ? pin.p[0] - x : pin.b[0] - pin.p[0];
      if (turned) label.rot = inwards > 0.01 ? 180 : 0;
    }
  }

  private foreignWires(p: Vec2, home: number): SchematicWire[] {
    return this.wires.filter(
      wire =>
        this.islandOf.get(wire) !== home &&
        (near(wire.a, p) || near(wire.b, p) || pointOnSeg(p, wire.a, wire.b, ON_WIRE)),
    );
  }

  private drop({ p }: PlacedPin, home: number): null {
    for (const wire of this.foreignWires(p, home)) this.joined.join(home, this.islandOf.get(wire)!);
    for (const other of this.fixed) if (near(other.p, p)) this.joined.join(home, other.island);
    return null;
  }

  /** Takes foreign wires away from the pin's new place; they are led round it. */
  private clear({ p, n, name }: PlacedPin, home: number): string | null {
    const met = this.fixed.find(other => other.island !== home && near(other.p, p));
    if (met)
      return `${this.part.ref} has no room to turn: its pin ${name || n} would touch ${met.name}. Move one of them first`;
    while (this.foreignWires(p, home).some(wire => this.split(wire, p)));
    const foreign = this.foreignWires(p, home);
    for (const { wire, end } of this.endsAt(p))
      if (foreign.includes(wire) && this.wires.includes(wire)) this.takeBack(wire, end);
    return null;
  }
}
