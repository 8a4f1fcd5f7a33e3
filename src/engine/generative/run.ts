// Shapes for every method, from heavy to light, and the one of them that suits each material.
import { clamp } from '../../base/numbers';
import type { StructuralMaterial } from '../fem/materials';
import { type GenerativeSettings, METHODS, type Method } from './settings';
import { type GenerativeContext, type GenerativeShape, shapeFor } from './shape';

export interface GenerativeProgress {
  /** From 1, as is `pass`. */
  step: number;
  steps: number;
  method: Method;
  target: number;
  pass?: number;
  /** The largest of a density in this pass. */
  change?: number;
}

export interface GenerativeOutcome {
  id: string;
  method: Method;
  material: string;
  /** Its place among the shapes. */
  shape: number;
  target: number;
  /** mm³, kg, MPa and mm. */
  volume: number;
  mass: number;
  stress: number;
  peak: number;
  disp: number;
  sf: number;
  meets: boolean;
  ok: boolean;
  converged: boolean;
}

export interface GenerativeRunResult {
  shapes: GenerativeShape[];
  outcomes: GenerativeOutcome[];
  stopped: boolean;
}

const MASS_TARGETS = [0.45, 0.32, 0.22, 0.15, 0.1, 0.07];

/** When `report` answers true, the shape under way is still cut and checked, and no other is begun. */
export function generate(
  context: GenerativeContext,
  settings: GenerativeSettings,
  materials: StructuralMaterial[],
  report: (progress: GenerativeProgress) => unknown = () => false,
): GenerativeRunResult {
  const { objective, massPct, minSize, iterations, sf } = settings;
  const asked: Method[] = settings.methods.length ? settings.methods : ['unrestricted'];
  const methods = asked.filter(method => Object.hasOwn(METHODS, method));
  const targets = objective === 'stiff' ? [clamp(massPct / 100, 0.05, 0.9)] : MASS_TARGETS;
  const strongest = Math.max(...materials.map(material => material.yield));
  const shapes: GenerativeShape[] = [];
  const result = (stopped: boolean) => ({
    ...{ shapes, stopped },
    outcomes: outcomesOf(shapes, materials, settings, context.mat),
  });
  for (const [m, method] of methods.entries())
    for (const [t, target] of targets.entries()) {
      const now = {
        step: m * targets.length + t + 1,
        steps: methods.length * targets.length,
        method,
        target,
      };
      if (report(now) === true) return result(true);
      const progress = (pass: number, change: number) => report({ ...now, pass: pass + 1, change });
      const shape = shapeFor(context, method, target, { minSize, iterations, progress });
      shapes.push(shape);
      // A lighter one would fail too.
      if (strongest / shape.vm995 < sf || shape.apart.length) break;
    }
  return result(false);
}

/** For each method and material the lightest shape that reaches the safety factor, else the strongest. */
export function outcomesOf(
  shapes: GenerativeShape[],
  materials: StructuralMaterial[],
  { sf: goal }: Pick<GenerativeSettings, 'sf'>,
  reference: { E: number },
): GenerativeOutcome[] {
  const sound = shapes.filter(({ ok, vm995 }) => ok && vm995 > 0);
  return [...new Set(sound.map(({ method }) => method))].flatMap(method =>
    materials.map(({ name, rho, E, yield: strength }) => {
      const candidates = sound.filter(shape => shape.method === method);
      const enough = candidates.filter(({ vm995, apart }) => strength / vm995 >= goal && !apart.length);
      const [shape] = enough.length
        ? enough.sort((a, b) => a.volume - b.volume)
        : candidates.toSorted((a, b) => a.vm995 - b.vm995);
      const { target, volume, vm995: stress, maxVM: peak, maxDisp, converged, ok } = shape;
      return {
        ...{
          id: `${method}:${name}`,
          method,
          material: name,
          shape: shapes.indexOf(shape),
          target,
          converged,
          ok,
        },
        ...{ volume, mass: volume * rho, stress, peak, disp: (maxDisp * reference.E) / E },
        ...{ sf: strength / stress, meets: enough.length > 0 },
      };
    }),
  );
}

/** Those that meet the goal first, and the lighter before the heavier. */
export const genSorted = (outcomes: GenerativeOutcome[]): GenerativeOutcome[] =>
  outcomes.toSorted((a, b) => Number(b.meets) - Number(a.meets) || a.mass - b.mass);
