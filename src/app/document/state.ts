// The slice of the state that is the design itself and how its window shows it.
import type { FeatureRecord, RegenResult } from '../../engine/kernel/types';
import { surroundings } from '../../ui/number-field';
import type { BodyLook, Viewer } from '../../viewer';
import type { Command } from '../commands/types';
import '../inspect/state';
import type { SelectionItem } from '../selection/types';
import '../sheet-metal/state';
import { A, addState } from '../state';
import { unsavedHere } from './design-file/unsaved-windows';
import type * as D from './types';

declare module '../state' {
  interface AppState {
    // Saved in the design file.
    features: FeatureRecord[];
    /** How many features are evaluated; null for all. */
    marker: number | null;
    docName: string;
    comments: string;
    /** Names the user gave bodies, by body key. */
    names: Record<string, string>;
    looks: Record<string, BodyLook>;
    params: Record<string, D.UserParameter>;
    namedViews: D.NamedView[];
    /** Display switch of sketches, and the sketches it is set for. */
    skView: Record<string, string[]>;
    /** Number of the last version copy. */
    version: number;
    selSets: D.SelectionSet[];
    tlGroups: Record<string, D.TimelineGroup>;
    brGroups: D.BrowserGroups;
    detail: Record<string, 'low' | 'medium' | 'high'>;
    units: D.LengthUnit;
    massUnit: D.MassUnit;
    designType: 'hybrid' | 'part' | 'assembly';
    config: D.ConfigTable | null;
    rev: D.RevisionStamp | null;

    // Of this window only.
    viewer: Viewer;
    /** Of new designs. */
    defaultUnits: D.LengthUnit | undefined;
    /** How many scripts are running. */
    _scripting: number;
    path: string | null;
    /** Set by everything that changes the design. */
    dirty: boolean;
    result: RegenResult;
    flatResult: RegenResult | null;
    hidden: D.HiddenThings;
    selection: SelectionItem[];
    hover: SelectionItem | null;
    mode: 'model' | 'pickPlane' | 'sketch' | 'form';
    cmd: Command | null;
    /** By place: a workspace, a sketch or a form. */
    lastCmd: Record<string, string | undefined>;
    history: UndoSnapshot[];
    future: UndoSnapshot[];
    counter: number;
    nid(prefix: string): string;
    lastTimes: Record<string, number> | null;
    lastRebuildMs: number | null;
    _featErr: Record<string, string> | null;
    _importing: boolean;
    _panelsStale: boolean;
    dragging: boolean;
    isolated: { prev: Set<string> } | null;
    unselectable: Set<string>;
    hideAll: boolean;
    hideAllSketches: boolean;
    expand: Set<string>;
    tlSel: string | null;
    tlSel2: string | null;
    selTool: 'window' | 'freeform' | 'paint' | null;
    selFilter: Record<string, boolean>;
    pickOrbit: boolean;
    planePickFor: string | null;
    dpDir: string | null;
    dpRoot: string | null;
    dpTab: 'data' | 'people';
    dpQuery: string;
    homeDir: string | null;
    share: D.ShareSession;
    configOpen: boolean;
    configMode: boolean;
  }
}

/** A feature as text. The long texts of imported files stay beside it and are never copied. */
export interface PackedFeature {
  text: string;
  long: string[];
}

/** The timeline at one moment. Features that did not change are shared with the step before. */
export interface UndoSnapshot {
  /** Its place among all steps of the design that led to the model. */
  n: number;
  f: PackedFeature[];
  m: number | null;
  /** What others have added, in the order of `besideTimeline`. */
  beside?: unknown[];
  of: OpenDesign;
  /** As they were before a script, for where it has started another design. */
  params?: Record<string, D.UserParameter>;
}

/** The design that steps belong to. One that a script has replaced comes back as a whole. */
export interface OpenDesign {
  putBack?(): void;
}

export const noResult = (): RegenResult => ({
  bodies: [],
  sketches: {},
  errors: {},
  rawErrors: {},
  warnings: {},
  refs: {},
  remaps: {},
  moved: {},
  notes: {},
  planes: {},
  axes: {},
  points: {},
  drilled: {},
  held: {},
  rides: {},
  comps: { list: [], active: null },
  bends: [],
  lay: [],
  bendLines: [],
  smActive: null,
  smRules: {},
});

let dirty = false;
let changes = 0;

/** Grows with every change, so that a save can tell whether something changed while it wrote. */
export const changeCount = (): number => changes;

Object.defineProperty(A, 'dirty', {
  enumerable: true,
  get: () => dirty,
  set(value: boolean) {
    // Before what was changed is built, since that may crash the window.
    if (value && !dirty) unsavedHere(A.docName);
    dirty = value;
    if (value) changes++;
  },
});

addState({
  features: [],
  marker: null,
  docName: 'Untitled',
  comments: '',
  names: {},
  looks: {},
  params: {},
  namedViews: [],
  skView: {},
  version: 0,
  selSets: [],
  tlGroups: {},
  brGroups: { bodies: [], sketches: [] },
  detail: {},
  units: 'mm',
  massUnit: 'g',
  designType: 'hybrid',
  config: null,
  rev: null,

  _scripting: 0,
  path: null,
  result: noResult(),
  flatResult: null,
  hidden: { bodies: new Set(), sketches: new Set(), planes: new Set(), axes: new Set(), points: new Set() },
  selection: [],
  hover: null,
  mode: 'model',
  cmd: null,
  lastCmd: {},
  history: [],
  future: [],
  counter: 1,
  lastTimes: null,
  lastRebuildMs: null,
  _featErr: null,
  _importing: false,
  _panelsStale: false,
  dragging: false,
  isolated: null,
  unselectable: new Set(),
  hideAll: false,
  hideAllSketches: false,
  expand: new Set(['root', 'bodies', 'sketches', 'construction']),
  tlSel: null,
  tlSel2: null,
  selTool: null,
  selFilter: { bodies: true, edges: true, faces: true, profiles: true, through: false },
  pickOrbit: false,
  planePickFor: null,
  dpDir: null,
  dpRoot: null,
  dpTab: 'data',
  dpQuery: '',
  homeDir: null,
  share: { ro: null, base: null, timer: null, state: null, seq: 0 },
  configOpen: false,
  configMode: false,
});

surroundings.fill(() => ({ unit: A.units, params: A.params }));
