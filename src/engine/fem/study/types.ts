// A study as the design file holds it, and its results, which are never saved.
import type { Vec3 } from '../../../base/vec';
import type { PickFingerprint } from '../../kernel/types';
import type { BucklingSolution } from '../buckling';
import type { FatigueOptions, FatigueSolution } from '../fatigue';
import type { VoxelMesh } from '../mesh/voxelize';
import type { ModeShape } from '../modal';
import type { ReactionField, StrainField, StressField } from '../stress';

export const STUDY_TYPES = {
  static: 'Static Stress',
  modal: 'Modal Frequencies',
  thermal: 'Thermal',
  thermalstress: 'Thermal Stress',
  buckling: 'Structural Buckling',
  nonlinear: 'Nonlinear Static Stress',
  fatigue: 'Fatigue',
  event: 'Drop Test',
  shape: 'Shape Optimization',
  generative: 'Generative Design',
  cooling: 'Electronics Cooling',
  molding: 'Injection Molding',
};
export type StudyType = keyof typeof STUDY_TYPES;

export const LOAD_NAMES = {
  force: 'Force',
  pressure: 'Pressure',
  temp: 'Temperature',
  heat: 'Heat',
  convection: 'Convection',
  internal: 'Internal Heat',
  gate: 'Injection Location',
};
export type LoadType = keyof typeof LOAD_NAMES;

export const DIRECTIONS = ['-Z', '+Z', '-Y', '+Y', '-X', '+X'];
export const STANDARD_GRAVITY = 9806.65;
export const MESH_SIZES = ['coarse', 'medium', 'fine'] as const;
export type MeshSize = (typeof MESH_SIZES)[number];

/** A picked face. Its id lasts no longer than the shape, so it is found again by where it lies. */
export interface StudyFace {
  kind: 'face';
  body: string | null;
  faceId: null;
  /** Where it was picked. */
  point: Vec3;
  normal?: Vec3;
  planar?: boolean;
  center?: Vec3;
  /** A point well within it with the normal there; its place among the body's faces, and their number. */
  mark?: { at: Vec3; normal: Vec3; index: number; of: number };
  /** By which it is found again. */
  ref?: PickFingerprint;
  /** Of an injection location: by which the spot is, and whether that has gone. */
  seat?: PickFingerprint;
  lost?: true;
}

export interface StudyItem {
  id: string;
  name: string;
  faces: StudyFace[];
  suppressed?: boolean;
}

export interface StudyConstraint extends StudyItem {
  /** "frictionless", "prescribed"; all else is fixed. */
  type: string;
  /** Held unless false. */
  ux?: boolean;
  uy?: boolean;
  uz?: boolean;
  /** Frictionless: what is held is the way that its faces look, wherever they turn. */
  turns?: boolean;
  /** mm */
  dx?: number;
  dy?: number;
  dz?: number;
}

export interface StudyLoad extends StudyItem {
  type: LoadType;
  dirMode?: 'normal' | 'vector';
  vx?: number;
  vy?: number;
  vz?: number;
  /** N in all, MPa, °C, W in all, or W for each part. */
  mag: number;
  flip?: boolean;
  /** W/(m²·°C) to air at `tamb`. */
  h?: number;
  tamb?: number;
  /** The highest temperature that a heat source stands; 0 for any. */
  tmax?: number;
}

export interface StudyContact {
  a: string;
  b: string;
  na: string;
  nb: string;
  type: 'bonded';
}

export const DEFAULT_OPTIONS = {
  tref: 20,
  etPct: 1,
  loading: 'reversed',
  R: 0,
  surface: 'machined',
  cycles: 1_000_000,
  height: 1000,
  dropDir: '-Z',
  targetPct: 40,
  minSize: 0,
  symX: false,
  symY: false,
  symZ: false,
  ambient: 25,
  coolMode: 'natural',
  airSpeed: 2,
  radiation: true,
  emissivity: 0.85,
  plastic: 'ABS',
  fillTime: 0,
  meltT: 0,
  moldT: 0,
  maxP: 100,
  pull: 'Z',
};
export type StudyOptions = typeof DEFAULT_OPTIONS & FatigueOptions;

/** Types of study add their own fields by merging into this, and into `StudyResults`. */
export interface SimulationStudy {
  id: string;
  name: string;
  type: StudyType;
  /** In place of the bodies' own. */
  material: string | null;
  constraints: StudyConstraint[];
  loads: StudyLoad[];
  /** `g` in mm/s². */
  gravity: { on: boolean; dir: string; g: number };
  meshRes: MeshSize;
  opts?: Partial<StudyOptions>;
  contacts?: StudyContact[];
  modes?: number;
  results: StudyResults | null;
}

/** How results are shown. */
export interface ResultView {
  field: string;
  comp: string;
  scale: 'adjusted' | 'actual' | 'none' | number;
  mode?: number;
  isoLevel?: number;
  isoOff?: boolean;
  legendMin?: number | null;
  legendMax?: number | null;
  showMesh?: boolean;
  showMinMax?: boolean;
  /** Points of the undeformed part. */
  probes?: { p: Vec3 }[];
  slice?: { ax: number; t: number } | null;
}

export type MouldingField = 'fill' | 'conf' | 'pdrop' | 'thick' | 'weld' | 'sink' | 'frozen' | 'shear';

/** What a solve answers. Fields have a value for each node, unless their types say otherwise. */
export interface Solved
  extends ResultView,
    Partial<StressField>,
    Partial<Record<MouldingField, Float64Array>> {
  mesh: VoxelMesh;
  mat: { name: string };
  /** The closing message, given the seconds in place of "{s}". */
  message: string;
  /** Why the figures are less than they seem; said with the message and kept in the legend. */
  warnings?: string[];
  /** The part does not meet a limit; the message is shown as an error. */
  failed?: boolean;
  /** For the results row of the browser. */
  label?: string;
  /** kg */
  mass?: number;
  iterations?: number;
  residual?: number;
  converged?: boolean;
  floating?: number;
  u?: Float64Array | null;
  sf?: Float64Array;
  minSF?: number;
  strain?: StrainField;
  reaction?: ReactionField;
  reactionsPer?: { name: string; fx: number; fy: number; fz: number; mag: number }[];
  fatigue?: FatigueSolution;
  modes?: ModeShape[];
  buckling?: BucklingSolution;
  T?: Float64Array;
  flux?: Float64Array;
  minT?: number;
  maxT?: number;
  maxFlux?: number;
  plastic?: Float64Array;
  maxPlastic?: number;
  yieldedElems?: number;
  drop?: { speed: number; contact: number | null; peak: number; rebound: number };
  /** How much a shape needs each node, from 0 to 1. */
  crit?: Float64Array;
  contactP?: Float64Array;
  contactInfo?: { pairs: number; nodes: number; peak: number };
}

export interface StudyResults extends Solved {
  ms: number;
  solvedAt: number;
  /** The keys of the bodies that were meshed. */
  bodies: string[];
  /** A signature of each body of the model as it was solved. */
  model: Map<string, string>;
}

export const active = <T extends StudyItem>(items: T[]): T[] => items.filter(item => !item.suppressed);

/** What is missing, or of the wrong kind, takes its default. */
export function optionsOf({ opts }: Pick<SimulationStudy, 'opts'>): StudyOptions {
  const all: Record<string, unknown> = { ...opts };
  for (const [key, usual] of Object.entries(DEFAULT_OPTIONS))
    if (typeof all[key] !== typeof usual || Number.isNaN(all[key])) all[key] = usual;
  return all as unknown as StudyOptions;
}
