// Triangle files (STL in both its forms, OBJ) as one welded mesh.

/** Corners as x, y, z, one after another, and three of them for each triangle. */
export interface TriMesh {
  pos: Float64Array;
  idx: Uint32Array;
}

/** `format` is the extension of the file; everything but "obj" is read as STL. */
export function parseMeshFile(bytes: Uint8Array, format: string): TriMesh {
  const corners = format === 'obj' ? objCorners(text(bytes)) : stlCorners(bytes);
  if (!corners.length || corners.length % 9) throw new Error('No triangles found in the file');
  return weld({
    pos: Float64Array.from(corners),
    idx: Uint32Array.from({ length: corners.length / 3 }, (_, i) => i),
  });
}

const text = (bytes: Uint8Array): string => new TextDecoder().decode(bytes);

function objCorners(file: string): ArrayLike<number> {
  const points: number[] = [];
  const corners: number[] = [];
  for (const line of file.split(/\r?\n/)) {
    const [kind, ...words] = line.trim().split(/\s+/);
    if (kind === 'v') points.push(...[0, 1, 2].map(i => Number.parseFloat(words[i])));
    if (kind !== 'f') continue;
    const corner = (word: string) => {
      const n = Number.parseInt(word, 10);
      const at = 3 * (n < 0 ? points.length / 3 + n : n - 1);
      if (!(at >= 0 && at < points.length)) throw new Error('The OBJ file refers to a missing point');
      corners.push(points[at], points[at + 1], points[at + 2]);
    };
    for (let k = 1; k + 1 < words.length; k++) for (const i of [0, k, k + 1]) corner(words[i]);
  }
  return corners;
}

const RECORD = 50;

function stlCorners(bytes: Uint8Array): ArrayLike<number> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const count = bytes.length >= 84 ? view.getUint32(80, true) : -1;
  // The size decides: many binary files begin with the word "solid" as texts do.
  if (bytes.length !== 84 + RECORD * count)
    return [...text(bytes).matchAll(/vertex\s+(\S+)\s+(\S+)\s+(\S+)/g)].flatMap(([, ...xyz]) =>
      xyz.map(Number.parseFloat),
    );
  const corners = new Float64Array(9 * count);
  for (let t = 0; t < count; t++)
    for (let i = 0; i < 9; i++) corners[9 * t + i] = view.getFloat32(84 + RECORD * t + 12 + 4 * i, true);
  return corners;
}

/** Merges corners that fall on one point of a grid of `tol` millimetres. Triangles that shrink to a line go. */
export function weld({ pos, idx }: TriMesh, tol = 1e-5): TriMesh {
  const known = new Map<string, number>();
  const points: number[] = [];
  const merged = Array.from({ length: pos.length / 3 }, (_, v) => {
    const xyz = pos.subarray(3 * v, 3 * v + 3);
    const key = Array.from(xyz, c => Math.round(c / tol)).join();
    let at = known.get(key);
    if (at === undefined) {
      known.set(key, (at = points.length / 3));
      points.push(...xyz);
    }
    return at;
  });
  const corners: number[] = [];
  for (let t = 0; t < idx.length; t += 3) {
    const [a, b, c] = [merged[idx[t]], merged[idx[t + 1]], merged[idx[t + 2]]];
    if (a !== b && b !== c && c !== a) corners.push(a, b, c);
  }
  return { pos: Float64Array.from(points), idx: Uint32Array.from(corners) };
}
