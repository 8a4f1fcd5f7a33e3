// What can be read from the outline of a round part. Its front face is at the largest Z; lengths are millimetres.

/** A face square to the axis is two stations at one Z. */
export type LatheStation = [z: number, outer: number, bore: number];
/** From the back of the part to its front. */
export type Stations = LatheStation[];
export type Outline = [z: number, radius: number][];

export const OUTER = 1;
export const BORE = 2;
type Column = typeof OUTER | typeof BORE;

const SAME = 1e-6;

export function extent(P: Stations) {
  const [outer, bore] = [OUTER, BORE].map(column => P.map(station => station[column]));
  return {
    zMin: P[0][0],
    zMax: P.at(-1)![0],
    rMax: Math.max(...outer),
    rMin: Math.min(...outer),
    bore: Math.max(...bore),
  };
}

/** A step counts at its high side. */
export function at(P: Stations, z: number, column: Column = OUTER): number {
  const here = P.filter(station => Math.abs(station[0] - z) < SAME);
  if (here.length) return Math.max(...here.map(station => station[column]));
  const i = P.findIndex(station => station[0] > z);
  if (i <= 0) return P.at(i)![column];
  const [a, b] = [P[i - 1], P[i]];
  return a[column] + ((b[column] - a[column]) * (z - a[0])) / (b[0] - a[0]);
}

/** The largest outer radius between two heights; a wall right at either does not count. */
export function highest(P: Stations, back: number, front: number): number {
  const [from, to] = [back + 10 * SAME, front - 10 * SAME];
  const between = P.filter(([z]) => z > from && z < to).map(station => station[OUTER]);
  return Math.max(at(P, from), at(P, to), ...between);
}

/** Where the line between two stations has a radius. */
function crossing(a: LatheStation, b: LatheStation, radius: number, column: Column = OUTER): number {
  const t = (radius - a[column]) / (b[column] - a[column]);
  return a[0] + (b[0] - a[0]) * Math.max(0, Math.min(1, t || 0));
}

/** The way in which a radius of this column grows into the path of a tool. */
const towards = (column: Column) => (column === OUTER ? 1 : -1);

function firstHit(P: Stations, radius: number, column: Column): number | null {
  const i = P.findLastIndex(station => towards(column) * (station[column] - radius) > SAME);
  if (i < 0) return null;
  return i === P.length - 1 ? P[i][0] : crossing(P[i + 1], P[i], radius, column);
}

/** Where a pass from the front first meets the part with its stock to leave. */
export const firstHitOuter = (P: Stations, r: number, leave: number) => firstHit(P, r - leave, OUTER);
export const firstHitInner = (P: Stations, r: number, leave: number) => firstHit(P, r + leave, BORE);

function reachable(P: Stations, column: Column): Outline {
  let radius = P.at(-1)![column];
  const outline: Outline = [[P.at(-1)![0], radius]];
  for (let i = P.length - 2; i >= 0; i--) {
    if (towards(column) * (P[i][column] - radius) <= 0) continue;
    outline.push([crossing(P[i + 1], P[i], radius, column), radius], [P[i][0], P[i][column]]);
    radius = P[i][column];
  }
  return [...outline, [P[0][0], radius]];
}

/** What a tool fed from the front can follow, front first: it goes straight over grooves and recesses. */
export const reachableOuter = (P: Stations): Outline => reachable(P, OUTER);
export const reachableInner = (P: Stations): Outline => reachable(P, BORE);

export interface Groove {
  /** Its back end and its front end. */
  z0: number;
  z1: number;
  floor: number;
  /** The lower of its two walls. */
  top: number;
}

/** Back one first. */
export function findGrooves(P: Stations, minDepth = 0.05): Groove[] {
  const runningMost = (stations: Stations) => {
    let most = 0;
    return stations.map(station => (most = Math.max(most, station[OUTER])));
  };
  const [behind, ahead] = [runningMost(P), runningMost(P.toReversed()).reverse()];
  const envelope = P.map((_, i) => Math.min(behind[i], ahead[i]));
  const sunk = (i: number) => envelope[i] - P[i][OUTER] > minDepth;
  const grooves: Groove[] = [];
  for (let first = 1; first < P.length - 1; first++) {
    if (!sunk(first) || sunk(first - 1)) continue;
    let last = first;
    while (sunk(last + 1)) last++;
    const top = Math.min(...envelope.slice(first, last + 1));
    grooves.push({
      z0: crossing(P[first - 1], P[first], top - minDepth),
      z1: crossing(P[last], P[last + 1], top - minDepth),
      floor: Math.min(...P.slice(first, last + 1).map(station => station[OUTER])),
      top,
    });
  }
  return grooves.filter(({ z0, z1 }) => z1 - z0 > 0.02);
}

/** The steps up that stand higher than all in front of them, front one first. */
export function findShoulders(P: Stations, minStep = 0.2): { z: number; r1: number; r2: number }[] {
  const shoulders = [];
  let most = 0;
  for (let i = P.length - 1; i > 0; i--) {
    const [[za, r1], [zb, r2]] = [P[i], P[i - 1]];
    most = Math.max(most, r1);
    if (za - zb < 0.01 && r2 - most > minStep) shoulders.push({ z: (za + zb) / 2, r1, r2 });
  }
  return shoulders;
}
