import { triNormal } from './mesh';

/** A binary STL file with an empty header. */
export function stlBytes(pos: Float64Array, idx: Uint32Array): Uint8Array {
  const count = idx.length / 3;
  const view = new DataView(new ArrayBuffer(84 + 50 * count));
  view.setUint32(80, count, true);
  for (let t = 0, at = 84; t < count; t++, at += 50) {
    const normal = triNormal(pos, idx, t);
    for (let k = 0; k < 3; k++) {
      view.setFloat32(at + 4 * k, normal[k], true);
      for (let c = 0; c < 3; c++)
        view.setFloat32(at + 12 * (c + 1) + 4 * k, pos[3 * idx[3 * t + c] + k], true);
    }
  }
  return new Uint8Array(view.buffer);
}

/** As text: larger, but the corners keep all their digits. */
export function stlText(pos: Float64Array, idx: Uint32Array): string {
  const lines = ['solid mesh'];
  for (let t = 0; t < idx.length / 3; t++) {
    lines.push(`facet normal ${triNormal(pos, idx, t).slice(0, 3).join(' ')}`, 'outer loop');
    for (const i of idx.subarray(3 * t, 3 * t + 3))
      lines.push(`vertex ${pos[3 * i]} ${pos[3 * i + 1]} ${pos[3 * i + 2]}`);
    lines.push('endloop', 'endfacet');
  }
  return [...lines, 'endsolid mesh', ''].join('\n');
}
