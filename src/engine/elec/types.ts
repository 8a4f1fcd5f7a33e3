// The records of a circuit: schematic, two-layer board and devices.
// Millimetres, Y up, angles in degrees counter-clockwise. A pin is addressed as "REF.PIN".
import type { Vec2 } from '../../base/vec';

export interface ElectronicsDocument {
  sch: Schematic;
  brd: Board;
  /** The imported devices that the schematic used when it was last saved. */
  lib?: Device[];
  sim?: Partial<StoredSimulation>;
}

/** The settings of the circuit simulation, as they were typed. */
export interface StoredSimulation {
  type: 'op' | 'tran' | 'ac';
  tstop: string;
  tstep: string;
  start: 'op' | 'zero';
  fstart: string;
  fstop: string;
  points: number;
  vcc: number | string;
  closed: Record<string, boolean>;
  pot: Record<string, number>;
  probes: string[] | null;
}

export interface Schematic {
  parts: SchematicPart[];
  wires: SchematicWire[];
  labels: NetLabel[];
  texts: SchematicText[];
  sheet: { w: number; h: number };
}

export interface SchematicPart {
  id: string;
  dev: string;
  ref: string;
  value: string;
  fp: string | null;
  x: number;
  y: number;
  rot: number;
  /** About the symbol's own vertical axis, before the rotation. */
  mirror: boolean;
}

export interface SchematicWire {
  id: string;
  a: Vec2;
  b: Vec2;
  /** A name given when it was made; nets are not named by it. */
  net: string | null;
}

export interface NetLabel {
  id: string;
  net: string;
  x: number;
  y: number;
  /** 180 when the flag points to the left. */
  rot: number;
}

export interface SchematicText {
  id: string;
  text: string;
  x: number;
  y: number;
  size: number;
}

export type Side = 'top' | 'bottom';

export interface DesignRules {
  clearance: number;
  traceWidth: number;
  viaD: number;
  viaDrill: number;
  minWidth: number;
}

// biome-ignore format: copper, then the rest
export type LayerSwitch =
  | Side | 'pads' | 'vias' | 'zones'
  | 'unrouted' | 'tplace' | 'bplace' | 'dimension' | 'tnames' | 'tvalues' | 'tstop';

export interface Board {
  w: number;
  h: number;
  /** With fewer than three points the board spans (0, 0) to (w, h). */
  outline: Vec2[] | null;
  parts: BoardPart[];
  traces: Trace[];
  vias: Via[];
  zones: CopperZone[];
  holes: BoardHole[];
  texts: BoardText[];
  grid: number;
  rules: DesignRules;
  layers: Record<LayerSwitch, boolean>;
  /** These two are written by `syncBoard`. */
  nets?: BoardNet[];
  netOf?: Record<string, string>;
  /** 1.6 when absent. */
  thickness?: number;
  corner?: number;
  /** False opens the solder mask over the vias. */
  tentVias?: boolean;
}

export interface BoardPart {
  ref: string;
  x: number;
  y: number;
  rot: number;
  /** A part on the bottom is mirrored before the rotation. */
  side: Side;
  dev: string;
  fp: string | null;
  value: string;
}

/** Copper that touches no pad keeps the pins of its net while that is one with another. */
interface Homed {
  home?: string[];
}

export interface Trace extends Homed {
  id: string;
  net: string | null;
  layer: Side;
  a: Vec2;
  b: Vec2;
  w: number;
}

export interface Via extends Homed {
  id: string;
  net: string | null;
  x: number;
  y: number;
  d: number;
  drill: number;
}

export interface CopperZone extends Homed {
  id: string;
  net: string | null;
  layer: Side;
  pts: Vec2[];
  /** The board's rule when absent. */
  clearance?: number;
}

/** Not plated. */
export interface BoardHole {
  id: string;
  x: number;
  y: number;
  d: number;
}

export interface BoardText {
  id: string;
  text: string;
  x: number;
  y: number;
  size: number;
  layer: Side;
  rot: number;
}

export interface BoardNet {
  name: string;
  pins: [ref: string, pin: string][];
}

export interface Device {
  id: string;
  name: string;
  prefix: string;
  cat: string;
  value: string;
  symbol: DeviceSymbol;
  footprints: Footprint[];
  fp: string | null;
  /** The net at its one pin is named after the part's value. */
  supply?: boolean;
  /** For the simulation only. */
  virtual?: boolean;
  imported?: boolean;
  description?: string;
  datasheet?: string;
  notes?: string[];
}

export type Line = [x1: number, y1: number, x2: number, y2: number];
export type Circle = [cx: number, cy: number, r: number];

export interface DeviceSymbol {
  rects?: [x: number, y: number, w: number, h: number][];
  lines?: Line[];
  polys?: Vec2[][];
  circles?: Circle[];
  /** Upper half circles. */
  arcs?: Circle[];
  texts?: [x: number, y: number, text: string, size?: number][];
  pins: SymbolPin[];
}

/** Wires attach at (x, y); the pin meets the body at (bx, by). */
export interface SymbolPin {
  n: string;
  name: string;
  x: number;
  y: number;
  bx: number;
  by: number;
  type?: string;
  hidden?: boolean;
}

export interface Footprint {
  id: string;
  name: string;
  pads: Pad[];
  silk?: Line[];
  /** Kinds: "down", "to92", "left", "right"; any other is a whole circle. */
  arcs?: [cx: number, cy: number, r: number, kind?: string][];
  circles?: Circle[];
  dots?: Circle[];
  body3d: Body3d | null;
  model?: string;
  notes?: string[];
}

export type PadShape = 'rect' | 'round' | 'oval';

export interface Pad {
  /** The number of its pin; empty for a plain hole. */
  n: string;
  x: number;
  y: number;
  w: number;
  h: number;
  shape: PadShape;
  drill?: number;
  /** The centre of its hole, where that is not the pad's own. */
  hole?: Vec2;
  smd?: boolean;
  rot?: number;
}

/** A block, an upright cylinder or one lying along x; `dz` is its gap above the board. */
export type Body3d = { kind: 'box' | 'cyl' | 'cylx' } & Partial<
  Record<'w' | 'h' | 'z' | 'd' | 'len' | 'dz' | 'ox' | 'oy', number>
>;

/** `p` is where wires attach on the sheet, `b` the end at the body. */
export interface PlacedPin extends SymbolPin {
  p: Vec2;
  b: Vec2;
}

export interface PlacedPad extends Pad {
  cx: number;
  cy: number;
  /** On the board, as the pad's centre `cx`, `cy`. */
  hole: Vec2;
  rot: number;
  layer: Side | 'both';
  ref: string;
}

export interface BoardPad extends PlacedPad {
  net: string | null;
}

export interface ElecIssue {
  kind: 'error' | 'warning';
  text: string;
  at: Vec2;
}
