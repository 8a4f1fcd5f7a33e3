// The records of manufacturing. Lengths are millimetres of the model's frame (Z up), feeds mm/min,
// speeds rev/min, times minutes, angles degrees.
import type { Vec2, Vec3 } from '../../base/vec';
import type { PickFingerprint } from '../kernel/types';
import type { TriMesh } from '../meshops/mesh';
import type { Stations } from '../turning/profile';
import type { OpKind, PRINT_DEFAULTS } from './kinds';
import type { ToolKind } from './tool-kinds';

export interface Box {
  min: Vec3;
  max: Vec3;
}

/** Closed: the last point joins the first. */
export type Loop = Vec2[];
/** Outer boundaries run counter-clockwise, holes clockwise. */
export type Region = Loop[];

export interface CamTool {
  id: string;
  n: number;
  type: ToolKind;
  /** Also the kerf of a beam, the bore of a nozzle and the width of a blade. */
  dia: number;
  flutes: number;
  fluteLength: number;
  length: number;
  shank: number;
  rpm: number;
  feed: number;
  plunge: number;
  cornerR: number;
  tipAngle: number;
  taperAngle: number;
  desc: string;
  /** A person has typed `desc`, which then stays whatever becomes of the tool. */
  typed?: boolean;
  holder?: string;
  pitch?: number;
  pilot?: number;
  pierce?: number;
  power?: number;
  feedRev?: number;
  css?: number;
  maxRpm?: number;
}

export interface CamMachine {
  id: string;
  name: string;
  travel: Vec3;
  /** 0 where there is no spindle to cap. */
  rpm: number;
  post?: string;
  kind?: 'mill' | 'lathe' | 'printer' | 'cutter';
  axes?: number;
  rapid?: number;
  laserMax?: number;
}

export interface CamSetup {
  id: string;
  name: string;
  type: 'milling';
  /** Keys; none means every visible body. */
  bodies: string[];
  /** Pieces of the picked bodies that were there and not picked. Those that come apart later are machined too. */
  leftOut?: string[];
  stock: {
    mode: 'relative' | 'fixed';
    side: number;
    top: number;
    bottom: number;
    round: 0;
    fixed: Box | null;
    /** The bodies that the fixed box was last seen around, and the middle of their underside. */
    around?: { bodies: string; foot: Vec3 };
  };
  wcs: { point: string; flipX: boolean; flipY: boolean };
  ops: CamOperation[];
  program: { number: number; name: string; comment: string };
  /** The bodies, by their keys, and the stock that it was last seen with. */
  madeFor?: { names: Record<string, string>; box: Box };
  machine?: CamMachine;
}

// biome-ignore format: a list
export const OP_NUMBERS = [
  'rpm', 'feed', 'plunge', 'top', 'bottom', 'clearance', 'retractH', 'feedH', 'tolerance', 'stepover', 'stepdown',
  'stockToLeave', 'axialStock', 'rampAngle', 'angle', 'peckDepth', 'breakThrough', 'chamferWidth', 'tipOffset',
  'radialStep', 'overrun', 'turnClear', 'feedRev', 'css', 'maxRpm', 'pitch', 'passes', 'threadStart',
  'threadLength', 'position', 'depth', 'diameter', 'overtravel', 'approach', 'probeDepth', 'tol', 'spacing',
  'edgeMargin', 'nominal', 'leadOut', 'tabs', 'tabWidth', 'standoff', 'pierce', 'power', 'maxTilt', 'lead', 'slope',
  'minDia', 'maxDia', 'passStep', 'threadDia', 'threadDepthOff', 'threadDepth', 'boreStart',
] as const;

export type OpNumber = (typeof OP_NUMBERS)[number] | Exclude<keyof typeof PRINT_DEFAULTS, 'support'>;

/** A picked face is found again by its point. */
export interface FacePick {
  body: string;
  point: Vec3;
  /** By which the face is found again. */
  ref?: PickFingerprint;
}

export interface CamOperation extends Partial<Record<OpNumber, number | null>> {
  id: string;
  type: OpKind;
  name: string;
  tool: string;
  coolant: 'flood' | 'mist' | 'disabled';
  topRef: 'stock' | 'model' | 'value';
  bottomRef: 'model' | 'stock' | 'value';
  direction: 'climb' | 'conventional';
  multiDepth?: boolean;
  /** A switch for a contour, a length for a beam profile. */
  leadIn?: boolean | number;
  cycle?: string;
  spotAll?: boolean;
  /** What hole recognition left out of this operation: holes, or in older designs the keys of their groups. */
  skipHoles?: (LeftOutHole | string)[];
  insideOut?: boolean;
  handed?: string;
  sketch?: string;
  side?: string;
  spring?: boolean;
  shoulders?: boolean;
  /** False leaves out the pass along the outline after roughing on a lathe. */
  cleanup?: boolean;
  feature?: string;
  compensation?: string;
  preset?: string;
  support?: string;
  rampType?: string;
  retractPolicy?: string;
  bound?: string;
  finishPass?: boolean;
  /** Polylines to trace; only scripts give them. */
  curves?: number[][][];
  faceSel?: FacePick[];
  suppressed: boolean;
  error: string | null;
  dirty?: boolean;

  // What follows is never saved.
  /** All pieces of the picked faces. */
  faces: CamFace[] | null;
  /** Picks of which no piece was found. */
  lostPicks?: number;
  holes: RecognizedHole[] | null;
  /** The chosen sketch in the model's frame. */
  sketchCurves?: Vec3[][];
  toolpath: Toolpath | null;
  /** Stands for the shapes, stock and tool that it was last generated from. */
  basis?: string;
}

/** Rapid, plunge, cut, link. */
export type MoveKind = 'r' | 'p' | 'c' | 'l';

export interface ToolpathMove {
  k: MoveKind;
  x: number;
  y: number;
  z: number;
  /** The tool's axis, from its tip to the spindle. */
  i?: number;
  j?: number;
  k3?: number;
  /** Angle about the rotary axis, and distance from it. */
  a?: number;
  ry?: number;
  /** Seconds. */
  pierce?: number;
  probe?: boolean;
  expect?: Vec3;
  /** What the touched position is in the work system. */
  set?: { axis: 'X' | 'Y' | 'Z'; value: number };
  what?: string;
  id?: string;
  /** Filament fed since the print began. */
  e?: number;
  part?: PrintPart;
  thread?: boolean;
  pitch?: number;
}

export type CycleMode = 'G81' | 'G83' | 'G73' | 'G84' | 'G74' | 'G85';
export type CycleHole = Pick<RecognizedHole, 'x' | 'y' | 'top' | 'bottom' | 'through'>;

export interface LatheBlock {
  type: OpKind;
  cx: number;
  cy: number;
  zFront: number;
  feedRev: number;
  css: number;
  rStock: number;
  passes: number;
  at?: number;
  to?: number;
  grooves?: number;
  pitch?: number;
  depth?: number;
  major?: number;
  minor?: number;
  length?: number;
  transfer?: boolean;
  /** The radius of the tool's nose, where the path allows for it. */
  nose?: number;
}

/** The size is the touch `a` less the touch `b` along the model's axis, plus `add`. */
export interface ProbeSize {
  name: string;
  nominal: number;
  a: string;
  b: string;
  axis: 0 | 1;
  add: number;
}

export interface ProbeBlock {
  kind: 'wcs' | 'geom' | 'inspect';
  feature?: string;
  touches: number;
  measure?: { what: string; sizes: ProbeSize[]; tol: number };
  tol?: number;
  points?: Vec3[];
}

export type PrintPart = 'outer' | 'inner' | 'skin' | 'infill' | 'support' | 'brim';
export type PrintSettings = typeof PRINT_DEFAULTS;

export interface PrintLayer {
  /** Its top, and its thickness. */
  z: number;
  h?: number;
  /** Its moves are those from `from` up to, but without, `to`. */
  from: number;
  to: number;
  solid?: boolean;
  walls?: number;
  area?: number;
  empty?: boolean;
}

export interface PrintResult {
  layers: PrintLayer[];
  /** What is used up: a length, mm³ and grams. */
  filament: number;
  volume: number;
  grams: number;
  /** The lengths of all lines, of the ways between them, and of the supports. */
  cut: number;
  travel: number;
  supportLen: number;
  time: number;
  settings: PrintSettings;
}

export interface PrintBlock extends PrintResult {
  nozzle: number;
  /** The point of the model that lies on the middle of the bed. */
  zBed: number;
  cx: number;
  cy: number;
}

export interface Toolpath {
  moves: ToolpathMove[];
  length: number;
  time: number;
  ms?: number;
  tool?: string;
  cycle?: CycleHole[];
  cycleMode?: CycleMode;
  peck?: number;
  pitch?: number;
  holes?: number;
  edgeLength?: number;
  /** It breaks edges that the model leaves sharp. */
  breaksEdges?: boolean;
  engraveWidth?: number;
  slots?: number;
  skipped?: number;
  beam?: ToolKind;
  pierces?: number;
  cutLength?: number;
  kerf?: number;
  outlines?: number;
  multiAxis?: boolean;
  /** The path can be run, but does not do all that was asked. */
  warning?: string;
  /** The warnings that do not depend on the other operations. */
  made?: string;
  rotary?: { cy: number; cz: number; safe: number };
  lathe?: LatheBlock;
  probe?: ProbeBlock;
  print?: PrintBlock;
}

/** A face of a body as plain data. */
export interface CamFace {
  /** Its place in `facesOf(shape)`. */
  index: number;
  surface: 'plane' | 'cylinder' | 'cone' | 'torus' | 'other';
  box: Box;
  /** Its triangles in the body's mesh. */
  triangles: number[];
  /** Of a plane, out of the solid. */
  normal?: Vec3;
  /** Of a plane that looks up or down: its outline first, then its holes. */
  loops?: Region;
  /** Of a cylinder, a cone or a torus. */
  axis?: { o: Vec3; d: Vec3; r: number };
  /** Of a cylinder: by these it is known in a changed model. */
  names?: string[];
}

/** All that a strategy sees of a body; it can be handed to a worker. */
export interface CamBody {
  key: string;
  mesh: TriMesh;
  faces: CamFace[];
  box: Box;
  /** Equal for equal shapes. */
  signature: string;
  /** The name of a sheet that is not flat. */
  bent?: string;
  /** Those of the design on it. */
  threads?: ShaftThread[];
}

export interface ShaftThread {
  /** Where its wall was picked: it begins at the end that is nearer. */
  at: Vec3;
  pitch: number;
  /** 0 for that of the wall. */
  length: number;
  lefthand?: boolean;
}

export interface RecognizedHole {
  x: number;
  y: number;
  dia: number;
  top: number;
  bottom: number;
  /** From the face that it was drilled into, so with its countersink, chamfer or rounding. */
  depth?: number;
  /** No metal above or below it. */
  through: boolean;
  /** What lies under it. Lists that scripts give may leave it out, and so do holes that are not in the model. */
  end?: 'metal' | 'cavity' | 'open';
  /** Nothing stands above it. */
  reachable?: boolean;
  face?: CamFace;
  /** The lasting names of its wall. */
  names?: string[];
  /** Its group in operations that were stored before holes were followed across cavities. */
  oldKeys?: string[];
}

/** A hole as it was when it was left out; it is found again when the model has changed. */
export interface LeftOutHole {
  x: number;
  y: number;
  dia: number;
  names: string[];
  /** Its place among the holes on its axis, the narrowest first, and their number. */
  among: [place: number, count: number];
  /** Holes of its size and depth share it. */
  group: string;
  /** Another operation makes it, with a drill of this diameter, as long as that suits. */
  drill?: number;
}

/** Places along and across the slot are dot products with `u` and `h`. */
export interface DovetailSlot {
  u: Vec2;
  h: Vec2;
  /** Across: the bottom lines of its walls. */
  sA: number;
  sB: number;
  /** Along: its ends. */
  t0: number;
  t1: number;
  open0: boolean;
  open1: boolean;
  z0: number;
  z1: number;
  /** Its widths at the opening and at the floor. */
  top: number;
  bottom: number;
  depth: number;
  /** Between a wall and the floor. */
  angle: number;
}

export interface LatheProfile {
  /** None for a part that is not round. */
  P: Stations;
  cx: number;
  cy: number;
  round: boolean;
}

/** Point (i, j) stands at x0 + i·cell, y0 + j·cell and has index j·nx + i; minus infinity over nothing. */
export interface HeightField {
  H: Float32Array;
  nx: number;
  ny: number;
  cell: number;
  x0: number;
  y0: number;
}

export interface MachiningContext {
  /** Drilled where an earlier setup makes holes: those of this one may be there already. */
  setup: CamSetup & { isDrilled?: boolean };
  bodies: CamBody[];
  tools: CamTool[];
  /** That walls were modelled for, by the feature that made a wall or by its own name. */
  threads: Record<string, string>;
  modelBox: Box;
  stock: Box;
  heightField(cell: number): HeightField;
  /** Flat faces that look up, between the model's bottom and top. */
  pocketFaces(): CamFace[];
  /** Every round hole along Z, also those that no tool reaches from above. */
  holes(): RecognizedHole[];
  dovetails(): DovetailSlot[];
  /** About the upright axis through the middle of the bodies. */
  latheProfile(): LatheProfile;
  /** The united sections of the bodies. */
  slice(z: number): Region;
  /** Everything above a height as seen from above: no tool that reaches down there may enter it. */
  shadow(z: number): Region;
}
