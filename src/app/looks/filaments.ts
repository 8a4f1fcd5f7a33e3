// Printing filaments as physical materials: the catalogue, their stress tests, and what is new since the last start.
import { holdsText } from '../../base/names';
import { bodyCalled } from '../document/names';
import { wait } from '../../base/wait';
import { counted } from '../../base/words';
import {
  type FilamentCatalog,
  type FilamentEntry,
  type FilamentTestResult,
  hasNumbers,
  loadCatalog,
} from '../../engine/filaments/catalogue';
import type { FilamentView } from '../../engine/filaments/listing';
import { NAMED } from '../../engine/fem/materials';
import { femMaterial } from '../../engine/filaments/material';
import { toast } from '../../ui/messages';
import { drawBrowser } from '../document/hooks';
import { addScriptServices, scriptChanges } from '../script-services';
import { readStore, readJson, writeStore } from '../shell/store';
import { A } from '../state';
import { rememberMat } from './custom-materials';
import { DENSITIES } from './materials';
import { setLook } from './set-look';
import { testFilament } from './stress-test';

// The page publishes this module for tools outside the program, and with it all that belongs to filaments.
export { displayName, hasNumbers, loadCatalog } from '../../engine/filaments/catalogue';
export { femMaterial, nuFor } from '../../engine/filaments/material';
export { PARTS, TEST_VERSION } from '../../engine/filaments/standard-parts';
export { partResult, runPart, testFilament } from './stress-test';

interface FilamentLibrary extends FilamentView {
  test(filament: FilamentEntry): Promise<FilamentTestResult | null>;
  loading: Promise<FilamentCatalog> | null;
  /** New since the last start. */
  fresh: Set<string>;
}

export const FILS: FilamentLibrary = {
  test: testFilament,
  loading: null,
  tests: new Map(),
  fresh: new Set(),
  brand: null,
  q: '',
  sort: 'name',
};

/** Read once; after a failure the next call tries again. */
export function filamentCatalog(): Promise<FilamentCatalog> {
  FILS.loading ??= loadCatalog().then(
    catalogue => {
      for (const filament of catalogue.filaments.filter(hasNumbers))
        NAMED.set(filament.full, femMaterial(filament));
      return catalogue;
    },
    error => {
      FILS.loading = null;
      throw error;
    },
  );
  return FILS.loading;
}

export const awaitsTest = (filament: FilamentEntry): boolean =>
  hasNumbers(filament) && !FILS.tests.has(filament.id);

export async function filamentTests(list: FilamentEntry[]): Promise<void> {
  for (const filament of list) {
    const result = awaitsTest(filament) && (await FILS.test(filament));
    if (!result) continue;
    FILS.tests.set(filament.id, result);
    await wait(0);
  }
}

const USUAL_DENSITY = 1.24;

export function useFilament(filament: FilamentEntry, keys: string[]): void {
  DENSITIES[filament.full] = filament.rho || USUAL_DENSITY;
  setLook(keys, { material: filament.full });
  rememberMat(filament.full);
  drawBrowser();
}

export const markSeen = ({ filaments }: FilamentCatalog): void =>
  writeStore('filseen', JSON.stringify(filaments.map(({ id }) => id)));

export function unseen({ filaments }: FilamentCatalog): FilamentEntry[] {
  const seen = readJson('filseen');
  return filaments.filter(({ id }) => !(Array.isArray(seen) && seen.includes(id)));
}

/** The start is over by then. */
const TEST_AFTER_MS = 6000;

/** At the very first start nothing is new. */
export async function filamentStart(): Promise<void> {
  try {
    const catalogue = await filamentCatalog();
    if (readStore('filseen') === null) return markSeen(catalogue);
    const fresh = unseen(catalogue);
    if (!fresh.length) return;
    for (const { id } of fresh) FILS.fresh.add(id);
    await wait(TEST_AFTER_MS);
    const tested = fresh.filter(hasNumbers);
    await filamentTests(tested);
    markSeen(catalogue);
    const n = tested.length;
    if (n) toast(`Stress-tested ${counted(n, 'new filament')} — see Simulation › Filament Library`);
  } catch (error) {
    console.warn('New filaments were not tested:', error);
  }
}

// ---------- for scripts

async function named(name: string): Promise<FilamentEntry> {
  const { filaments } = await filamentCatalog();
  const found = filaments.find(({ id, full }) => full === name || id === name);
  if (found) return found;
  const words = name.split(/\s+/);
  const alike = filaments.filter(({ full }) => words.every(word => holdsText(full, word)));
  const close = alike.slice(0, 8).map(({ full }) => `"${full}"`);
  throw new Error(`No filament called ${name}${close.length ? ` — there is ${close.join(', ')}` : ''}`);
}

const filaments = {
  list: async () =>
    (await filamentCatalog()).filaments.map(filament => ({ ...filament, tested: hasNumbers(filament) })),
  test: async (name: string) => FILS.test(await named(name)),
  async use(name: string, body?: string | null) {
    const filament = await named(name);
    const targets = body == null ? A.result.bodies : [bodyCalled(body)].filter(found => !!found);
    if (!targets.length) throw new Error('No body to give the filament to');
    scriptChanges();
    useFilament(
      filament,
      targets.map(({ key }) => key),
    );
    return filament.full;
  },
};

declare module '../script-services' {
  interface ScriptServices {
    filaments: typeof filaments;
  }
}
addScriptServices({ filaments });
