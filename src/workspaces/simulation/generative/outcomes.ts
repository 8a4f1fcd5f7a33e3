// The outcome that is selected: its surface, and its way into the design as a mesh body.
import { insertMeshData } from '../../../app/insert/models';
import { setLook } from '../../../app/looks/set-look';
import { A } from '../../../app/state';
import { showWorkspace } from '../../../app/workspace/switch';
import { toBase64 } from '../../../base/base64';
import { keptSurface } from '../../../engine/fem/mesh/iso';
import { grouped } from '../../../engine/fem/study/prepare';
import type { StudyResults } from '../../../engine/fem/study/types';
import { type GenerativeOutcome, type GenerativeShape, METHODS } from '../../../engine/generative';
import { stlBytes, type TriMesh, triangleCount } from '../../../engine/meshops';
import { toast } from '../../../ui/messages';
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
  const [method, bytes] = [METHODS[outcome.method], stlBytes(surface.pos, surface.idx)];
  const before = new Set(A.result.bodies.map(({ key }) => key));
  showWorkspace('design');
  try {
    await insertMeshData({
      path: `Generative ${method} ${material}.stl`,
      base64: toBase64(bytes),
      size: bytes.length,
    });
  } catch (error) {
    return toast((error as Error).message, 'err');
  }
  const made = A.result.bodies.map(({ key }) => key).filter(key => !before.has(key));
  if (!made.length) return;
  setLook(made, { material });
  toast(
    `Created a body from the ${method} / ${material} outcome (${grouped(triangleCount(surface))} triangles, ${massText(mass)})`,
  );
}
