// Where two faces run smoothly into each other, at the end of a fillet or at the seam of a cylinder, the edge is
// drawn fainter, so that the shape reads before its construction.
import { BufferAttribute, type BufferGeometry } from 'three';
import { toRadians } from '../base/numbers';
import { PointTable, SideTable } from '../base/weld';

const SMOOTH = Math.cos(toRadians(8));
const FAINT = Math.round(0.28 * 255);

/** A white colour for every line point, with the strength of its edge as alpha. */
export function edgeShades(faces: BufferGeometry, lines: BufferGeometry, allSharp: boolean): BufferAttribute {
  const points = lines.getAttribute('position').array;
  const shades = new Uint8Array((points.length / 3) * 4).fill(255);
  if (!allSharp) for (const i of smoothPoints(faces, points)) shades[4 * i + 3] = FAINT;
  return new BufferAttribute(shades, 4, true);
}

/** Line points whose segment lies between two triangles with the same normals along it. */
function smoothPoints(faces: BufferGeometry, points: ArrayLike<number>): number[] {
  const segments = points.length / 6;
  const table = new PointTable(2 * segments);
  const ids = Int32Array.from({ length: 2 * segments }, (_, i) => table.id(points, i));
  const sides = new SideTable(segments);
  const slots = Int32Array.from({ length: segments }, (_, i) => sides.slot(ids[2 * i], ids[2 * i + 1]));

  const positions = faces.getAttribute('position').array;
  const normals = faces.getAttribute('normal').array;
  const index = faces.index!.array;
  const place = new Int32Array(positions.length / 3);
  for (let i = 0; i < place.length; i++) place[i] = table.id(positions, i, false);

  const same = (a: number, b: number) =>
    normals[3 * a] * normals[3 * b] +
      normals[3 * a + 1] * normals[3 * b + 1] +
      normals[3 * a + 2] * normals[3 * b + 2] >=
    SMOOTH;
  const first = new Int32Array(sides.capacity).fill(-1); // index entry where the first triangle's side begins
  const smooth = new Uint8Array(sides.capacity);
  for (let i = 0; i < index.length; i++) {
    const a = index[i];
    const b = index[i % 3 === 2 ? i - 2 : i + 1];
    if (place[a] < 0 || place[b] < 0) continue;
    const slot = sides.slot(place[a], place[b], false);
    if (slot < 0) continue;
    if (first[slot] < 0) {
      first[slot] = i;
      continue;
    }
    const f = first[slot];
    let c = index[f];
    let d = index[f % 3 === 2 ? f - 2 : f + 1];
    if (place[c] !== place[a]) [c, d] = [d, c];
    smooth[slot] = same(a, c) && same(b, d) ? 1 : 0;
  }
  const out: number[] = [];
  slots.forEach((slot, s) => {
    if (smooth[slot]) out.push(2 * s, 2 * s + 1);
  });
  return out;
}
