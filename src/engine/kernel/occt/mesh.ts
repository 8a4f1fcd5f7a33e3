// Triangles and edge lines of a shape, for the display.
import type { Vec3 } from '../../../base/vec';
import type { KernelShape, ShapeMesh } from '../types';
import { pointOnEdge } from './edges';
import type { R } from './kernel';
import { edgesOf, facesOf, hashOf } from './topology';

/** `tolerance` in millimetres, `angularTolerance` in radians. */
export function meshShape(shape: KernelShape, tolerance: number, angularTolerance: number): ShapeMesh {
  const options = { tolerance, angularTolerance };
  const meshData = (shape as any as InstanceType<typeof R.Solid>).mesh(options);
  const edgeData = (shape as any as InstanceType<typeof R.Solid>).meshEdges(options);
  return {
    meshData,
    edgeData,
    edgeMids: new Map(edgesOf(shape).map((edge): [number, Vec3] => [hashOf(edge), pointOnEdge(edge, 0.5)])),
    faces: new Map(facesOf(shape).map(face => [hashOf(face), face])),
  };
}
