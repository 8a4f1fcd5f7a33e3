// Binary glTF: metres with Y up, which one node above all bodies sees to.
import { joinBytes } from '../../base/zip';
import { type ShadedMesh, shadedMeshesOf } from './meshes';

/**
 * Codes that glTF shares with WebGL: two component types, then two buffer view targets.
 */
const FLOAT = 5126;
const UINT = 5125;
const VERTICES = 34962;
const INDICES = 34963;
/**
 * Sine and cosine of 45°, half of a quarter turn. As the quaternion [-TURN, 0, 0, TURN] they turn
 * by -90° about X, so (0, 0, 1) lands on (0, 1, 0).
 */
const TURN = Math.SQRT1_2;

export async function exportGLB(meshes: ShadedMesh[] = shadedMeshesOf()): Promise<Uint8Array> {
  const data: Uint8Array[] = [];
  const bufferViews: object[] = [];
  const accessors: object[] = [];
  let length = 0;

  // Appends one list as a buffer view with its accessor and returns the accessor's index, which is
  // the new length from push less one. Both list types hold four-byte values, so each offset stays
  // a multiple of four.
  function add(list: Float32Array | Uint32Array, type: 'VEC3' | 'SCALAR', more: object = {}): number {
    const isFloat = list instanceof Float32Array;
    bufferViews.push({
      buffer: 0,
      byteOffset: length,
      byteLength: list.byteLength,
      target: isFloat ? VERTICES : INDICES,
    });
    data.push(new Uint8Array(list.buffer, list.byteOffset, list.byteLength));
    length += list.byteLength;
    const count = type === 'VEC3' ? list.length / 3 : list.length;
    const componentType = isFloat ? FLOAT : UINT;
    return accessors.push({ bufferView: bufferViews.length - 1, componentType, count, type, ...more }) - 1;
  }

  // Has to run before the scene is put together, since its add calls fill accessors, bufferViews
  // and length.
  const written = meshes.map(({ name, positions, normals, triangles }) => ({
    name,
    primitives: [
      {
        attributes: { POSITION: add(positions, 'VEC3', extent(positions)), NORMAL: add(normals, 'VEC3') },
        indices: add(Uint32Array.from(triangles), 'SCALAR'),
        material: 0,
      },
    ],
  }));
  // Node 0 is the parent, so body i becomes node i + 1 while its mesh stays number i.
  const bodies = meshes.map(({ name }, mesh) => ({ name, mesh }));
  const all = {
    children: bodies.map((_, i) => i + 1),
    scale: [0.001, 0.001, 0.001],
    rotation: [-TURN, 0, 0, TURN],
  };
  const scene = {
    asset: { version: '2.0', generator: 'Kelderon' },
    scene: 0,
    scenes: [{ nodes: [0] }],
    nodes: [all, ...bodies],
    meshes: written,
    materials: [MATERIAL],
    accessors,
    bufferViews,
    buffers: [{ byteLength: length }],
  };
  const json = new TextEncoder().encode(JSON.stringify(scene));
  return container(json, joinBytes(data));
}

const MATERIAL = {
  // #AAB2BC as linear light, which is how glTF counts.
  pbrMetallicRoughness: {
    baseColorFactor: [0.4019, 0.4452, 0.5029, 1],
    metallicFactor: 0.3,
    roughnessFactor: 0.5,
  },
};

/**
 * The smallest and largest value on each axis, with i % 3 picking the axis. glTF demands these
 * bounds for POSITION, but not for normals.
 */
function extent(p: Float32Array): { min: number[]; max: number[] } {
  const min = [Infinity, Infinity, Infinity];
  const max = [-Infinity, -Infinity, -Infinity];
  for (let i = 0; i < p.length; i++) {
    min[i % 3] = Math.min(min[i % 3], p[i]);
    max[i % 3] = Math.max(max[i % 3], p[i]);
  }
  return { min, max };
}

/** A header, then the scene and the numbers, each padded to four bytes. */
function container(json: Uint8Array, numbers: Uint8Array): Uint8Array {
  // Bytes missing up to the next multiple of four: a length of 5 gives 3, and 8 gives 0.
  const pad = (length: number) => -length & 3;
  const head = (...words: number[]) => new Uint8Array(Uint32Array.from(words).buffer);
  // Padded with spaces, which JSON allows at its end.
  const text = joinBytes([json, new Uint8Array(pad(json.length)).fill(0x20)]);
  const total = 12 + 8 + text.length + 8 + numbers.length;
  return joinBytes([
    head(0x46546c67, 2, total),
    head(text.length, 0x4e4f534a),
    text,
    head(numbers.length, 0x004e4942),
    numbers,
  ]);
}
