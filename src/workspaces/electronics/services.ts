// What scripts do to the circuit. It need not be on show. Numbers are checked here: they go into the design as they are.
import { bodyName } from '../../app/document/names';
import { scriptChanges } from '../../app/script-services';
import { A } from '../../app/state';
import type { Vec2 } from '../../base/vec';
import { listInWords } from '../../base/words';
import { addPart, addWire, newDocument, newId, type PartOptions } from '../../engine/elec/document';
import { drc } from '../../engine/elec/drc';
import {
  addVia,
  awaitedNet,
  ripup,
  setOutline,
  setRectangle,
  tracesAlong,
} from '../../engine/elec/edit/board';
import { connection, drawConnection, nameAtPin } from '../../engine/elec/edit/wires';
import { erc } from '../../engine/elec/erc';
import { netlist } from '../../engine/elec/fab/lists';
import { roundPoint } from '../../engine/elec/geometry';
import { DEVICES, deviceById } from '../../engine/elec/library/registry';
import { extractNets } from '../../engine/elec/nets';
import { partPins } from '../../engine/elec/placement';
import { ratsnest } from '../../engine/elec/ratsnest';
import { syncBoard } from '../../engine/elec/sync';
import type { Board, DesignRules, PlacedPin, Side } from '../../engine/elec/types';
import { toast } from '../../ui/messages';
import { routeForScript } from './autoroute';
import { elecRefresh, ui } from './edits';
import { gerbersForScript, writeBom } from './outputs';
import { pushBoard } from './push';
import { simulateForScript, spiceText } from './simulation/circuit';
import { type ElecTab, elecTab } from './state';
import { elecSwitchTab } from './tab';

declare module '../../app/script-services' {
  interface ScriptServices {
    elec: typeof elec;
  }
}

type Given<Names extends string> = Partial<Record<Names, unknown>>;

function number(value: unknown, what: string): number {
  const n = typeof value === 'string' && value.trim() ? Number(value) : value;
  if (typeof n !== 'number' || !Number.isFinite(n)) throw new Error(`${what} must be a number`);
  return n;
}

/** `otherwise` stands in for nothing and for 0. */
function size<T extends number | undefined>(value: unknown, what: string, otherwise: T): number | T {
  const n = number(value ?? 0, what);
  if (n < 0) throw new Error(`${what} cannot be negative`);
  return n || otherwise;
}

const point = (x: unknown, y: unknown): Vec2 => [number(x, 'x'), number(y, 'y')];

function pointsOf(list: unknown, least = 0): Vec2[] {
  if (!Array.isArray(list)) throw new Error('Give the points as a list of [x, y]');
  if (list.length < least) throw new Error(`Give at least ${least} points`);
  return list.map(p => point(p?.[0], p?.[1]));
}

function sideOf(value: unknown, otherwise: Side): Side {
  if (value && value !== 'top' && value !== 'bottom')
    throw new Error(`A side is "top" or "bottom", not ${value}`);
  return (value as Side) || otherwise;
}

const netOf = (name: unknown) => (name == null || name === '' ? null : String(name));

function boardNet(name: unknown): string | null {
  const net = netOf(name);
  sync();
  const remark = net && awaitedNet(A.elec.brd, net);
  if (remark) toast(remark, 'err');
  return net;
}

const textOf = (value: unknown) => (value == null ? null : String(value));

let isBehind = false;

/** Brings the board up to the schematic. */
function sync(): void {
  isBehind = false;
  syncBoard(A.elec.sch, A.elec.brd);
}

/** For whoever is about to look at the board. */
function board(): Board {
  if (isBehind) sync();
  return A.elec.brd;
}

/** Once for many calls: when one of them looks at the board, or the script pauses. */
function syncSoon(): void {
  if (isBehind) return;
  isBehind = true;
  setTimeout(() => {
    if (!isBehind) return;
    sync();
    ui.render();
  });
}

/** Reports a change, also one that failed half way. */
function changing<T>(change: () => T): T {
  scriptChanges();
  ui.snapshot();
  try {
    return change();
  } finally {
    elecRefresh();
  }
}

const syncing = <T>(change: () => T): T =>
  changing(() => {
    try {
      return change();
    } finally {
      syncSoon();
    }
  });

/** What each named net is called. */
const namesOfNets = () =>
  extractNets(A.elec.sch)
    .nets.map(net => net.names)
    .filter(names => names.length);

/** Nobody sees how a script's wires run, so it hears of named nets that they have made one. */
const wiring = <T>(change: () => T): T =>
  syncing(() => {
    const before = namesOfNets();
    const made = change();
    for (const names of namesOfNets())
      if (!before.some(old => names.every(name => old.includes(name))) && names.length > 1)
        toast(`${listInWords(names)} are one net now`, 'err');
    return made;
  });

function pinPos(spec: string): PlacedPin {
  const [ref, ...rest] = String(spec).split('.');
  const name = rest.join('.');
  const part = A.elec.sch.parts.find(part => part.ref === ref);
  if (!part) throw new Error(`No part ${ref}`);
  const pins = partPins(part);
  const pin = pins.find(pin => pin.n === name) ?? pins.find(pin => name && pin.name === name);
  if (!pin) throw new Error(`${ref} has no pin ${name} (${pins.map(pin => pin.n).join(', ')})`);
  return pin;
}

const TABS = new Map<unknown, ElecTab>([
  ['board', '2D PCB'],
  ['pcb', '2D PCB'],
  ['2D PCB', '2D PCB'],
  ['3d', '3D PCB'],
  ['3D PCB', '3D PCB'],
]);

const onSchematic = {
  devices: () =>
    DEVICES.map(({ id, name, cat, value, symbol, footprints, fp }) => ({
      id,
      name,
      category: cat,
      value,
      pins: symbol.pins.map(pin => pin.n),
      footprints: footprints.map(footprint => footprint.id),
      default: fp,
    })),

  part(dev: string, x: unknown, y: unknown, given: Given<keyof PartOptions> = {}): string {
    const [ref, value, fp] = [given.ref, given.value, given.fp].map(textOf);
    if (ref && A.elec.sch.parts.some(part => part.ref === ref)) throw new Error(`${ref} already exists`);
    const packages = deviceById(dev)?.footprints.map(footprint => footprint.id);
    if (!packages) throw new Error(`Unknown device ${dev} — see elecDevices()`);
    if (fp && !packages.includes(fp)) throw new Error(`${dev} has no package ${fp} (${packages.join(', ')})`);
    const options = { ref, value, fp, rot: number(given.rot ?? 0, 'rot'), mirror: !!given.mirror };
    const at = point(x, y);
    return wiring(() => addPart(A.elec.sch, dev, ...at, options).ref);
  },

  pinPos,

  wire(points: unknown): number {
    const line = pointsOf(points);
    return wiring(() => addWire(A.elec.sch, line).length);
  },

  connect(a: string, b: string, { bend }: Given<'bend'> = {}): true {
    if (a === b) throw new Error(`${a} is one pin: a wire needs two`);
    const line = connection(A.elec.sch, pinPos(a).p, pinPos(b).p, !!bend);
    if (!line) throw new Error(`There is no room for a wire from ${a} to ${b}`);
    if (line.length) wiring(() => drawConnection(A.elec.sch, line));
    return true;
  },

  /** A stub with a label on each pin. */
  net(name: unknown, pins: string[]): string {
    const net = netOf(name);
    if (!net) throw new Error('A net needs a name');
    // A net that changes on the way moves no pin.
    const at = [pins].flat().map(pinPos);
    wiring(() => {
      for (const pin of at) nameAtPin(A.elec.sch, pin, net);
    });
    return net;
  },

  nets: () => netlist(A.elec.sch),
  simulate: simulateForScript,
  spice: spiceText,
  bom: writeBom,
  erc: () => erc(A.elec.sch).map(({ kind, text }) => ({ kind, text })),
};

const onBoard = {
  board(
    given: Given<'outline' | 'width' | 'height' | 'corner' | 'thickness' | 'grid' | keyof DesignRules> = {},
  ) {
    // Changed on a copy, so that a refused option leaves the board as it was.
    const brd = { ...A.elec.brd, rules: { ...A.elec.brd.rules } };
    if (given.outline) setOutline(brd, pointsOf(given.outline, 3));
    else
      setRectangle(
        brd,
        size(given.width, 'width', brd.w),
        size(given.height, 'height', brd.h),
        size(given.corner, 'corner', 0),
      );
    if (given.thickness) brd.thickness = size(given.thickness, 'thickness', brd.thickness);
    for (const rule of ['clearance', 'traceWidth', 'minWidth', 'viaD', 'viaDrill'] as const)
      brd.rules[rule] = size(given[rule] ?? brd.rules[rule], rule, 0);
    brd.grid = size(given.grid, 'grid', brd.grid);
    const most = Math.min(brd.w, brd.h) / 2;
    const isCut = !given.outline && Number(given.corner ?? 0) > most;
    syncing(() => Object.assign(A.elec.brd, brd));
    return {
      w: brd.w,
      h: brd.h,
      rules: { ...brd.rules },
      ...(isCut && { warning: `The corners have a radius of ${most} mm: the board has no room for more` }),
    };
  },

  place(ref: string, atX: unknown, atY: unknown, given: Given<'rot' | 'side'> = {}) {
    sync();
    const part = A.elec.brd.parts.find(part => part.ref === ref);
    if (!part) throw new Error(`No board part ${ref} (supplies have no footprint)`);
    const [x, y] = point(atX, atY);
    const placed = {
      ref,
      x,
      y,
      rot: number(given.rot ?? part.rot, 'rot'),
      side: sideOf(given.side, part.side),
    };
    changing(() => Object.assign(part, placed));
    return placed;
  },

  route(net: unknown, points: unknown, { layer, width }: Given<'layer' | 'width'> = {}): number {
    const { brd } = A.elec;
    const traces = tracesAlong(
      pointsOf(points),
      boardNet(net),
      sideOf(layer, 'top'),
      size(width, 'width', brd.rules.traceWidth),
    );
    changing(() => brd.traces.push(...traces));
    return traces.length;
  },

  via(x: unknown, y: unknown, net: unknown, given: Given<'diameter' | 'drill'> = {}): true {
    const [at, on, d, drill] = [
      point(x, y),
      boardNet(net),
      size(given.diameter, 'diameter', undefined),
      size(given.drill, 'drill', undefined),
    ];
    if (d && drill && drill >= d) throw new Error('The drill has to be smaller than the diameter of the via');
    changing(() => addVia(A.elec.brd, at, on, d, drill));
    return true;
  },

  polygon(net: unknown, points: unknown, given: Given<'layer' | 'clearance'> = {}): string {
    const zone = {
      id: newId('z'),
      net: boardNet(net),
      layer: sideOf(given.layer, 'bottom'),
      pts: pointsOf(points, 3),
      clearance: size(given.clearance, 'clearance', undefined),
    };
    changing(() => A.elec.brd.zones.push(zone));
    return zone.id;
  },

  hole(x: unknown, y: unknown, d?: unknown): true {
    const hole = { id: newId('h'), x: number(x, 'x'), y: number(y, 'y'), d: size(d, 'd', 3.2) };
    changing(() => A.elec.brd.holes.push(hole));
    return true;
  },

  text(words: unknown, x: unknown, y: unknown, given: Given<'size' | 'layer' | 'rot'> = {}): true {
    const text = {
      id: newId('x'),
      text: String(words),
      x: number(x, 'x'),
      y: number(y, 'y'),
      size: size(given.size, 'size', 1.5),
      layer: sideOf(given.layer, 'top'),
      rot: number(given.rot ?? 0, 'rot'),
    };
    changing(() => A.elec.brd.texts.push(text));
    return true;
  },

  autoroute(given: Given<'grid' | 'width' | 'viaCost' | 'clear'> = {}) {
    const [pitch, width, viaCost] = (['grid', 'width', 'viaCost'] as const).map(key =>
      size(given[key], key, undefined),
    );
    scriptChanges();
    ui.snapshot();
    return routeForScript({ pitch, width, viaCost }, !given.clear);
  },

  gerbers(path?: string | null) {
    board();
    return gerbersForScript(path);
  },

  ripup(net?: unknown): true {
    const only = boardNet(net) ?? undefined;
    changing(() => ripup(A.elec.brd, only));
    return true;
  },

  drc: () => drc(board()).map(issue => ({ ...issue, at: roundPoint(issue.at) })),

  stats() {
    const brd = board();
    return {
      parts: brd.parts.length,
      nets: brd.nets?.length ?? 0,
      traces: brd.traces.length,
      vias: brd.vias.length,
      polygons: brd.zones.length,
      unrouted: ratsnest(brd).unrouted,
      board: [brd.w, brd.h],
    };
  },

  push3d() {
    scriptChanges();
    const { id } = pushBoard(false);
    return { feature: id, bodies: A.result.bodies.filter(body => body.comp === id).map(bodyName) };
  },
};

export const elec = {
  ...onSchematic,
  ...onBoard,

  open(tab?: string): ElecTab {
    scriptChanges();
    if (!elecSwitchTab(TABS.get(tab) ?? 'SCHEMATIC')) throw new Error('Finish the sketch or form first');
    return elecTab();
  },

  clear(): true {
    scriptChanges();
    ui.letGo();
    ui.issues = [];
    syncing(() => (A.elec = newDocument()));
    return true;
  },
};
