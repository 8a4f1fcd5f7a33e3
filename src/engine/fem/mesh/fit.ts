// A mesh for an assembly. Boards, chips, pads and the air between them are thinner than the usual cell, and heat
// goes by their thickness: so each axis gets as many cells as make those come out nearly whole.
import { addTo } from '../../../base/maps';
import type { Vec3 } from '../../../base/vec';
import { meshBounds, type TriMesh } from '../../meshops/mesh';
import { eachSpan } from './rays';
import {
  countsOf,
  fillGrid,
  gridOver,
  layerAt,
  originOf,
  type PlacedGrid,
  stepsOf,
  type VoxelMesh,
} from './voxelize';

const RAYS = 128;
/** Air thinner than this, in mm, passes heat much as a joint does. */
const JOINT = 0.1;
/** Thicknesses that are off by less than this share need no more cells. */
const NEAR_ENOUGH = 0.04;
/** How many times the usual cells an axis may get, and the mesh in elements and in cells with the empty ones. */
const [MOST_ALONG, MOST_ELEMENTS, MOST_CELLS] = [10, 3, 40];

/** Along an axis, in mm from the grid's corner. */
type Span = [from: number, to: number];
/** Spans by their ends, each with the number of rays that found it. */
type Spans = Map<string, { span: Span; rays: number }>;

interface Survey {
  /** For each body. */
  solids: Spans[];
  /** For each two bodies that face each other, by `pairOf`. */
  gaps: Map<number, Spans>;
  volume: number;
}

const pairOf = (a: number, b: number) => 2 ** 16 * Math.min(a, b) + Math.max(a, b);

function note(spans: Spans, span: Span): void {
  const key = span.map(at => at.toFixed(2)).join();
  spans.set(key, { span, rays: (spans.get(key)?.rays ?? 0) + 1 });
}

function survey(bodies: TriMesh[], origin: Vec3, extent: Vec3, axis: number): Survey {
  const step = extent.map(side => side / RAYS) as Vec3;
  const crossed = new Map<number, [...Span, body: number][]>();
  let volume = 0;
  const solids = bodies.map((body, index) => {
    const spans: Spans = new Map();
    eachSpan(body, { axis, origin, step, count: [RAYS, RAYS, RAYS] }, (ray, from, to) => {
      const span: Span = [from - origin[axis], to - origin[axis]];
      note(spans, span);
      addTo(crossed, ray, [...span, index]);
      volume += (to - from) * step[(axis + 1) % 3] * step[(axis + 2) % 3];
    });
    // It lies between the rays.
    if (!spans.size) note(spans, meshBounds(body).map(corner => corner[axis] - origin[axis]) as Span);
    return spans;
  });
  const gaps = new Map<number, Spans>();
  for (const row of crossed.values()) {
    let [, reached, last] = row.sort((a, b) => a[0] - b[0])[0];
    for (const [from, to, body] of row) {
      const pair = pairOf(last, body);
      if (body !== last) note(gaps.get(pair) ?? gaps.set(pair, new Map()).get(pair)!, [reached, from]);
      if (to > reached) [reached, last] = [to, body];
    }
  }
  return { solids, gaps, volume };
}

const cellsIn = ([from, to]: Span, h: number) => layerAt(to / h) - layerAt(from / h);

/** The share of a body's thickness that cells of this size get wrong. */
function misfit(spans: Spans, h: number): number {
  let [wrong, all] = [0, 0];
  for (const { span, rays } of spans.values()) {
    const [cells, length] = [cellsIn(span, h), span[1] - span[0]];
    wrong += rays * (cells ? Math.abs(cells * h - length) : Math.max(length, h - length));
    all += rays * length;
  }
  return wrong / all || 0;
}

/** The pairs of bodies that touch nowhere. */
function pairsApart(surveys: Survey[]): Set<number> {
  const all = surveys.flatMap(({ gaps }) => [...gaps]);
  const apart = new Set(all.map(([pair]) => pair));
  for (const [pair, spans] of all)
    for (const { span } of spans.values()) if (span[1] - span[0] < JOINT) apart.delete(pair);
  return apart;
}

/** About the number of bodies and gaps that cells of this size get wrong. */
function faultsOf({ solids, gaps }: Survey, apart: Set<number>, h: number): number {
  let faults = 0;
  for (const spans of solids) {
    faults += Math.max(0, Math.min(1, misfit(spans, h)) - NEAR_ENOUGH);
    // Copper that is far too thick still spreads the heat of its board.
    if (![...spans.values()].some(({ span }) => cellsIn(span, h))) faults++;
  }
  for (const [pair, spans] of gaps)
    if (apart.has(pair) && [...spans.values()].some(({ span }) => !cellsIn(span, h))) faults++;
  return faults;
}

/** Again and again, the axis and count that mend the most for the cells that they add. */
function refined(usual: Vec3, faults: number[][], mostCells: number): Vec3 {
  let counts = usual;
  for (;;) {
    let [best, most] = [counts, 0];
    for (const [axis, now] of counts.entries())
      for (let n = now + 1; n < faults[axis].length; n++) {
        const next = counts.with(axis, n) as Vec3;
        if (next[0] * next[1] * next[2] > mostCells) break;
        const mended = faults[axis][now] - faults[axis][n];
        const gain = mended > 0.01 ? mended / Math.log(n / now) : 0;
        if (gain > most) [best, most] = [next, gain];
      }
    if (!most) return counts;
    counts = best;
  }
}

/** The pairs of bodies that share a node. */
function pairsJoined({ elems, elemBody, nnode }: VoxelMesh): Set<number> {
  const first = new Int16Array(nnode).fill(-1);
  const joined = new Set<number>();
  for (let at = 0; at < elems.length; at++) {
    const [node, body] = [elems[at], elemBody![at >> 3]];
    if (first[node] < 0) first[node] = body;
    else if (first[node] !== body) joined.add(pairOf(first[node], body));
  }
  return joined;
}

export interface FittedMesh {
  mesh: VoxelMesh;
  /** For each body, the share by which its thickness is still off. */
  misfits: number[];
  /** For each body, its volume; that of its cells is larger where they are thicker. */
  volumes: number[];
  /** Bodies that stand apart, but touch in the mesh. */
  bridged: [number, number][];
}

/** About `maxCells` in the box where that is fine enough. The elements know their bodies. */
export function fittedMesh(bodies: TriMesh[], maxCells: number): FittedMesh {
  const usual = gridOver(bodies, { maxCells, minAcross: 1 });
  const extent = countsOf(usual).map((count, axis) => count * stepsOf(usual)[axis]) as Vec3;
  const surveys = [0, 1, 2].map(axis => survey(bodies, originOf(usual), extent, axis));
  const apart = pairsApart(surveys);
  const faults = countsOf(usual).map((count, axis) =>
    Array.from({ length: MOST_ALONG * count + 1 }, (_, n) =>
      n < count ? Infinity : faultsOf(surveys[axis], apart, extent[axis] / n),
    ),
  );
  const filled = surveys[2].volume / (extent[0] * extent[1] * extent[2]);
  const [nx, ny, nz] = refined(
    countsOf(usual),
    faults,
    maxCells * Math.min(MOST_CELLS, MOST_ELEMENTS / filled),
  );
  const grid: PlacedGrid = {
    ...usual,
    nx,
    ny,
    nz,
    hx: extent[0] / nx,
    hy: extent[1] / ny,
    hz: extent[2] / nz,
  };
  const mesh = fillGrid(grid, bodies, true);
  return {
    mesh,
    misfits: bodies.map((_, i) => Math.max(...stepsOf(grid).map((h, q) => misfit(surveys[q].solids[i], h)))),
    volumes: surveys[2].solids.map(spans => {
      let length = 0;
      for (const { span, rays } of spans.values()) length += rays * (span[1] - span[0]);
      return (length * extent[0] * extent[1]) / RAYS ** 2;
    }),
    bridged: [...pairsJoined(mesh)].filter(pair => apart.has(pair)).map(pair => [pair >> 16, pair % 2 ** 16]),
  };
}
