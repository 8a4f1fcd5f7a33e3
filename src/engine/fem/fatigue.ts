// Stress-life fatigue: a corrected endurance limit, a straight S-N line in logarithms, Goodman's mean stress.
import { clamp } from '../../base/numbers';
import { NAMED, type StructuralMaterial, utsOf } from './materials';
import { smallest } from './solver/vectors';
import { vonMises } from './stress';

/** The surface factor is a · Su^b, with Su in MPa. */
export const SURFACES: Record<string, { a: number; b: number; label: string }> = {
  polished: { a: 1, b: 0, label: 'Mirror polished' },
  ground: { a: 1.58, b: -0.085, label: 'Ground' },
  machined: { a: 4.51, b: -0.265, label: 'Machined / cold-drawn' },
  hotrolled: { a: 57.7, b: -0.718, label: 'Hot-rolled' },
  forged: { a: 272, b: -0.995, label: 'As forged' },
};

export const ENDLESS = 1e12;

export interface FatigueOptions {
  surface?: string;
  size?: number;
  reliability?: number;
  /** Multiplies all stresses. */
  scale?: number;
  /** "zerobased", "ratio" with `R`, else fully reversed. */
  loading?: string;
  R?: number;
}

export type FatigueSolution = ReturnType<typeof fatigueLife>;

function snLine(mat: StructuralMaterial, { surface = '', size = 0.85, reliability = 0.868 }: FatigueOptions) {
  const Su = utsOf(mat);
  const ferrous = /steel|iron/i.test(mat.name);
  const soft = NAMED.has(mat.name) || /abs|nylon|acrylic|pla|petg|rubber|oak|pine|plywood/i.test(mat.name);
  const finish = Object.hasOwn(SURFACES, surface) ? SURFACES[surface] : SURFACES.machined;
  const ka = Math.min(1, finish.a * Su ** finish.b);
  const plain = ferrous ? Math.min(0.5 * Su, 700) : soft ? 0.25 * Su : Math.min(0.4 * Su, 130);
  const Se = ka * size * reliability * plain;
  const Nref = ferrous ? 1e6 : 5e8;
  // Through 0.9 Su at a thousand cycles and Se at Nref.
  const b = -Math.log10((0.9 * Su) / Se) / Math.log10(Nref / 1000);
  return { Se, Su, a: (0.9 * Su) / 1000 ** b, b, ka, Nref, ferrous };
}

export function fatigueLife(
  sNode: Float64Array,
  p1: Float64Array,
  p3: Float64Array,
  mat: StructuralMaterial,
  options: FatigueOptions = {},
) {
  const line = snLine(mat, options);
  const { Se, Su, a, b, ferrous } = line;
  const R = options.loading === 'ratio' ? (options.R ?? 0) : options.loading === 'zerobased' ? 0 : -1;
  const [life, fsf] = [new Float64Array(p1.length), new Float64Array(p1.length)];
  for (let n = 0; n < life.length; n++) {
    const stress = vonMises(sNode, 6 * n) * (options.scale ?? 1);
    const amplitude = Math.abs((stress * (1 - R)) / 2);
    const sign = Math.abs(p1[n]) >= Math.abs(p3[n]) ? 1 : -1;
    const tension = Math.max(0, (sign * stress * (1 + R)) / 2);
    const reversed = amplitude / Math.max(1e-9, 1 - tension / Su);
    const cycles = reversed <= 1e-9 || (ferrous && reversed < Se) ? ENDLESS : (reversed / a) ** (1 / b);
    // The line runs on beyond the ultimate strength, but the part does not.
    life[n] = amplitude + tension >= Su ? 1 : clamp(cycles, 1, ENDLESS);
    fsf[n] = Math.min(15, 1 / Math.max(1e-12, amplitude / Se + tension / Su));
  }
  return { life, logLife: life.map(Math.log10), fsf, minLife: smallest(life), minSF: smallest(fsf), ...line };
}
