// The ways of making a part, the drills that a shop has, and what its work costs.

export const PROCESSES = {
  machining: 'CNC machining (3-axis mill)',
  printing: '3D printing (FDM)',
  sheet: 'Sheet metal',
  molding: 'Injection molding',
};
export type Process = keyof typeof PROCESSES;

const steps = (count: number, size: (i: number) => number) =>
  Array.from({ length: count }, (_, i) => size(i + 1));

/** Diameters in millimetres: halves up to 20, whole ones up to 50, then sixty-fourths of an inch. */
export const DRILLS = [
  ...steps(40, i => i / 2),
  ...steps(30, i => 20 + i),
  ...steps(64, i => (i * 25.4) / 64),
];

export const DEFAULT_RATES = {
  currency: '$',
  /** Sets in a batch. */
  qty: 1,
  machineHr: 75,
  setup: 40,
  printerHr: 2,
  printLabor: 5,
  laserPerM: 1.5,
  bend: 1,
  smSetup: 25,
  cutEach: 2,
  weldPerM: 12,
  routePerM: 0,
  hardwareEach: 0.25,
  /** For a kilogram. A material that is not here takes the first whose first word is in its name. */
  material: {
    Steel: 1.5,
    'Stainless Steel': 5,
    Aluminum: 4,
    'Aluminum 6061': 4,
    Brass: 9,
    Copper: 10,
    Titanium: 35,
    'Cast Iron': 1.2,
    'ABS Plastic': 3,
    Nylon: 6,
    Acrylic: 4,
    PLA: 25,
    PETG: 25,
    Oak: 4,
    Pine: 1.5,
    Plywood: 2,
    Glass: 3,
    Rubber: 6,
  } as Record<string, number>,
  /** What a mill removes, in cm³ a minute. */
  mrr: { metal: 8, aluminum: 30, plastic: 40 },
};
export type ShopRates = typeof DEFAULT_RATES;

/** The default rates under a design's own, of which only those of the right kind count. */
export function shopRates(own: Partial<ShopRates> | null): ShopRates {
  const numbers = (table: object | null | undefined) =>
    Object.fromEntries(Object.entries(table ?? {}).filter(([, value]) => Number.isFinite(value)));
  return {
    ...DEFAULT_RATES,
    ...numbers(own),
    currency: typeof own?.currency === 'string' ? own.currency : DEFAULT_RATES.currency,
    material: { ...DEFAULT_RATES.material, ...numbers(own?.material) },
    mrr: { ...DEFAULT_RATES.mrr, ...numbers(own?.mrr) },
  };
}
