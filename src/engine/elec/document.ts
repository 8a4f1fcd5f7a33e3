// New documents, and the records that go into a schematic.
import { random36 } from '../../base/ids';
import type { Vec2 } from '../../base/vec';
import { near, SCHEMATIC_GRID, snapPoint } from './geometry';
import { deviceById } from './library/registry';
import type { Board, ElectronicsDocument, Schematic, SchematicPart, SchematicWire } from './types';

/** Part, wire, label, text, trace, via, zone or hole. */
export const newId = (kind: 'p' | 'w' | 'l' | 'x' | 't' | 'v' | 'z' | 'h'): string => kind + random36(6);

export const newSchematic = (): Schematic => ({
  parts: [],
  wires: [],
  labels: [],
  texts: [],
  sheet: { w: 297, h: 210 },
});

/**
 * Each call builds its own arrays and objects, so a board can be changed in place without touching
 * another. `netOf` and `nets` are absent until they are set elsewhere.
 */
export const newBoard = (): Board => ({
  w: 60,
  h: 40,
  outline: null,
  parts: [],
  traces: [],
  vias: [],
  zones: [],
  holes: [],
  texts: [],
  grid: 0.635,
  rules: { clearance: 0.25, traceWidth: 0.3, viaD: 0.8, viaDrill: 0.4, minWidth: 0.15 },
  layers: {
    top: true,
    bottom: true,
    pads: true,
    vias: true,
    unrouted: true,
    tplace: true,
    bplace: true,
    dimension: true,
    tnames: true,
    tvalues: false,
    tstop: false,
    zones: true,
  },
});

export const newDocument = (): ElectronicsDocument => ({ sch: newSchematic(), brd: newBoard() });

/** The lowest free reference; supply symbols of one kind share theirs. */
export function nextRef(sch: Schematic, dev: string): string {
  const device = deviceById(dev);
  // `addPart` does not get here with an unknown device, as it throws first.
  if (!device) return 'X1';
  if (device.supply) return device.value;
  const taken = new Set(sch.parts.map(part => part.ref));
  // Gaps are filled again: with R1 and R3 taken, the next resistor of prefix R becomes R2.
  let n = 1;
  while (taken.has(device.prefix + n)) n++;
  return device.prefix + n;
}

export interface PartOptions {
  ref?: string | null;
  value?: string | null;
  fp?: string | null;
  rot?: number | null;
  mirror?: boolean | null;
}

export function addPart(
  sch: Schematic,
  dev: string,
  x: number,
  y: number,
  options: PartOptions = {},
): SchematicPart {
  const device = deviceById(dev);
  if (!device) throw new Error(`Unknown device ${dev}`);
  const at = snapPoint([x, y], SCHEMATIC_GRID);
  // An empty `ref` or `fp` falls back to the default, while an empty `value` is kept, since `??`
  // gives way to null and undefined alone. The reference is worked out before the push, so the
  // part does not count itself.
  const part: SchematicPart = {
    id: newId('p'),
    dev,
    ref: options.ref || nextRef(sch, dev),
    value: options.value ?? device.value,
    fp: options.fp || device.fp,
    x: at[0],
    y: at[1],
    rot: options.rot || 0,
    mirror: !!options.mirror,
  };
  sch.parts.push(part);
  return part;
}

/** One wire for each piece of the line that has a length. */
export function drawWire(sch: Schematic, points: Vec2[], net: string | null = null): SchematicWire[] {
  // Dropping the first point shifts the index by one, so `points[i]` is the point before `b`.
  // Three points make two wires at most; one point or none makes no wire.
  const made = points.slice(1).flatMap((b, i): SchematicWire[] => {
    const a = points[i];
    // The ends are copied, so two wires that meet at a corner do not share one array, and moving
    // an end in place leaves the neighbour and the caller's points alone.
    return near(a, b) ? [] : [{ id: newId('w'), a: [...a], b: [...b], net }];
  });
  sch.wires.push(...made);
  // These are the records in the sheet themselves, not copies; a change to them changes the
  // schematic.
  return made;
}

/** The same on the grid. */
export const addWire = (sch: Schematic, points: Vec2[], options: { net?: string | null } = {}) =>
  drawWire(
    sch,
    points.map(p => snapPoint(p, SCHEMATIC_GRID)),
    options.net,
  );
