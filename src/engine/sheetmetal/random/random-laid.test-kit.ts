// For tests: sheets at random that are cut while they are folded, partly unfolded or flat, and beside them where each
// point of the sheet lies then, by arithmetic of its own.
import { dice } from '../../../base/dice.test-kit';
import { toRadians } from '../../../base/numbers';
import { add, scale, sub, type Vec3 } from '../../../base/vec';
import { flange, plate } from '../sheets.test-kit';

const T = 2.5;
const K = 0.44;

interface Frame {
  o: Vec3;
  /** Along the bend, away from the sheet, and to the side that it curls to. */
  u: Vec3;
  w: Vec3;
  n: Vec3;
}

interface Wall {
  id: string;
  /** The frame of its edge; of a lip, on the end of the wall that it stands on. */
  edge: Frame | { on: Wall };
  R: number;
  theta: number;
  BA: number;
  leg: number;
  width: number;
}

/** The ids of the walls whose bends lie flat. */
export type Lay = ReadonlySet<string>;

const at = ({ o, u, w, n }: Frame, [x, y, s]: Vec3): Vec3 =>
  add(add(o, scale(w, x)), add(scale(n, y), scale(u, s)));

const frameOf = ({ edge }: Wall, lay: Lay): Frame => {
  if (!('on' in edge)) return edge;
  const wall = legOf(edge.on, lay);
  return { ...wall, o: at(wall, [edge.on.BA + edge.on.leg, 0, 0]) };
};

/** The frame of the straight part behind a bend, in which x counts on as it does in the flat. */
function legOf(wall: Wall, lay: Lay): Frame {
  const frame = frameOf(wall, lay);
  if (lay.has(wall.id)) return frame;
  const [cos, sin] = [Math.cos(wall.theta), Math.sin(wall.theta)];
  const w = add(scale(frame.w, cos), scale(frame.n, sin));
  const n = sub(scale(frame.n, cos), scale(frame.w, sin));
  const start = at(frame, [wall.R * sin, wall.R - wall.R * cos, 0]);
  return { o: sub(start, scale(w, wall.BA)), u: frame.u, w, n };
}

interface Cut {
  lay: Lay;
  has(p: Vec3): boolean;
}

/** A point of the sheet: on its base, or on the straight part of a wall. */
export interface Spot {
  where(lay: Lay): Vec3;
  isCut: boolean;
  /** So close to the wall of a cut that it decides nothing. */
  isNear: boolean;
}

export function randomLaid(seed: number) {
  const d = dice(seed);
  const num = (low: number, high: number) => d.between(low, high, 0.1);
  const [w, h] = [num(60, 140), num(50, 100)];
  const records: object[] = plate(w, h);
  const walls: Wall[] = [];

  const addWall = (edge: Wall['edge'], width: number): Wall => {
    const [R, angle, length] = [d.pick([0.5, 1, 2.5]), d.pick([90, 90, 60, 30, 120]), num(12, 25)];
    const theta = toRadians(angle);
    const wall = { id: `f${walls.length}`, edge, R, theta, BA: theta * (R + K * T), leg: length, width };
    const height = length + (R + T) * Math.tan(theta / 2);
    const middle = at(frameOf(wall, new Set()), [0, 0, width / 2]);
    records.push(flange(wall.id, [middle], { angle, radius: R, height, k: K, position: 'outside' }));
    walls.push(wall);
    return wall;
  };
  const n: Vec3 = [0, 0, 1];
  const edges: Frame[] = [
    { o: [w, 0, T], u: [0, 1, 0], w: [1, 0, 0], n },
    { o: [0, 0, T], u: [0, 1, 0], w: [-1, 0, 0], n },
  ];
  for (const edge of edges.slice(d.below(2))) {
    const wall = addWall(edge, h);
    if (d.next() < 0.6) addWall({ on: wall }, h);
  }

  const spotOn = (wall: Wall | undefined, inset: number, off = T / 2): Spot['where'] => {
    const p: Vec3 = [num(inset, w - inset), num(inset, h - inset), T - off];
    if (!wall) return () => p;
    const x = wall.BA + num(inset, wall.leg - inset);
    return lay => at(legOf(wall, lay), [x, -off, p[1]]);
  };
  const anyWall = () => d.pick([undefined, ...walls]);

  const cuts: Cut[] = [];
  let lay: Lay = new Set();
  const cut = () => {
    const [c, size] = [spotOn(anyWall(), 3)(lay), [num(2, 15), num(2, 15), num(2, 15)]];
    const [x, y, z] = size;
    const [id, now] = [`c${cuts.length}`, lay];
    records.push({ id, type: 'box', w: x, d: y, h: z, at: [c[0], c[1], c[2] - z / 2], op: 'cut' });
    cuts.push({ lay: now, has: p => p.every((v, i) => Math.abs(v - c[i]) < size[i] / 2) });
  };
  if (d.next() < 0.5) cut();
  lay = new Set(walls.map(({ id }) => id).filter(() => d.next() < 0.6));
  if (lay.size) {
    records.push({ id: 'unfold', type: 'unfold', bends: [...lay] });
    cut();
    records.push({ id: 'refold', type: 'refold' });
  }
  lay = new Set();
  if (d.next() < 0.5) cut();

  const spots = Array.from({ length: 400 }, () => spotFrom(spotOn(anyWall(), 0.5), cuts));
  return { records, spots, isFlat: new Set(walls.map(({ id }) => id)) };
}

function spotFrom(where: Spot['where'], cuts: readonly Cut[]): Spot {
  const NEAR = 0.05;
  const around = [0, 1, 2].flatMap(i => [-NEAR, NEAR].map(by => ({ i, by })));
  const isIn = (i: number, by: number) =>
    cuts.some(({ lay, has }) => has(where(lay).map((v, k) => (k === i ? v + by : v)) as Vec3));
  const isCut = isIn(0, 0);
  return { where, isCut, isNear: around.some(({ i, by }) => isIn(i, by) !== isCut) };
}
