import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { materialFor } from '../../engine/fem/materials';
import type { FilamentTestResult } from '../../engine/filaments/catalogue';
import { filamentsByType } from '../../engine/filaments/listing';
import { loadKernel } from '../../engine/kernel/occt/node';
import { notes } from '../../ui/messages';
import { docJSON, loadDoc } from '../document/file';
import { scriptServices } from '../script-services';
import { A } from '../state';
import { bomCSV } from '../reports/bom';
import { keepMaterial, loadCustomMats } from './custom-materials';
import { FILS, filamentCatalog, filamentStart } from './filaments';
import { bodyMass } from './mass';
import { applyAppearance, setLook } from './set-look';

const store = new Map<string, string>();
const cube = (id: string, x = 0) => ({ id, type: 'box', w: 10, d: 10, h: 10, at: [x, 0, 0] });
const open = (more = {}) => loadDoc(JSON.stringify({ app: 'Kelderon', features: [cube('a')], ...more }));
const weighed = () => {
  const { material, mass } = bodyMass(A.result.bodies[0]);
  return `${material} ${mass.toFixed(2)}`;
};

beforeAll(loadKernel);
beforeEach(() => {
  store.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => store.get(key) ?? null,
    setItem: store.set.bind(store),
  });
  open();
});
afterEach(() => void vi.useRealTimers());

test.each([
  [{}, 'Steel (default) 7.85'],
  [{ looks: { a: { material: 'Aluminum' } }, customMats: { Aluminum: 9 } }, 'Aluminum 2.70'],
  [{ looks: { a: { material: 'FR-4' } } }, 'FR-4 1.85'],
  [{ looks: { a: { material: 'FR-4' } }, customMats: { 'FR-4': 2 } }, 'FR-4 2.00'],
  [{ looks: { a: { material: 'Slate' } }, customMats: { Slate: 2.5 } }, 'Slate 2.50'],
])('a cube of 10 in %j weighs as %s', (design, expected) => {
  open(design);
  expect(weighed()).toBe(expected);
});

test('an own material travels in the design, whose figure wins over the library', () => {
  keepMaterial('Cork', 0.24);
  setLook(['a'], { material: 'Cork' });
  const saved = docJSON();
  keepMaterial('Cork');
  expect([loadCustomMats(), weighed()]).toEqual([{}, 'Cork 7.85']);
  keepMaterial('Cork', 0.5);
  loadDoc(saved);
  expect(weighed()).toBe('Cork 0.24');
  open({ looks: { a: { material: 'Cork' } } });
  expect(weighed()).toBe('Cork 0.50');
});

test('an opaque appearance keeps the opacity that glass has left', () => {
  for (const name of ['Glass - Clear', 'Steel - Satin']) applyAppearance(['a'], name);
  expect([A.looks.a, A.dirty]).toEqual([{ appearance: 'Steel - Satin', opacity: 0.3 }, true]);
});

test('the bill of materials lists components, then every body, and counts its equal pieces', () => {
  const features = [
    cube('a'),
    { id: 'c', type: 'component', name: '2" clamp' },
    cube('b', 20),
    cube('d', 40),
    { id: 'p', type: 'pattern', body: 'd', nx: 4, dx: 20 },
  ];
  open({ features, names: { a: 'Loose, left' }, looks: { d: { material: 'Oak' } } });
  expect(bomCSV().split('\n')).toEqual([
    'Part,Qty,Material,Mass (g),Volume (mm3)',
    '"2"" clamp","2","","",""',
    '"Loose, left","1","Steel (default)","7.85","1000"',
    '"Body2","1","Steel (default)","7.85","1000"',
    '"Body3","4","Oak","0.75","1000"',
  ]);
});

// ---------- filaments

const pla = { id: 'm:pla', brand: 'm', name: 'PLA', type: 'PLA', rho: 1.3, E: 3000, strength: 50 };
const petg = { id: 'm:petg', brand: 'm', name: 'PETG', type: 'PETG', E: 2000, strength: 45 };
const silk = { id: 'x:silk', brand: 'x', name: 'Silk', type: 'PLA', E: 2500 };

function ship(...filaments: object[]) {
  FILS.loading = null;
  vi.stubGlobal('fetch', async () => ({
    ok: true,
    json: async () => ({ brands: [{ id: 'm', name: 'Maker' }], filaments }),
  }));
}

test('only filaments that came since the last start are tested, six seconds after it', async () => {
  const tested: string[] = [];
  const test = async ({ id }: { id: string }) =>
    tested.push(id) ? ({ id } as FilamentTestResult) : Promise.reject();
  FILS.test = test;
  const seen = () => JSON.parse(store.get('kelderon.filseen')!);
  vi.useFakeTimers();
  ship(pla);
  await filamentStart();
  expect([seen(), tested]).toEqual([['m:pla'], []]);

  ship(pla, petg, silk);
  const started = filamentStart();
  await vi.advanceTimersByTimeAsync(5999);
  expect([seen(), tested, [...FILS.fresh]]).toEqual([['m:pla'], [], ['m:petg', 'x:silk']]);
  await vi.advanceTimersByTimeAsync(10);
  await started;
  expect([seen().length, tested]).toEqual([3, ['m:petg']]);
  expect(notes.at(-1)).toBe('Stress-tested 1 new filament — see Simulation › Filament Library');
});

test('a filament gives its density, or the usual one; a list that failed to load is asked for again', async () => {
  ship();
  vi.stubGlobal('fetch', async () => ({ ok: false }));
  const { use } = scriptServices.filaments!;
  await expect(use('m:pla')).rejects.toThrow('filament list not found');
  expect(FILS.loading).toBeNull();
  ship(pla, petg);
  await use('Maker PLA');
  expect(weighed()).toBe('Maker PLA 1.30');
  await use('m:petg', 'Body1');
  expect(JSON.parse(docJSON()).customMats).toEqual({ 'Maker PETG': 1.24 });
  await expect(use('m:pla', 'Body9')).rejects.toThrow('No body to give the filament to');
});

test.each([
  [{ type: 'PPS carbon fibre' }, 0.36],
  [{ type: 'Tough nylon' }, 0.41],
  [{ type: 'PLA', nu: 0.3 }, 0.3],
])('studies solve a filament with its own figures: %j', async (more, nu) => {
  ship({ id: 'm:x', brand: 'm', name: 'X', E: 4100, strength: 47, rho: 1.5, ...more });
  await filamentCatalog();
  expect(materialFor('Maker X')).toMatchObject({ E: 4100, yield: 47, rho: 1.5e-6, nu });
});

test('filaments are listed by type; those without the figure asked for come last', async () => {
  ship(silk, pla, petg);
  const { filaments } = await filamentCatalog();
  const listed = (view: object) =>
    filamentsByType(filaments, { ...FILS, ...view }).flatMap(([, list]) => list.map(({ full }) => full));
  expect(listed({ sort: 'strong' })).toEqual(['Maker PETG', 'Maker PLA', 'x Silk']);
  expect(listed({ q: ' pla ', brand: 'x' })).toEqual(['x Silk']);
});
