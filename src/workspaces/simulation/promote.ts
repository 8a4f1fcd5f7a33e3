// The shape that an optimisation found becomes a mesh body of the design, in place of the bodies it came from.
import { stillOpen } from '../../app/document/still-open';
import { insertMeshData } from '../../app/insert/models';
import { setLook } from '../../app/looks/set-look';
import { A } from '../../app/state';
import { showWorkspace } from '../../app/workspace/switch';
import { toBase64 } from '../../base/base64';
import { keptSurface } from '../../engine/fem/mesh/iso';
import { grouped } from '../../engine/fem/study/prepare';
import { stlBytes, type TriMesh, triangleCount } from '../../engine/meshops';
import { toast } from '../../ui/messages';
import { askedMaterial } from './model';
import { simResults, simStudy } from './state';

/** Goes to the design and puts the surface into it. False when that failed, which has been said. */
export async function insertShape({ pos, idx }: TriMesh, name: string, material?: string): Promise<boolean> {
  const bytes = stlBytes(pos, idx);
  const before = new Set(A.result.bodies.map(({ key }) => key));
  showWorkspace('design');
  const isOpen = stillOpen();
  try {
    await insertMeshData({ path: `${name}.stl`, base64: toBase64(bytes), size: bytes.length });
  } catch (error) {
    toast((error as Error).message, 'err');
    return false;
  }
  if (!isOpen()) return false;
  const made = A.result.bodies.map(({ key }) => key).filter(key => !before.has(key));
  if (material) setLook(made, { material });
  return made.length > 0;
}

export async function simPromote(): Promise<void> {
  const results = simResults();
  const shape = results?.crit && keptSurface(results.mesh, results.crit, results.isoLevel);
  if (!shape) return toast('Solve a Shape Optimization study first');
  if (!shape.idx.length) return toast('Nothing is kept at this level — lower "Keep material above"', 'err');
  // Without it, a study of the new body would take a plastic part for steel.
  const material = askedMaterial(simStudy()!);
  const shown = A.result.bodies.map(({ key }) => key).filter(key => !A.hidden.bodies.has(key));
  for (const key of shown) A.hidden.bodies.add(key);
  if (await insertShape(shape, 'Shape Optimized', material))
    toast(
      `Promoted: the optimized shape is in the design as a mesh body (${grouped(triangleCount(shape))} triangles). The original body is hidden — click its eye in the browser to show it again.`,
    );
  else for (const key of shown) A.hidden.bodies.delete(key);
}
