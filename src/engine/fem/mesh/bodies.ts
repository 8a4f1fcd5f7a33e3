/*
 * Concatenates the vertices of several meshes and shifts their indices to match, without welding.
 */
import type { TriMesh } from '../../meshops/mesh';

/** Their triangles in one mesh, body by body. */
export function together(bodies: TriMesh[]): TriMesh {
  // A lone body comes back itself, sharing its arrays.
  if (bodies.length === 1) return bodies[0];
  const pos = new Float64Array(bodies.reduce((sum, body) => sum + body.pos.length, 0));
  const idx = new Uint32Array(bodies.reduce((sum, body) => sum + body.idx.length, 0));
  let [numbers, corners] = [0, 0];
  for (const body of bodies) {
    pos.set(body.pos, numbers);
    // Three numbers make a vertex: after 12 of them, index 0 becomes 4.
    for (const vertex of body.idx) idx[corners++] = vertex + numbers / 3;
    numbers += body.pos.length;
  }
  return { pos, idx };
}
