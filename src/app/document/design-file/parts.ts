// What the design file holds, key by key, in the order of the file.
import { markStopped, stoppedAmong } from '../../../engine/kernel';
import { READING } from '../../params/old-texts';
import { customMatsPart } from '../../looks/custom-materials';
import { user } from '../../shell/user';
import { A, type AppState } from '../../state';
import '../../insert/canvas-record';
import '../../reports/route-slack';
import '../state';
import { tellLoss } from './losses';
import { type DocumentPart, held, list, optional, record } from './part';
import { makeThumb } from './thumb';
import { timelineToSave } from '../timeline';
import type { MassUnit } from '../types';

/** The mass unit that goes with a length unit. */
export function massFor(unit: string): MassUnit {
  if (unit === 'm') return 'kg';
  if (unit === 'in') return 'oz';
  return unit === 'ft' ? 'lb' : 'g';
}

const written = (write: () => unknown): DocumentPart => ({ write, read: () => undefined });

export const FILE_VERSION = 2;
/** That of a newer file is kept, with the keys that it brings. */
let fileVersion = FILE_VERSION;

export const documentParts = {
  app: written(() => 'Kelderon'),
  rev: {
    write: () => A.rev,
    read: value => {
      A.rev = value?.id ? value : null;
    },
  },
  version: {
    write: () => fileVersion,
    read: value => {
      fileVersion = Number.isFinite(value) ? Math.max(FILE_VERSION, value) : FILE_VERSION;
    },
  },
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
      const sound = Number.isInteger(value) && value >= 0 && value <= A.features.length;
      A.marker = sound ? value : null;
      if (!sound && value != null) tellLoss('place of the timeline marker');
    },
  },
  // Features that were stopped would hang the design again as it opens.
  stopped: {
    write: () => {
      const ids = stoppedAmong(A.features).map(f => f.id);
      return ids.length ? ids : undefined;
    },
    read: value => {
      for (const f of A.features)
        if (Array.isArray(value) && value.includes(f.id)) markStopped(f, A.features);
    },
  },
  comments: held('comments', () => ''),
  looks: record('looks'),
  names: record('names'),
  params: record('params'),
  reading: written(() => READING),
  namedViews: list('namedViews'),
  skView: record('skView'),
  versionN: {
    name: 'version number',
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
  customMats: customMatsPart,
  units: held('units', () => A.defaultUnits ?? 'mm'),
  massUnit: held('massUnit', () => massFor(A.units)),
  designType: held('designType', (): AppState['designType'] => 'hybrid'),
  canvases: list('canvases'),
  flatPatterns: list('flatPatterns'),
  smRules: record('smRules'),
  smActive: optional('smActive'),
  config: optional('config'),
  costRates: optional('costRates'),
  routeSlack: optional('routeSlack'),
} satisfies Record<string, DocumentPart> as Record<string, DocumentPart>;

/** The end of the file is in this order, whichever workspace came first. Other keys go before it. */
// biome-ignore format: a list
const LAST_KEYS = [
  'scene', 'drawings', 'cam', 'sim', 'motionLinks', 'motionStudy', 'costRates', 'routeSlack', 'anim', 'elec',
  'panels', 'panelCur', 'controls', 'ctSheet', 'draft', 'draftName', 'author', 'thumb',
];

/** For a workspace, or any other folder with a document of its own. */
export function addDocumentParts(parts: Record<string, DocumentPart>): void {
  Object.assign(documentParts, parts);
  for (const key of LAST_KEYS) {
    const part = documentParts[key];
    delete documentParts[key];
    if (part) documentParts[key] = part;
  }
  for (const part of Object.values(parts)) part.read(undefined);
}
addDocumentParts({ author: written(() => user().name || undefined), thumb: written(makeThumb) });
