// The outcome that is selected: its surface, and its way into the design as a mesh body.
import { keptSurface } from '../../../engine/fem/mesh/iso';
import { grouped } from '../../../engine/fem/study/prepare';
import type { StudyResults } from '../../../engine/fem/study/types';
import { type GenerativeOutcome, type GenerativeShape, METHODS } from '../../../engine/generative';
import { type TriMesh, triangleCount } from '../../../engine/meshops';
import { toast } from '../../../ui/messages';
import { insertShape } from '../promote';
import { simResults } from '../state';

export const genOutcome = ({ outcomes, sel }: StudyResults): GenerativeOutcome | undefined =>
  outcomes?.find(({ id }) => id === sel);

export const massText = (kg: number): string =>
  kg < 1 ? `${(1000 * kg).toFixed(0)} g` : `${kg.toFixed(2)} kg`;

const surfaces = new WeakMap<GenerativeShape, TriMesh>();

export function genIso({ mesh, shapes }: StudyResults, outcome: GenerativeOutcome): TriMesh {
  const shape = shapes![outcome.shape];
  if (!surfaces.has(shape)) surfaces.set(shape, keptSurface(mesh, shape.crit));
  return surfaces.get(shape)!;
}

export async function genExport(): Promise<void> {
  const results = simResults();
  const outcome = results && genOutcome(results);
  if (!outcome) return toast('Pick an outcome first');
  const surface = genIso(results, outcome);
  if (!surface.idx.length) return toast('This outcome has no shape to export', 'err');
  const { material, mass } = outcome;
  const method = METHODS[outcome.method];
  if (!(await insertShape(surface, `Generative ${method} ${material}`, material))) return;
  toast(
    `Created a body from the ${method} / ${material} outcome (${grouped(triangleCount(surface))} triangles, ${massText(mass)})`,
  );
}
