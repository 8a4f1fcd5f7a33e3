// Triangle files (STL in both its forms, OBJ) as one welded mesh.
import { add, cross, dot, scale, sub, type Vec3 } from '../../base/vec';
import { type TriMesh, weld } from '../meshops';
import { lidOf } from '../meshops/lids';

/** `format` is the extension of the file; everything but "obj" is read as STL. */
export function parseMeshFile(bytes: Uint8Array, format: string): TriMesh {
  const corners = format === 'obj' ? objCorners(text(bytes)) : stlCorners(bytes);
  if (!corners.length || corners.length % 9) throw new Error('No triangles found in the file');
  // "1,5" is none either, and not 1. One such corner would spoil every size and picture of the design.
  if (!corners.every(Number.isFinite)) throw new Error('The file holds a point that is no number');
  const mesh = weld(
    corners,
    new Uint32Array(corners.length / 3).map((_, i) => i),
  );
  if (!mesh.idx.length) throw new Error('No triangles found in the file');
  return mesh;
}

const text = (bytes: Uint8Array): string => new TextDecoder().decode(bytes);

function objCorners(file: string): Float64Array {
  const points: number[] = [];
  const corners: number[] = [];
  for (const line of file.split(/\r?\n/)) {
    const [kind, ...words] = line.trim().split(/\s+/);
    if (kind === 'v') points.push(...[0, 1, 2].map(i => Number(words[i])));
    if (kind !== 'f') continue;
    const face = words.map((word): Vec3 => {
      const n = Number.parseInt(word, 10);
      const at = 3 * (n < 0 ? points.length / 3 + n : n - 1);
      if (!(at >= 0 && at < points.length)) throw new Error('The OBJ file refers to a missing point');
      return [points[at], points[at + 1], points[at + 2]];
    });
    for (const i of trianglesIn(face)) corners.push(...face[i]);
  }
  return Float64Array.from(corners);
}

/** A fan from the first corner, unless that would go beyond the outline, as in an L. */
function trianglesIn(face: readonly Vec3[]): number[] {
  const fan = face.slice(2).flatMap((_, i) => [0, i + 1, i + 2]);
  if (face.length < 4) return fan;
  const normals = face.slice(2).map((p, i) => cross(sub(face[i + 1], face[0]), sub(p, face[0])));
  const n = normals.reduce(add);
  if (normals.every(one => dot(one, n) >= 0)) return fan;
  const filled = lidOf(
    Float64Array.from(face.flat()),
    [face.map((_, i) => i)],
    scale(n, -1 / Math.hypot(...n)),
  );
  return filled.length ? filled : fan;
}

const RECORD = 50;

function stlCorners(bytes: Uint8Array): Float64Array {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const count = bytes.length >= 84 ? view.getUint32(80, true) : -1;
  // The size decides: many binary files begin with the word "solid" as texts do.
  if (bytes.length !== 84 + RECORD * count) {
    const written = [...text(bytes).matchAll(/vertex\s+(\S+)\s+(\S+)\s+(\S+)/gi)];
    // Some programs write more behind the triangles.
    const isLonger = !written.length && count > 0 && bytes.length > 84 + RECORD * count;
    if (!isLonger) return Float64Array.from(written.flatMap(match => match.slice(1)), Number); // biome-ignore format: one line
  }
  const corners = new Float64Array(9 * count);
  for (let t = 0; t < count; t++)
    for (let i = 0; i < 9; i++) corners[9 * t + i] = view.getFloat32(84 + RECORD * t + 12 + 4 * i, true);
  return corners;
}
