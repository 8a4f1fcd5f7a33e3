// The units that may be typed behind a number, by what they measure.

/** Each unit in the first one of its row, which is the one that the program computes in. */
// biome-ignore format: a table
const UNITS = {
  length: { mm: 1, cm: 10, m: 1000, in: 25.4, inch: 25.4, inches: 25.4, '"': 25.4, ft: 304.8, µm: 0.001, um: 0.001 },
  angle: { deg: 1, '°': 1, rad: 180 / Math.PI },
  time: { ms: 1, s: 1000, sec: 1000, min: 60_000, h: 3_600_000, µs: 0.001, us: 0.001 },
  current: { A: 1, mA: 0.001, kA: 1000 },
  voltage: { V: 1, mV: 0.001, kV: 1000 },
  'apparent power': { VA: 1, kVA: 1000, MVA: 1e6 },
  power: { W: 1, mW: 0.001, kW: 1000, MW: 1e6, hp: 745.7 },
  frequency: { Hz: 1, kHz: 1000, MHz: 1e6 },
  force: { N: 1, kN: 1000, lbf: 4.448_221_615 },
  pressure: { MPa: 1, Pa: 1e-6, kPa: 0.001, GPa: 1000, bar: 0.1, psi: 0.006_894_757 },
  mass: { kg: 1, g: 0.001, lb: 0.453_592_37 },
  temperature: { '°C': 1, C: 1 },
  'temperature in °F': { '°F': 1, F: 1 },
} satisfies Record<string, Record<string, number>>;

export type Quantity = keyof typeof UNITS;

export interface Unit {
  quantity: Quantity;
  factor: number;
}

const BY_NAME = new Map<string, Unit>();
const IN_ANY_CASE = new Map<string, Unit>();
for (const [quantity, units] of Object.entries(UNITS) as [Quantity, Record<string, number>][])
  for (const [name, factor] of Object.entries(units)) {
    BY_NAME.set(name, { quantity, factor });
    const small = name.toLowerCase();
    if (!IN_ANY_CASE.has(small)) IN_ANY_CASE.set(small, { quantity, factor });
  }

/** `anyCase` also takes "350 FT" and "5 KW"; where case tells two units apart, it counts all the same. */
export const unitNamed = (name: string, anyCase = false): Unit | undefined =>
  BY_NAME.get(name) ?? (anyCase ? IN_ANY_CASE.get(name.toLowerCase()) : undefined);
