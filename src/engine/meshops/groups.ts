// Face groups: the triangles that make one smooth face to the eye.
import { toRadians } from '../../base/numbers';
import { Sets } from '../../base/sets';
import { neighboursOf } from './edges';
import { triangleOf, triNormal } from './mesh';

export interface Segmentation {
  /** The group of every triangle; groups are numbered as they are first met. */
  gid: Int32Array;
  count: number;
}

/** Neighbours that meet at `angle` degrees or less are of one group. Groups below `minTris` join a larger one. */
export function segmentMesh(pos: Float64Array, idx: Uint32Array, angle = 20, minTris = 1): Segmentation {
  const triangles = idx.length / 3;
  const beyond = neighboursOf(idx);
  const normals = new Float64Array(4 * triangles);
  for (let t = 0; t < triangles; t++) normals.set(triNormal(pos, idx, t), 4 * t);
  const limit = Math.cos(toRadians(angle));
  const smooth = new Sets(triangles);
  beyond.forEach((u, side) => {
    const t = triangleOf(side);
    if (u < t) return;
    let cosine = 0;
    for (let k = 0; k < 3; k++) cosine += normals[4 * t + k] * normals[4 * u + k];
    if (cosine >= limit) smooth.join(u, t);
  });

  const groups = new Int32Array(triangles).map((_, t) => smooth.root(t));
  if (minTris > 1) absorbSmall(groups, beyond, minTris);
  const numbers = new Map<number, number>();
  const gid = groups.map(group => {
    if (!numbers.has(group)) numbers.set(group, numbers.size);
    return numbers.get(group)!;
  });
  return { gid, count: numbers.size };
}

function absorbSmall(groups: Int32Array, beyond: Int32Array, minTris: number): void {
  const sizes = new Int32Array(groups.length);
  for (const group of groups) sizes[group]++;
  for (let t = 0; t < groups.length; t++) {
    if (sizes[groups[t]] >= minTris) continue;
    const host = beyond.subarray(3 * t, 3 * t + 3).find(u => u >= 0 && sizes[groups[u]] >= minTris);
    if (host === undefined) continue;
    sizes[groups[t]]--;
    groups[t] = groups[host];
    sizes[groups[t]]++;
  }
}
