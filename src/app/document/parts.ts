// What the design file holds, key by key, in the order of the file.
import { BUILTIN_MATS, densityOf, MATERIALS2 } from '../looks/materials';
import { user } from '../shell/user';
import { A, type AppState } from '../state';
import './borrowed-state';
import './state';
import { makeThumb } from './thumb';
import { timelineToSave } from './timeline';
import type { MassUnit } from './types';

export interface DocumentPart {
  /** The value for the file; undefined leaves the key out. */
  write(): unknown;
  /** Takes the value of a file; undefined for a new design. */
  read(value: any): void;
}

/** The mass unit that goes with a length unit. */
export function massFor(unit: string): MassUnit {
  if (unit === 'm') return 'kg';
  if (unit === 'in') return 'oz';
  return unit === 'ft' ? 'lb' : 'g';
}

const kindOf = (value: unknown) => (Array.isArray(value) ? 'list' : typeof value);

/** A part that the state holds as the file does. `fresh` gives the value of a new design, which
 *  also stands in for a value of another kind; null stands for no record. */
function held<K extends keyof AppState>(field: K, fresh: () => AppState[K]): DocumentPart {
  return {
    write: () => A[field] ?? fresh(),
    read(value) {
      const start = fresh();
      A[field] = value != null && (start === null || kindOf(value) === kindOf(start)) ? value : start;
    },
  };
}
const list = (field: keyof AppState) => held(field, () => [] as any);
const record = (field: keyof AppState) => held(field, () => ({}) as any);
const optional = (field: keyof AppState) => held(field, () => null as any);

const written = (write: () => unknown): DocumentPart => ({ write, read: () => undefined });

/** The document of a workspace that is not there yet: what was found is written again. */
function kept(): DocumentPart {
  let found: unknown = null;
  return {
    write: () => found,
    read: value => {
      found = value ?? null;
    },
  };
}

export const documentParts = {
  app: written(() => 'Kelderon'),
  rev: {
    write: () => A.rev,
    read: value => {
      A.rev = value?.id ? value : null;
    },
  },
  version: written(() => 2),
  name: written(() => A.docName),
  features: {
    write: () => timelineToSave().features,
    read: value => {
      A.features = value ?? [];
    },
  },
  marker: {
    write: () => timelineToSave().marker,
    read: value => {
      A.marker = Number.isInteger(value) && value >= 0 && value <= A.features.length ? value : null;
    },
  },
  comments: held('comments', () => ''),
  looks: record('looks'),
  names: record('names'),
  params: record('params'),
  namedViews: list('namedViews'),
  skView: record('skView'),
  versionN: {
    write: () => A.version,
    read: value => {
      A.version = Number(value) || 0;
    },
  },
  selSets: list('selSets'),
  tlGroups: record('tlGroups'),
  brGroups: held('brGroups', () => ({ bodies: [], sketches: [] })),
  detail: record('detail'),
  plasticRules: optional('plasticRules'),
  customMats: { write: usedMaterials, read: takeMaterials },
  units: held('units', () => A.defaultUnits ?? 'mm'),
  massUnit: held('massUnit', () => massFor(A.units)),
  designType: held('designType', (): AppState['designType'] => 'hybrid'),
  canvases: list('canvases'),
  flatPatterns: list('flatPatterns'),
  smRules: record('smRules'),
  smActive: optional('smActive'),
  config: optional('config'),
  scene: optional('scene'),
  drawings: list('drawings'),
  cam: kept(),
  sim: kept(),
  motionLinks: list('motionLinks'),
  motionStudy: optional('motionStudy'),
  costRates: optional('costRates'),
  routeSlack: optional('routeSlack'),
  anim: kept(),
  elec: kept(),
  panels: list('panels'),
  panelCur: optional('panelCur'),
  controls: {
    write: () => A.controls,
    read: value => {
      A.controls = Array.isArray(value?.sheets) ? value : null;
    },
  },
  ctSheet: optional('ctSheet'),
  draft: kept(),
  draftName: kept(),
  author: written(() => user().name || undefined),
  thumb: written(makeThumb),
} satisfies Record<string, DocumentPart> as Record<string, DocumentPart>;

/** For a workspace with a document of its own. It is given what the open design holds for it. */
export function setDocumentPart(key: string, part: DocumentPart): void {
  const found = documentParts[key].write();
  documentParts[key] = part;
  if (found != null) part.read(found);
}

/** The user's own materials travel in the designs that use them. */
function usedMaterials(): Record<string, number> {
  const used: Record<string, number> = {};
  for (const { material } of Object.values(A.looks)) {
    const density = densityOf(material);
    if (material && density && !BUILTIN_MATS.has(material)) used[material] = density;
  }
  return used;
}

function takeMaterials(value: unknown): void {
  A.customMats = {};
  for (const [name, density] of Object.entries(value ?? {})) {
    if (BUILTIN_MATS.has(name) || !(density > 0)) continue;
    A.customMats[name] = density;
    MATERIALS2[name] = density;
  }
}
