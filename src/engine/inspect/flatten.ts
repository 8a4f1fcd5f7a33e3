// Lays triangles out in the plane, each against the side of a neighbour. What is left of their sides is the
// outline, and the seams that open where the shape is not developable.
import type { Vec2 } from '../../base/vec';
import { PointTable, SideTable } from '../../base/weld';
import { nextCorner } from '../meshops/mesh';
import type { Triangles } from './ray-tree';

export interface Flattened {
  /** From the origin, to the right and up. */
  segs: [Vec2, Vec2][];
  area: number;
  /** The widest gap of a seam, in percent of its length. */
  stretch: number;
}

const BETWEEN_PATCHES = 10;

/** A side has the number of the corner that it starts from. */
interface Sheet {
  /** The welded vertex of each corner. */
  vertex: Int32Array;
  face: Int32Array;
  /** For each side, the one that lies against it, or -1. */
  mate: Int32Array;
  length: Float64Array;
  /** x and y of each corner. */
  flat: Float64Array;
}

/**
 * A face that meets itself, as a cylinder does, is opened there: its triangles do not share those corners.
 * Where corners are not shared by design, as in a mesh body, `soup` says so.
 */
export function flattenFaces(faces: (Triangles & { soup?: boolean })[]): Flattened {
  const sheet = welded(faces);
  const { mate, length, flat, vertex } = sheet;
  const placed = new Uint8Array(sheet.face.length);
  const segs: Flattened['segs'] = [];
  const at = (corner: number): Vec2 => [flat[2 * corner], flat[2 * corner + 1]];
  const apart = (a: number, b: number) =>
    Math.sqrt((flat[2 * a] - flat[2 * b]) ** 2 + (flat[2 * a + 1] - flat[2 * b + 1]) ** 2);
  let [left, widest] = [0, 0];
  for (let seed = 0; seed < placed.length; seed++) {
    if (placed[seed]) continue;
    const outline: Flattened['segs'] = [];
    for (const t of layPatch(sheet, seed, placed))
      for (let side = 3 * t; side < 3 * t + 3; side++) {
        const other = mate[side];
        if (other >= 0) {
          const [start, end] =
            vertex[other] === vertex[side] ? [other, nextCorner(other)] : [nextCorner(other), other];
          const gap = Math.max(apart(side, start), apart(nextCorner(side), end));
          if (gap <= 0.001 * Math.max(1, length[side])) continue;
          widest = Math.max(widest, gap / length[side]);
        }
        outline.push([at(side), at(nextCorner(side))]);
      }
    left = putInRow(outline, left) + BETWEEN_PATCHES;
    for (const seg of outline) segs.push(seg);
  }
  const { area, isDevelopable } = measured(sheet);
  return { segs, area, stretch: isDevelopable ? 0 : Math.min(100, 100 * widest) };
}

function welded(faces: (Triangles & { soup?: boolean })[]): Sheet {
  const most = faces.reduce((sum, { idx }) => sum + idx.length, 0);
  const points = new PointTable(most, 1000);
  const [vertex, own, mate] = [0, 1, 2].map(() => new Int32Array(most));
  const face = new Int32Array(most / 3);
  const length = new Float64Array(most);
  const place = new Float64Array(3 * most);
  let count = 0;
  faces.forEach(({ pos, idx, soup }, f) => {
    for (let i = 0; i < idx.length; i += 3) {
      for (let k = 0; k < 3; k++) {
        const known = points.count;
        const v = (vertex[count + k] = points.id(pos, idx[i + k]));
        own[count + k] = soup ? v : idx[i + k];
        if (v === known)
          for (let axis = 0; axis < 3; axis++) place[3 * v + axis] = pos[3 * idx[i + k] + axis];
      }
      const [a, b, c] = [vertex[count], vertex[count + 1], vertex[count + 2]];
      if (a === b || b === c || c === a) continue;
      face[count / 3] = f;
      count += 3;
    }
  });

  const sides = new SideTable(count);
  const first = new Int32Array(sides.capacity).fill(-1);
  mate.fill(-1);
  for (let side = 0; side < count; side++) {
    const [a, b] = [3 * vertex[side], 3 * vertex[nextCorner(side)]];
    length[side] = Math.sqrt(
      (place[a] - place[b]) ** 2 + (place[a + 1] - place[b + 1]) ** 2 + (place[a + 2] - place[b + 2]) ** 2,
    );
    const slot = sides.slot(a, b);
    const other = first[slot];
    if (other < 0) first[slot] = side;
    if (other < 0 || mate[other] >= 0) continue;
    const sharesCorners = own[side] + own[nextCorner(side)] === own[other] + own[nextCorner(other)];
    if (!sharesCorners && face[Math.floor(side / 3)] === face[Math.floor(other / 3)]) continue;
    mate[side] = other;
    mate[other] = side;
  }
  return { vertex, mate, length, face: face.subarray(0, count / 3), flat: new Float64Array(2 * count) };
}

/** The triangles of a patch, breadth first. A face is finished before the next is begun, so none is cut across. */
function layPatch({ vertex, face, mate, length, flat }: Sheet, seed: number, placed: Uint8Array): number[] {
  const patch: number[] = [];
  /** Puts the third corner of a side's triangle to its left (1) or right (-1). */
  const finish = (side: number, hand: number) => {
    const [end, third] = [nextCorner(side), nextCorner(nextCorner(side))];
    const [x, y] = [flat[2 * side], flat[2 * side + 1]];
    const [dx, dy] = [flat[2 * end] - x, flat[2 * end + 1] - y];
    const base = Math.sqrt(dx * dx + dy * dy) || 1e-9;
    const along = (length[third] ** 2 - length[end] ** 2 + base * base) / (2 * base);
    const height = hand * Math.sqrt(Math.max(0, length[third] ** 2 - along * along));
    flat[2 * third] = x + (along * dx - height * dy) / base;
    flat[2 * third + 1] = y + (along * dy + height * dx) / base;
    const t = Math.floor(side / 3);
    placed[t] = hand > 0 ? 1 : 2;
    patch.push(t);
  };
  const cross = (side: number) => {
    const other = mate[side];
    if (placed[Math.floor(other / 3)]) return;
    const runsAlike = vertex[other] === vertex[side];
    flat.copyWithin(2 * (runsAlike ? other : nextCorner(other)), 2 * side, 2 * side + 2);
    flat.copyWithin(
      2 * (runsAlike ? nextCorner(other) : other),
      2 * nextCorner(side),
      2 * nextCorner(side) + 2,
    );
    const hand = placed[Math.floor(side / 3)] === 1 ? 1 : -1;
    finish(other, runsAlike ? -hand : hand);
  };

  flat[6 * seed + 2] = length[3 * seed];
  finish(3 * seed, 1);
  const borders: number[] = [];
  for (let done = 0, crossed = 0; done < patch.length || crossed < borders.length; ) {
    if (done === patch.length) {
      cross(borders[crossed++]);
      continue;
    }
    const t = patch[done++];
    for (let side = 3 * t; side < 3 * t + 3; side++) {
      if (mate[side] < 0) continue;
      if (face[Math.floor(mate[side] / 3)] === face[t]) cross(side);
      else borders.push(side);
    }
  }
  return patch;
}

/** Turns a patch so that most of its outline is level, moves it to begin at `left`, and tells where it ends. */
function putInRow(outline: Flattened['segs'], left: number): number {
  const directions = new Map<number, number>();
  let [angle, most] = [0, 0];
  for (const [[x0, y0], [x1, y1]] of outline) {
    const own = (Math.atan2(y1 - y0, x1 - x0) + Math.PI) % Math.PI;
    const key = Math.round((own / Math.PI) * 720) % 720;
    const total = (directions.get(key) ?? 0) + Math.hypot(x1 - x0, y1 - y0);
    directions.set(key, total);
    if (total > most) [angle, most] = [own, total];
  }
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const ends = outline.flat();
  let [x0, y0, x1] = [Infinity, Infinity, -Infinity];
  for (const p of ends) {
    [p[0], p[1]] = [p[0] * cos + p[1] * sin, p[1] * cos - p[0] * sin];
    [x0, y0, x1] = [Math.min(x0, p[0]), Math.min(y0, p[1]), Math.max(x1, p[0])];
  }
  for (const p of ends) [p[0], p[1]] = [p[0] - x0 + left, p[1] - y0];
  return ends.length ? left + x1 - x0 : left;
}

/** A belt of faces opens at a seam too, but is developable: the angles round each inner vertex make a full turn. */
function measured({ vertex, mate, length, face }: Sheet): { area: number; isDevelopable: boolean } {
  const turns = new Float64Array(vertex.length);
  let area = 0;
  for (let side = 0; side < 3 * face.length; side++) {
    const [a, opposite, b] = [length[side], length[nextCorner(side)], length[nextCorner(nextCorner(side))]];
    const cos = Math.max(-1, Math.min(1, (a * a + b * b - opposite * opposite) / (2 * a * b)));
    turns[vertex[side]] += Math.acos(cos);
    if (side % 3 === 0) area += (a * b * Math.sqrt(1 - cos * cos)) / 2;
    if (mate[side] < 0) turns[vertex[side]] = turns[vertex[nextCorner(side)]] = Number.NaN;
  }
  const defect = turns.reduce((sum, turn) => (turn > 0 ? sum + 2 * Math.PI - turn : sum), 0);
  const sharpest = turns.reduce(
    (most, turn) => (turn > 0 ? Math.max(most, Math.abs(2 * Math.PI - turn)) : most),
    0,
  );
  return { area, isDevelopable: Math.max(Math.abs(defect), sharpest) < 1e-3 };
}
