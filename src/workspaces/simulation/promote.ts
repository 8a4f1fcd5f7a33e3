// The shape that an optimisation found becomes a mesh body of the design, in place of the bodies it came from.
import { insertMeshData } from '../../app/insert/models';
import { A } from '../../app/state';
import { showWorkspace } from '../../app/workspace/switch';
import { toBase64 } from '../../base/base64';
import { keptSurface } from '../../engine/fem/mesh/iso';
import { grouped } from '../../engine/fem/study/prepare';
import { stlBytes, triangleCount } from '../../engine/meshops';
import { toast } from '../../ui/messages';
import { simResults } from './state';

export async function simPromote(): Promise<void> {
  const results = simResults();
  const shape = results?.crit && keptSurface(results.mesh, results.crit, results.isoLevel);
  if (!shape) return toast('Solve a Shape Optimization study first');
  if (!shape.idx.length) return toast('Nothing is kept at this level — lower "Keep material above"', 'err');
  const bytes = stlBytes(shape.pos, shape.idx);
  showWorkspace('design');
  const shown = A.result.bodies.map(({ key }) => key).filter(key => !A.hidden.bodies.has(key));
  for (const key of shown) A.hidden.bodies.add(key);
  try {
    await insertMeshData({ path: 'Shape Optimized.stl', base64: toBase64(bytes), size: bytes.length });
  } catch (error) {
    for (const key of shown) A.hidden.bodies.delete(key);
    return toast((error as Error).message, 'err');
  }
  toast(
    `Promoted: the optimized shape is in the design as a mesh body (${grouped(triangleCount(shape))} triangles). The original body is hidden — click its eye in the browser to show it again.`,
  );
}
