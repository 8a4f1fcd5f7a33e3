/*
 * Writes the meshes into one buffer sized beforehand, with a single offset that moves on as each
 * triangle is visited.
 */
import { cross, norm, sub, type Vec3 } from '../../base/vec';
import { type ExportMesh, meshesOf, tris } from './meshes';

const HEADER = 80;
const TRIANGLE = 50;

/** Binary STL: a count, and for each triangle its normal and its corners. */
export function exportSTL(meshes: ExportMesh[] = meshesOf()): Uint8Array {
  const count = meshes.reduce((sum, mesh) => sum + mesh.triangles.length / 3, 0);
  // Two triangles take 80 + 4 + 2 × 50 = 184 bytes.
  const bytes = new Uint8Array(HEADER + 4 + TRIANGLE * count);
  new TextEncoder().encodeInto('Kelderon STL (mm)', bytes);
  const view = new DataView(bytes.buffer);
  view.setUint32(HEADER, count, true);
  let at = HEADER + 4;
  const write = (v: Vec3) => {
    for (let i = 0; i < 3; i++, at += 4) view.setFloat32(at, v[i], true);
  };
  for (const mesh of meshes)
    tris(mesh, (a, b, c) => {
      write(norm(cross(sub(b, a), sub(c, a))));
      write(a);
      write(b);
      write(c);
      // Skips the two attribute bytes that end each triangle; they stay zero.
      at += 2;
    });
  return bytes;
}
