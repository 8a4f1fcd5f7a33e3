// The controls project as it is saved.
import type { MachinePart } from '../machine/parts';
import type { HmiWidget } from './screens/widgets';

export type { HmiWidget };

export interface ControlProject {
  name: string;
  /** Instruction boxes, or a wiring schematic. */
  style: 'plc' | 'nema';
  railL: string;
  railR: string;
  voltage: string;
  drawingNo: string;
  company: string;
  drawnBy: string;
  /** In the order of the scan, the tree and printing. */
  sheets: ControlSheet[];
  ioScheme?: string;
  /**
   * Names such as P_101 that are tags of their own beside a P-101, because an older version kept them apart.
   * Absent in a project that has not been looked at yet.
   */
  apart?: string[];
  /** By tag: the inputs and outputs that are numbers. No device could carry their addresses. */
  addresses?: Record<string, string>;
  /** The Data Types & Variables text. */
  dataText?: string;
  trend?: string[];
  scores?: Record<string, { stars: number; passed: number; total: number }>;
  /** Inputs of the live link that are wired normally closed. */
  linkInv?: Record<string, boolean>;
  /** By tag: the markers of the program sheet that the user has said is in the controller. */
  linkMarkers?: Record<string, string>;
  /** Volts, for the meter; 120 when absent. */
  controlV?: number;
  catalog?: CatalogPart[];
  partsByTag?: Record<string, string>;
  /** Oldest first. */
  revisions?: DrawingRevision[];
  /** Most voltage drop of a motor feeder, in per cent. */
  vdMax?: number;
  heatOpts?: HeatOptions;
}

export interface DrawingRevision {
  rev: string;
  date: string;
  desc: string;
  by: string;
}

/** Temperatures are in °C, whatever `units` shows. */
export interface HeatOptions {
  ambient: number;
  maxInside: number;
  material: string;
  mount: string;
  depthIn: number;
  units: string;
}

/** Figures are text once they have been typed. */
export interface CatalogPart {
  id: string;
  kind: string;
  mfr: string;
  pn: string;
  desc: string;
  w: number | string;
  h: number | string;
  watts?: number | string;
  price: number | string;
  /** Part number and size still have to be checked with the supplier. */
  verify: boolean;
}

/** A number, or a tag reference. */
export type Operand = number | string;

export interface LadderDevice {
  /** A key of TYPES. */
  type: string;
  tag: string;
  desc?: string;
  addr?: string;
  color?: string;
  /** Milliseconds, a count, a number of steps or a length. */
  preset?: number;
  a?: Operand;
  b?: Operand;
  low?: Operand;
  high?: Operand;
  dest?: Operand;
  inMin?: Operand;
  inMax?: Operand;
  outMin?: Operand;
  outMax?: Operand;
  pv?: Operand;
  sp?: Operand;
  kp?: Operand;
  ki?: Operand;
  kd?: Operand;
  routine?: string;
  label?: string;
  expr?: string;
  pos?: 'L' | 'C' | 'R';
  reset?: string;
}

/** A vertical wire from boundary `b` of row `r` to the row below. */
export interface Link {
  r: number;
  b: number;
}

export interface Grid {
  rows: number;
  /** By "row:column", in the order placed. */
  cells: Record<string, LadderDevice>;
  links: Link[];
}

interface Named {
  id: string;
  name: string;
}

interface GridSheet extends Named, Grid {
  /** Line number of row 0. */
  start: number;
}

interface Scheduled extends GridSheet {
  /** Runs only when called. */
  routine?: boolean;
  /** Milliseconds between the runs of a timed task. */
  period?: number;
}

export interface LadderSheet extends Scheduled {
  kind?: 'ladder';
  comments?: Record<number, string>;
  notes?: string;
}
export interface StSheet extends Scheduled {
  kind: 'st';
  code: string;
}

export interface FbdBlock {
  id: string;
  /** A key of BLOCKS. */
  type: string;
  x: number;
  y: number;
  tag?: string;
  value?: string;
  /** Number of inputs, where it can be chosen. */
  n?: number;
  /** What an input takes when nothing is wired to it. */
  def?: Record<number, number>;
  /** The negated inputs. */
  neg?: number[];
}

/** From output `o` of block `a` to input `i` of block `b`. */
export interface FbdWire {
  id: string;
  a: string;
  o: number;
  b: string;
  i: number;
}
export interface FbdSheet extends Scheduled {
  kind: 'fbd';
  blocks: FbdBlock[];
  wires: FbdWire[];
}

/** Without `to` it leads to the next step. */
export interface SfcTransition {
  cond: string;
  to?: string;
}
export interface SfcStep extends Named {
  action: string;
  trans: SfcTransition[];
}
export interface SfcSheet extends Scheduled {
  kind: 'sfc';
  steps: SfcStep[];
}

export interface HmiSheet extends GridSheet {
  kind: 'hmi';
  w: number;
  h: number;
  bg: string;
  widgets: HmiWidget[];
}

export interface MachineSheet extends GridSheet {
  kind: 'machine';
  parts: MachinePart[];
  task: string;
  preset?: string;
}

/** An empty tag means that the device is not there. */
export interface Motor {
  id: string;
  tag: string;
  desc: string;
  hp: number;
  volts: number;
  fla: number | null;
  disc: string;
  /** "fuse", "breaker" or "none". */
  prot: string;
  fuseTag: string;
  fuseSize: string | number;
  /** The drive's tag when `vfd` is set. */
  starter: string;
  ol: string;
  vfd?: boolean;
  wire: string;
  /** "single" when absent, "rev" or "twospeed". */
  kind?: string;
  /** Reverse, or high speed. */
  starter2?: string;
  runFt?: number | '';
}
export interface ControlTransformer {
  on: boolean;
  tag: string;
  va: number;
  pri: string;
  sec: string;
}
export interface PowerSheet extends Named {
  kind: 'power';
  supply: string;
  motors: Motor[];
  xfmr: ControlTransformer;
}
export interface IoSheet extends Named {
  kind: 'io';
}
export interface LayoutSheet extends Named {
  kind: 'layout';
  /** "auto" when absent, the key of an enclosure, or "custom" with `encW` and `encH` in millimetres. */
  enc?: string;
  encW?: number;
  encH?: number;
  /** Where parts were dragged to, in millimetres on the back panel. */
  place?: Record<string, { x: number; y: number }>;
}
export interface CoverSheet extends Named {
  kind: 'cover';
}

export type ProgramSheet = LadderSheet | StSheet | FbdSheet | SfcSheet;
export type ControlSheet =
  ProgramSheet | HmiSheet | MachineSheet | PowerSheet | IoSheet | LayoutSheet | CoverSheet;
export type SheetKind = NonNullable<ControlSheet['kind']>;

/** A mistake of one block or step. */
export interface Problem {
  id: string;
  msg: string;
}
