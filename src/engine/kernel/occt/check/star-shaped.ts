// A skin that can be seen whole from one point inside, each place once, cannot run through itself. Most lofts and tubes
// are such, and a few hundred points tell.
import { inSteps } from '../../../../base/numbers';
import { add, cross, dot, len, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import { type TriMesh, vertexAt, weld } from '../../../meshops';
import type { KernelShape } from '../../types';
import {
  bordersOf,
  edgesOf,
  facesOf,
  isFlatFace,
  parameterRange,
  pointsOnEdge,
  solidsOf,
  surfacePoints,
  surfaceType,
  wireCount,
} from '../shape';
import { trianglesOf } from '../meshing';
import { oc } from '../runtime';
import { detached } from '../build';

/** How far each triangle's plane must lie from the point, of a skin as wide as 1: between its corners it bends. */
const ROOM = 0.04;
/** So much of a sheet that is seen from behind looks one way. */
const ONE_WAY = 0.6;
/** With more faces, these are small, and the nets take longer than they save. */
const MOST = 16;

const known = new WeakMap<KernelShape, boolean>();

/** False where that is not sure. */
export function isSeenWhole(shape: KernelShape): boolean {
  let isSeen = known.get(shape);
  if (isSeen === undefined) known.set(shape, (isSeen = look(shape)));
  return isSeen;
}

function look(shape: KernelShape): boolean {
  const faces = facesOf(shape);
  const isSolid = solidsOf(shape).length > 0;
  if (isSolid && faces.every(isFlatFace)) return isPlainSeen(shape);
  // Flat ends are closed by what lies between their rims and the middle of these.
  const flat = isSolid ? faces.filter(isFlatFace) : [];
  const bent = faces.filter(face => !flat.includes(face));
  if (bent.length > MOST || flat.some(face => wireCount(face) > 1)) return false;
  const ends = flat.flatMap(edgesOf);
  // Where they lie side by side, each is filled on its own.
  const fans = new Set(ends).size < ends.length ? flat.splice(0) : [];
  const steps = bent.length > 4 ? 10 : bent.length > 1 ? 14 : 20;
  const mesh = evenly(netsOn(bent, fans, steps));
  const rims = rimsOf(mesh.idx);
  if (!rims || (isSolid && rims.length !== flat.length)) return false;
  const { corners, sides } = sidesOf(mesh);
  const closedBy = (tips: Vec3[]) =>
    rims.flatMap((rim, k) =>
      rim.map((at, i): Side => [corners[rim[(i + 1) % rim.length]], corners[at], tips[k]]),
    );
  const middle = meanOf(corners);
  if (isStar(middle, [...sides, ...closedBy(rims.map(rim => meanOf(rim.map(i => corners[i]))))], isSolid)) return true; // biome-ignore format: one test
  if (isSolid || rims.length !== 1) return false;
  // A sheet that is open all around is looked at from far behind.
  const areas = sides.map(([a, b, c]) => cross(sub(b, a), sub(c, a)));
  const way = areas.reduce(add);
  if (len(way) < ONE_WAY * areas.reduce((sum, area) => sum + len(area), 0)) return false;
  const behind = (far: number) => add(middle, scale(norm(way), -far));
  return isStar(behind(2), [...sides, ...closedBy([behind(4)])], true);
}

/** Between flat faces alone. */
function isPlainSeen(solid: KernelShape): boolean {
  const faces = facesOf(solid);
  if (faces.length > MOST) return false;
  const isSeen = (triangles: TriMesh) => {
    const mesh = evenly(triangles);
    const { corners, sides } = sidesOf(mesh);
    return rimsOf(mesh.idx)?.length === 0 && isStar(meanOf(corners), sides, true);
  };
  // Fans are quickly made, but turn back on themselves where a face has a deep notch.
  const isFanned = faces.every(face => wireCount(face) === 1) && isSeen(netsOn([], faces, 1));
  return isFanned || isSeen(trianglesOf(detached(solid)));
}

type Side = [Vec3, Vec3, Vec3];

function sidesOf({ pos, idx }: TriMesh): { corners: Vec3[]; sides: Side[] } {
  const corners = Array.from({ length: pos.length / 3 }, (_, i) => vertexAt(pos, i));
  const sides: Side[] = [];
  for (let i = 0; i < idx.length; i += 3)
    sides.push([corners[idx[i]], corners[idx[i + 1]], corners[idx[i + 2]]]);
  return { corners, sides };
}

/** Whether a closed skin lies like a ball around some point near `o`: no side turns its back, and a look out meets one. */
function isStar(o: Vec3, sides: readonly Side[], isOutward: boolean): boolean {
  const planes = new Float64Array(4 * sides.length);
  let volume = 0;
  for (const [i, [a, b, c]] of sides.entries()) {
    const n = cross(sub(b, a), sub(c, a));
    volume += dot(n, sub(a, o));
    const u = norm(n);
    planes.set([...u, dot(u, a)], 4 * i);
  }
  if (isOutward && volume < 0) return false;
  const facing = Math.sign(volume);
  const from = pointBehind(planes, o, facing);
  if (!from) return false;
  const [[p, q, r]] = sides;
  const way = sub(add(add(scale(p, 0.37), scale(q, 0.33)), scale(r, 0.3)), from);
  const isMet = (side: Side) => {
    const [a, b, c] = side.map(corner => sub(corner, from));
    return [[a, b], [b, c], [c, a]].every(([s, t]) => dot(cross(s, t), way) * facing > 0); // biome-ignore format: sides
  };
  return sides.filter(isMet).length === 1;
}

/** A point with room to all planes, each of which pushes it away in turn. */
function pointBehind(planes: Float64Array, [x, y, z]: Vec3, facing: number): Vec3 | null {
  for (let round = 0; round < 40; round++) {
    let [least, worst] = [Infinity, 0];
    for (let i = 0; i < planes.length; i += 4) {
      const room = facing * (planes[i + 3] - planes[i] * x - planes[i + 1] * y - planes[i + 2] * z);
      if (room < least) [least, worst] = [room, i];
    }
    if (least > ROOM) return [x, y, z];
    const step = facing * (1.5 * ROOM - least);
    x -= step * planes[worst];
    y -= step * planes[worst + 1];
    z -= step * planes[worst + 2];
  }
  return null;
}

const meanOf = (points: readonly Vec3[]): Vec3 => scale(points.reduce(add), 1 / points.length);

/** As wide one way as the others, which changes nothing about it: a long tube is seen better. */
function evenly({ pos, idx }: TriMesh): TriMesh {
  const [low, high] = [Math.min, Math.max].map((pick, k) => {
    const ends = [0, 1, 2].map(() => (k ? -Infinity : Infinity));
    for (let i = 0; i < pos.length; i++) ends[i % 3] = pick(ends[i % 3], pos[i]);
    return ends;
  });
  const widest = Math.max(...high.map((v, i) => v - low[i]));
  const wide = high.map((v, i) => Math.max(v - low[i], 0.02 * widest));
  return weld(pos.map((v, i) => (v - low[i % 3]) / wide[i % 3]), idx, 1e-5); // biome-ignore format: one line
}

/** The corners along each open end, against the way of the sides there; null where ends touch. */
function rimsOf(idx: Uint32Array): number[][] | null {
  const count = idx.reduce((most, v) => Math.max(most, v), 0) + 1;
  const ways = new Set<number>();
  const each = (work: (a: number, b: number) => void) => {
    for (let i = 0; i < idx.length; i++) work(idx[i], idx[i % 3 === 2 ? i - 2 : i + 1]);
  };
  each((a, b) => ways.add(a * count + b));
  if (ways.size < idx.length) return null;
  const next = new Map<number, number>();
  let open = 0;
  each((a, b) => {
    if (ways.has(b * count + a)) return;
    next.set(a, b);
    open++;
  });
  if (next.size < open) return null;
  const rims: number[][] = [];
  for (const [first] of next) {
    const rim: number[] = [];
    for (let at: number | undefined = first; at !== undefined && next.has(at); ) {
      rim.push(at);
      const on: number = next.get(at)!;
      next.delete(at);
      at = on;
    }
    if (rim.length) rims.push(rim);
  }
  return rims;
}

/** Along their second parameter. */
const STRAIGHT = ['CYLINDRE', 'CONE'];

function netsOn(faces: readonly KernelShape[], fans: readonly KernelShape[], steps: number): TriMesh {
  // A face beside others has as many corners along their edge as they have.
  const isAlone = faces.length === 1 && !fans.length;
  const [pos, idx]: number[][] = [[], []];
  for (const face of faces) {
    const { u, v } = parameterRange(face);
    const rows = isAlone && STRAIGHT.includes(surfaceType(face)) ? 1 : steps;
    const along = ([from, to]: [number, number], count: number) =>
      inSteps(count).map(t => from + (to - from) * t);
    const first = pos.length / 3;
    surfacePoints(face, point => {
      for (const s of along(u, steps)) for (const t of along(v, rows)) pos.push(...point(s, t));
    });
    const isReversed = face.wrapped.Orientation() === oc().TopAbs_Orientation.TopAbs_REVERSED;
    for (let i = 0; i < steps; i++)
      for (let j = 0; j < rows; j++) {
        const a = first + i * (rows + 1) + j;
        const [b, c, d] = [a + 1, a + rows + 1, a + rows + 2];
        idx.push(...(isReversed ? [a, b, c, b, d, c] : [a, c, b, b, c, d]));
      }
  }
  for (const fan of fans) {
    const rows = bordersOf(fan).map(({ edge, way }) => {
      const row = pointsOnEdge(edge, inSteps(steps));
      return way < 0 ? row.toReversed() : row;
    });
    const tip = pos.length / 3;
    pos.push(...meanOf(rows.flat()));
    for (const row of rows) {
      const first = pos.length / 3;
      pos.push(...row.flat());
      for (let i = 0; i < steps; i++) idx.push(first + i, first + i + 1, tip);
    }
  }
  return { pos: Float64Array.from(pos), idx: Uint32Array.from(idx) };
}
