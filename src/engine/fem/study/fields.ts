// Which values of a result are shown, under what name, in which colours and how far deformed.
import { clamp } from '../../../base/numbers';
import type { Vec3 } from '../../../base/vec';
import { largest, smallest } from '../solver/vectors';
import type { MouldingField, Solved, StudyType } from './types';

type Choices = Record<string, string>;

const HEAT = { temp: 'Temperature', flux: 'Heat Flux' };
const [SF, STRESS, DISP] = [{ sf: 'Safety Factor' }, { stress: 'Stress' }, { disp: 'Displacement' }];
const STATIC = {
  ...SF,
  ...STRESS,
  ...DISP,
  strain: 'Strain',
  reaction: 'Reaction Force',
  contactp: 'Contact Pressure',
};

export const OFFERED_FIELDS: Record<StudyType, Choices> = {
  static: STATIC,
  generative: {},
  fatigue: { life: 'Fatigue Life', fsf: 'Fatigue Safety Factor', ...STRESS, ...SF, ...DISP },
  modal: { mode: 'Mode Shape' },
  thermal: HEAT,
  cooling: HEAT,
  thermalstress: { ...STRESS, ...SF, ...DISP, ...HEAT },
  buckling: { mode: 'Buckling Mode', stress: 'Pre-load Stress', ...SF },
  nonlinear: { plastic: 'Plastic Strain', ...STRESS, ...SF, ...DISP },
  event: { stress: 'Peak Stress', ...SF },
  shape: { crit: 'Load Path Criticality', ...DISP },
  molding: {
    ...{ fill: 'Fill Time', conf: 'Fill Confidence', pdrop: 'Pressure', thick: 'Wall Thickness' },
    ...{ weld: 'Weld Lines', sink: 'Sink Marks', frozen: 'Frozen Skin', shear: 'Shear Rate' },
  },
};

const TENSOR = {
  x: 'Normal XX',
  y: 'Normal YY',
  z: 'Normal ZZ',
  xy: 'Shear XY',
  yz: 'Shear YZ',
  zx: 'Shear ZX',
};
const tensor = (letter: string) =>
  Object.fromEntries(Object.entries(TENSOR).map(([key, name]) => [letter + key, name]));
const VECTOR = { total: 'Total', x: 'X', y: 'Y', z: 'Z' };

/** The first is the usual one. */
export const COMPONENTS: Record<string, Choices> = {
  strain: { eq: 'Equivalent', ...tensor('e') },
  reaction: VECTOR,
  stress: { vm: 'von Mises', p1: '1st Principal', p3: '3rd Principal', ...tensor('s') },
  disp: VECTOR,
};

const MOULDING: Record<MouldingField, [title: string, unit: string]> = {
  fill: ['Fill Time', 's'],
  pdrop: ['Pressure Drop from the Gate', 'MPa'],
  conf: ['Fill Confidence (1 = fills easily, 0 = will not fill)', ''],
  thick: ['Wall Thickness', 'mm'],
  sink: ['Sink Mark Depth', 'mm'],
  weld: ['Weld Lines (1 = two fronts meet here)', ''],
  frozen: ['Frozen Skin at End of Fill', '%'],
  shear: ['Shear Rate', '1/s'],
};

export interface ShownField {
  v: ArrayLike<number>;
  title: string;
  unit: string;
  /** Low values are the bad ones, and red. */
  reversed?: boolean;
}

const shown = (v: ArrayLike<number> | undefined, title: string, unit = '', reversed = false) =>
  v && { v, title, unit, reversed };

/** One of the components that are named by `keys`, else the whole. */
function part(
  title: string,
  unit: string,
  comp: string,
  keys: string[],
  all?: Float64Array | null,
  whole?: [Float64Array | undefined, string],
) {
  const q = keys.indexOf(comp);
  return q < 0 || !all
    ? shown(whole?.[0], `${title}: ${whole?.[1]}`, unit)
    : shown(
        all.filter((_, i) => i % keys.length === q),
        `${title}: ${comp.toUpperCase()}`,
        unit,
      );
}

const modeIndex = ({ modes = [], mode = 0 }: Solved) => clamp(mode, 0, modes.length - 1);

/** The displacements that deform the picture. */
export const movementOf = (r: Solved): Pick<Solved, 'u' | 'maxDisp'> => r.modes?.[modeIndex(r)] ?? r;

function modeField(r: Solved) {
  if (r.buckling) return shown(r.buckling.disp, `Buckling mode: load factor ${r.buckling.lambda.toFixed(3)}`);
  const mode = r.modes?.[modeIndex(r)];
  return shown(mode?.disp, `Mode ${modeIndex(r) + 1}: ${mode?.freq.toFixed(2)} Hz (relative displacement)`);
}

const FIELDS = new Map<string, (r: Solved) => ShownField | undefined>(
  Object.entries({
    sf: r => shown(r.sf, 'Safety Factor (Per Body)', '', true),
    temp: r => shown(r.T, 'Temperature', '°C'),
    crit: r => shown(r.crit, 'Load Path Criticality (1 = needed, 0 = not carrying load)'),
    mode: modeField,
    flux: r => shown(r.flux, 'Heat Flux', 'W/mm²'),
    life: r => shown(r.fatigue?.logLife, 'Fatigue Life (log₁₀ cycles)', 'cycles (10^x)', true),
    fsf: r => shown(r.fatigue?.fsf, 'Fatigue Safety Factor (Goodman)', '', true),
    plastic: r => shown(r.plastic, 'Equivalent Plastic Strain'),
    contactp: r => shown(r.contactP, 'Contact Pressure (compression where bodies touch)', 'MPa'),
    strain: r =>
      part('Strain', '', r.comp, Object.keys(tensor('e')), r.strain?.eNode, [r.strain?.eq, 'Equivalent']),
    reaction: r => part('Reaction Force', 'N', r.comp, [...'xyz'], r.reaction?.R, [r.reaction?.mag, 'Total']),
    disp: r => part('Displacement', 'mm', r.comp, [...'xyz'], r.u, [r.disp, 'Total']),
    stress: r =>
      r.comp === 'p1' || r.comp === 'p3'
        ? shown(r[r.comp], `Stress: ${COMPONENTS.stress[r.comp]}`, 'MPa')
        : part('Stress', 'MPa', r.comp, Object.keys(tensor('s')), r.sNode, [r.vmNode, 'von Mises']),
  } satisfies Record<string, (r: Solved) => ShownField | undefined>),
);

/** A field that the result lacks gives way to the first that it has, under that one's own name. */
export function simFieldValues(r: Solved): ShownField {
  if (r.fill) {
    const key = Object.hasOwn(MOULDING, r.field) ? (r.field as MouldingField) : 'fill';
    return shown(r[key], ...MOULDING[key], key === 'conf') ?? shown(r.fill, ...MOULDING.fill)!;
  }
  for (const key of [r.field, 'sf', 'temp', 'crit', 'mode']) {
    const found = FIELDS.get(key)?.(r);
    if (found) return found;
  }
  return { v: new Float64Array(r.mesh.nnode), title: '', unit: '' };
}

export interface ColourScale {
  min: number;
  max: number;
  /** Where a value lies on the rainbow; beyond 0 to 1 outside the range. */
  at(value: number): number;
}

export function colourScale(r: Solved, { v, reversed }: ShownField): ColourScale {
  const min = r.legendMin ?? (v === r.conf ? 0 : smallest(v));
  const max = r.legendMax ?? (v === r.sf ? 15 : v === r.conf ? 1 : largest(v));
  // What differs by no more than the solver's tolerance is one value. Only of a safety factor is it sure to be a good one.
  if (Math.abs(max - min) <= Math.max(1e-9, 1e-6 * Math.abs(max)))
    return { min, max: min, at: () => (v === r.sf ? 0 : 0.5) };
  return { min, max, at: value => (reversed ? max - value : value - min) / (max - min) };
}

// biome-ignore format: blue, cyan, green, yellow, red
const RAMP: Vec3[] = [[0, 0.12, 0.95], [0, 0.85, 1], [0.1, 0.9, 0.2], [1, 0.95, 0.1], [1, 0.1, 0.05]];

export function rainbow(t: number): Vec3 {
  const along = 4 * clamp(t, 0, 1);
  const stop = Math.min(3, Math.floor(along));
  return RAMP[stop].map((from, q) => from + (along - stop) * (RAMP[stop + 1][q] - from)) as Vec3;
}

/** "Adjusted" moves the farthest point by 12 % of the model's size. */
export function simDeformScale(r: Solved): number {
  if (r.scale !== 'adjusted') return r.scale === 'actual' ? 1 : r.scale === 'none' ? 0 : r.scale;
  const { nx, ny, nz, hx, hy, hz } = r.mesh;
  const { maxDisp = 0 } = movementOf(r);
  return maxDisp > 1e-12 ? (0.12 * Math.max(nx * hx, ny * hy, nz * hz)) / maxDisp : 1;
}

export function fmtNum(value: number): string {
  const size = Math.abs(value);
  if (size < 1e-12) return '0';
  return size < 0.01 ? value.toExponential(2) : value.toFixed(size >= 1000 ? 0 : size >= 10 ? 2 : 3);
}
