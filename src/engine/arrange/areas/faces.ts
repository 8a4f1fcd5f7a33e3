// The enclosed areas of a graph: outlines, holes, nesting, and a point inside each.
import { boxOf } from '../../../base/box2';
import { inPoly } from '../../../base/polygon';
import { Sets } from '../../../base/sets';
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import type { SketchLoop, SketchRegion } from '../../sketchcore/types';
import type { Graph } from './half-edges';
import { loopSplitter, makeLoop, type TracedLoop } from './loops';

const NO_AREA = 1e-8;

/** True when the point lies in the region and in none of its holes. */
export const regionHas = (region: Pick<SketchRegion, 'outer' | 'holes'>, p: Vec2): boolean =>
  inPoly(p, region.outer.pts) && !region.holes.some(hole => inPoly(p, hole.pts));

const idsOf = (loop: SketchLoop) => (loop.kind === 'path' ? loop.segs.map(({ id }) => id) : [loop.id]);

/** The ids of the curves around an area, without those of its holes. */
export const around = ({ outer }: SketchRegion): string[] => [
  ...new Set(idsOf(outer).filter(id => id !== undefined)),
];

/** With those of its holes. */
export const idsAround = ({ outer, holes }: SketchRegion): Set<string> =>
  new Set([outer, ...holes].flatMap(idsOf).filter(id => id !== undefined));

const SCAN_LINES = [0.5, 0.375, 0.625, 0.25, 0.75, 0.125, 0.875, 0.431, 0.569];

/** The middle of the widest stretch that some level lines have inside the face. */
function insidePoint(face: SketchRegion): Vec2 | null {
  let low = Infinity;
  let high = -Infinity;
  for (const [, y] of face.outer.pts) {
    if (y < low) low = y;
    if (y > high) high = y;
  }
  const stretches: Stretch[] = [];
  const xs: number[] = [];
  for (const f of SCAN_LINES) {
    const y = low + f * (high - low);
    xs.length = 0;
    levelCrossings(face.outer.pts, y, xs);
    for (const hole of face.holes) levelCrossings(hole.pts, y, xs);
    if (xs.length > 2) xs.sort((a, b) => a - b);
    else if (xs[0] > xs[1]) xs.reverse();
    for (let i = 0; i + 1 < xs.length; i += 2)
      if (xs[i + 1] - xs[i] > 1e-6)
        stretches.push({ width: xs[i + 1] - xs[i], middle: [(xs[i] + xs[i + 1]) / 2, y] });
  }
  // A level line may just touch a hole, or a corner.
  const step = 1e-3 * (high - low);
  const isCorner = ({ width, middle: [x, y] }: Stretch) =>
    [face.outer, ...face.holes].some(({ pts }) =>
      pts.some(p => Math.abs(p[1] - y) < step && Math.abs(p[0] - x) < 1e-3 * width),
    );
  const isFree = (one: Stretch) => {
    const [x, y] = one.middle;
    return [y, y - step, y + step].every(level => regionHas(face, [x, level])) && !isCorner(one);
  };
  const widest = widestOf(stretches);
  if (!widest || isFree(widest)) return widest?.middle ?? null;
  const free = widestOf(stretches.filter(isFree)) ?? widest;
  return regionHas(face, free.middle) ? free.middle : null;
}

interface Stretch {
  width: number;
  middle: Vec2;
}

const widestOf = (stretches: Stretch[]): Stretch | undefined =>
  stretches.reduce<Stretch | undefined>(
    (best, one) => (best && one.width <= best.width * (1 + 1e-9) ? best : one),
    undefined,
  );

function levelCrossings(poly: Vec2[], y: number, xs: number[]): void {
  let a = poly[poly.length - 1];
  for (const b of poly) {
    if (b[1] > y !== a[1] > y) xs.push(((a[0] - b[0]) * (y - b[1])) / (a[1] - b[1]) + b[0]);
    a = b;
  }
}

/** For faces too thin for a level line: a step to the left of the outline. */
function pointBesideOutline({ H }: Graph, face: SketchRegion, outline: number[]): Vec2 {
  const size = Math.sqrt(Math.max(face.area, 1e-12));
  for (const step of [0.01, 0.001, 0.1, 0.0001, 0.3])
    for (const h of outline) {
      const { pts } = H[h];
      const i = (pts.length - 1) >> 1;
      const [p, q] = i + 1 < pts.length ? [pts[i], pts[i + 1]] : [pts[i - 1], pts[i]];
      const d = dist(q, p) || 1;
      const side = (step * size) / d;
      const at: Vec2 = [(p[0] + q[0]) / 2 - (q[1] - p[1]) * side, (p[1] + q[1]) / 2 + (q[0] - p[0]) * side];
      if (regionHas(face, at)) return at;
    }
  return face.outer.pts[0];
}

interface Face {
  region: SketchRegion;
  outline: number[];
  cycle: number;
  comp: number;
}

/** The boundary of a connected group of curves, seen from outside. */
interface Outside {
  cycle: number;
  comp: number;
  outline: Vec2[];
  loops: TracedLoop[];
  host: number;
}

/** The vertices by connected groups. */
function groups({ V, H }: Graph): Sets {
  const sets = new Sets(V.length);
  for (let h = 0; h < H.length; h += 2) sets.join(H[h].from, H[h].to);
  return sets;
}

function splitCycles(graph: Graph): { faces: Face[]; outsides: Outside[] } {
  const { H, cycles } = graph;
  const comps = groups(graph);
  const simpleLoops = loopSplitter(graph);
  const faces: Face[] = [];
  const outsides: Outside[] = [];
  cycles.forEach((hs, cycle) => {
    const loops = simpleLoops(hs)
      .map(run => makeLoop(graph, run))
      .filter(l => l.loop.area > NO_AREA);
    const total = loops.reduce((sum, l) => sum + l.signed, 0);
    const comp = comps.root(H[hs[0]].from);
    const negative = loops.filter(l => l.signed < 0);
    if (total > NO_AREA) {
      const outer = loops.reduce((a, b) => (b.signed > a.signed ? b : a));
      const holes = negative.map(l => l.loop);
      const region = { outer: outer.loop, holes, depth: 0, area: 0, pt: null, comp, cycle };
      faces.push({ region, outline: outer.hs, cycle, comp });
    } else if (total < -NO_AREA) {
      const outline = negative.reduce((a, b) => (b.signed < a.signed ? b : a)).loop.pts;
      outsides.push({ cycle, comp, outline, loops: negative, host: -1 });
    }
  });
  return { faces, outsides };
}

/** Most of the outline is looked at: texts may overlap themselves without being cut. */
function within({ outline }: Outside, poly: Vec2[]): boolean {
  const third = Math.floor(outline.length / 3);
  return [0, third, 2 * third].filter(i => inPoly(outline[i], poly)).length > 1;
}

/** Finds for each group the smallest face of another group around it, sweeping from left to right. */
function findHosts(faces: Face[], outsides: Outside[]): void {
  if (outsides.length < 2) return;
  const boxes = faces.map((face, i) => ({ i, box: boxOf(face.region.outer.pts) }));
  boxes.sort((a, b) => a.box[0] - b.box[0]);
  const inner = outsides.map(group => ({ group, box: boxOf(group.outline) }));
  inner.sort((a, b) => a.box[0] + a.box[2] - b.box[0] - b.box[2]);
  const open: typeof boxes = [];
  let entered = 0;
  for (const { group, box } of inner) {
    const x = (box[0] + box[2]) / 2;
    const y = (box[1] + box[3]) / 2;
    while (entered < boxes.length && boxes[entered].box[0] <= x) open.push(boxes[entered++]);
    let kept = 0;
    let area = Infinity;
    for (const face of open) {
      if (face.box[2] < x) continue;
      open[kept++] = face;
      if (y < face.box[1] || y > face.box[3] || faces[face.i].comp === group.comp) continue;
      const { outer } = faces[face.i].region;
      const better = outer.area < area || (outer.area === area && face.i < group.host);
      if (!better || !within(group, outer.pts)) continue;
      area = outer.area;
      group.host = face.i;
    }
    open.length = kept;
  }
}

function setDepths(faces: Face[], outsides: Outside[]): void {
  const hostOf = new Map(outsides.map(o => [o.comp, o.host]));
  const depths = new Map<number, number>();
  const depth = (comp: number): number => {
    const known = depths.get(comp);
    if (known !== undefined) return known;
    depths.set(comp, 0); // groups that hold each other must not send us round in circles
    const host = hostOf.get(comp) ?? -1;
    const found = host < 0 ? 0 : depth(faces[host].comp) + 1;
    depths.set(comp, found);
    return found;
  };
  for (const face of faces) face.region.depth = depth(face.comp);
}

/** The faces in profile order, and for each half-edge the face on its left. */
export function findFaces(graph: Graph): { regions: SketchRegion[]; hFace: number[] } {
  const { faces, outsides } = splitCycles(graph);
  findHosts(faces, outsides);
  setDepths(faces, outsides);
  for (const { host, loops } of outsides)
    if (host >= 0) faces[host].region.holes.push(...loops.map(l => l.loop));
  for (const { region, outline } of faces) {
    region.area = region.holes.reduce((area, hole) => area - hole.area, region.outer.area);
    region.pt = insidePoint(region) ?? pointBesideOutline(graph, region, outline);
  }
  // Single precision: equal areas must not change places because of rounding.
  const areas = Float32Array.from(faces, face => face.region.area);
  const order = faces
    .map((_, i) => i)
    .sort((i, j) => faces[i].region.depth - faces[j].region.depth || areas[j] - areas[i]);
  const faceOfCycle = new Int32Array(graph.cycles.length).fill(-1);
  order.forEach((i, place) => {
    faceOfCycle[faces[i].cycle] = place;
  });
  for (const { cycle, host } of outsides) if (host >= 0) faceOfCycle[cycle] = faceOfCycle[faces[host].cycle];
  return {
    regions: order.map(i => faces[i].region),
    hFace: Array.from(graph.cycleOf, cycle => faceOfCycle[cycle]),
  };
}
