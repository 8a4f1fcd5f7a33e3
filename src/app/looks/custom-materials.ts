// The user's own materials: a library on this computer, and those that travel in the open design.
import { isKey, isRecord } from '../../base/checks';
import type { DocumentPart } from '../document/design-file/part';
import { readJson, writeStore } from '../shell/store';
import { A, addState } from '../state';
import { BUILTIN_MATS, listedDensity, DENSITIES } from './materials';

/** By name, in g/cm³. */
export type Densities = Record<string, number>;

declare module '../state' {
  interface AppState {
    customMats: Densities;
  }
}
addState({ customMats: {} });

const sound = (found: unknown): Densities =>
  Object.fromEntries(
    Object.entries(isRecord(found) ? found : {})
      .map(([name, density]) => [name, Number(density)] as const)
      .filter(([name, density]) => isKey(name) && !BUILTIN_MATS.has(name) && density > 0),
  );

/** Fills the table of densities and answers the library. The design's own figure wins. */
export function loadCustomMats(): Densities {
  const library = sound(readJson('materials'));
  Object.assign(DENSITIES, library, A.customMats);
  return library;
}

/** Without a density, the material leaves the library. */
export function keepMaterial(name: string, density?: number): void {
  const library = loadCustomMats();
  if (density) {
    library[name] = DENSITIES[name] = density;
    // Or the design's older figure would come back with the next look at the library.
    if (Object.hasOwn(A.customMats, name)) A.customMats[name] = density;
  } else {
    delete library[name];
    delete DENSITIES[name];
  }
  writeStore('materials', JSON.stringify(library));
}

export function rememberMat(name: string): void {
  const density = listedDensity(name);
  if (density && !BUILTIN_MATS.has(name)) A.customMats[name] = density;
}

export const customMatsPart: DocumentPart = {
  write: () =>
    sound(
      Object.fromEntries(
        Object.values(A.looks).map(({ material = '' }) => [material, listedDensity(material)]),
      ),
    ),
  read(found) {
    A.customMats = sound(found);
    loadCustomMats();
  },
};
