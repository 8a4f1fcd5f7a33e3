// Where a new trace may go. A grid on both layers answers for points; what leaves those points, or passes
// close to copper, is measured against the true shapes, found through coarse buckets.
import { type Box2, boxesMeet, boxOf } from '../../../base/box2';
import { clamp } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { type CopperShape, pointGap, shapeGap, traceShape } from '../copper';
import { pointInPoly } from '../geometry';

/** Nets are numbered from 1. A cell is free, kept for one net, or blocked for all. */
const FREE = 0;
export const BLOCKED = -1;
/** Layer 0 is the top, layer 1 the bottom. */
export const BOTH = [0, 1];

const MOST_CELLS = 400_000;
/** In cells. */
const BUCKET = 8;
const EXACT = 1e-9;

export interface Sizes {
  pitch: number;
  width: number;
  clearance: number;
  viaD: number;
}

interface Obstacle {
  shape: CopperShape;
  net: number;
  layers: number[];
  /** The last query that measured it. */
  seen: number;
}

const claim = (owners: Int32Array, at: number, net: number) => {
  owners[at] = owners[at] === FREE || owners[at] === net ? net : BLOCKED;
};
const admits = (owner: number, net: number) => owner === FREE || owner === net;

/** A state is a cell on a layer: `layer * cells + j * nx + i`. */
export class Space {
  readonly nx: number;
  readonly ny: number;
  readonly cells: number;
  readonly sizes: Sizes;
  private origin: Vec2;
  /** Who may put the centre line of a trace on a state, and the centre of a via on a cell. */
  private traceOwners: Int32Array;
  private viaOwners: Int32Array;
  /** Whose copper is so near to a state that a step from it may cut a corner. */
  private neighbours: Int32Array;
  private buckets: Obstacle[][] = [];
  private queries = 0;
  /** Legs that are tried in a row mostly run into the same thing. */
  private lastHit: Obstacle | undefined;

  constructor(outline: Vec2[], sizes: Sizes) {
    const [x0, y0, x1, y1] = boxOf(outline);
    this.sizes = sizes;
    this.origin = [x0, y0];
    this.nx = Math.floor((x1 - x0) / sizes.pitch) + 1;
    this.ny = Math.floor((y1 - y0) / sizes.pitch) + 1;
    this.cells = this.nx * this.ny;
    if (this.cells > MOST_CELLS)
      throw new Error('Board too large for the autorouter grid — use a coarser grid');
    this.traceOwners = new Int32Array(2 * this.cells);
    this.neighbours = new Int32Array(2 * this.cells);
    this.viaOwners = new Int32Array(this.cells);
    for (let cell = 0; cell < this.cells; cell++)
      if (!pointInPoly(this.pointOf(cell), outline))
        this.traceOwners[cell] = this.traceOwners[this.cells + cell] = this.viaOwners[cell] = BLOCKED;
    for (const [i, a] of outline.entries())
      this.occupy(traceShape({ a, b: outline.at(i - 1)!, w: 0 }), BOTH, BLOCKED);
  }

  layerOf(state: number): number {
    return state < this.cells ? 0 : 1;
  }

  pointOf(state: number): Vec2 {
    const cell = state % this.cells;
    const { pitch } = this.sizes;
    return [this.origin[0] + (cell % this.nx) * pitch, this.origin[1] + Math.floor(cell / this.nx) * pitch];
  }

  /** A point in columns and rows, not rounded. */
  inCells([x, y]: Vec2): Vec2 {
    return [(x - this.origin[0]) / this.sizes.pitch, (y - this.origin[1]) / this.sizes.pitch];
  }

  /** The cells that cover a box, as far as there are any. */
  *cellsIn(box: Box2): Generator<number> {
    const [i0, j0, i1, j1] = this.span(box, 1);
    for (let j = j0; j <= j1; j++) for (let i = i0; i <= i1; i++) yield j * this.nx + i;
  }

  occupy(shape: CopperShape, layers: number[], net: number): void {
    const { pitch, width, clearance, viaD } = this.sizes;
    const [forTrace, forVia] = [clearance + width / 2, clearance + viaD / 2];
    // A diagonal step between two points further off than this cannot come within `forTrace`.
    const close = Math.hypot(forTrace, pitch / Math.SQRT2);
    for (const cell of this.cellsIn(boxOf(shape.core, shape.r + Math.max(close, forVia)))) {
      const gap = pointGap(this.pointOf(cell), shape);
      if (gap <= forVia) claim(this.viaOwners, cell, net);
      if (gap > close) continue;
      for (const layer of layers) {
        claim(this.neighbours, layer * this.cells + cell, net);
        if (gap <= forTrace) claim(this.traceOwners, layer * this.cells + cell, net);
      }
    }
    const obstacle = { shape, net, layers, seen: 0 };
    const [i0, j0, i1, j1] = this.span(shape.box, BUCKET);
    for (let j = j0; j <= j1; j++)
      for (let i = i0; i <= i1; i++) (this.buckets[this.bucket(i, j)] ??= []).push(obstacle);
  }

  usable(state: number, net: number): boolean {
    return admits(this.traceOwners[state], net);
  }

  /** Between neighbouring usable states of one layer. */
  stepIsClear(from: number, to: number, net: number): boolean {
    if (admits(this.neighbours[from], net) && admits(this.neighbours[to], net)) return true;
    return this.legIsClear(this.pointOf(from), this.pointOf(to), this.layerOf(from), net);
  }

  /** A via stays off the net's own copper too, unless `onOwn`. */
  takesVia(cell: number, net: number, onOwn: boolean): boolean {
    const isFree = this.traceOwners[cell] === FREE && this.traceOwners[this.cells + cell] === FREE;
    return (isFree || onOwn) && admits(this.viaOwners[cell], net);
  }

  legIsClear(a: Vec2, b: Vec2, layer: number, net: number): boolean {
    const keepOut = traceShape({ a, b, w: this.sizes.width + 2 * this.sizes.clearance });
    const query = ++this.queries;
    const blocks = (obstacle: Obstacle) => {
      if (obstacle.seen === query || obstacle.net === net || !obstacle.layers.includes(layer)) return false;
      obstacle.seen = query;
      return boxesMeet(obstacle.shape.box, keepOut.box) && shapeGap(keepOut, obstacle.shape) < -EXACT;
    };
    if (this.lastHit && blocks(this.lastHit)) return false;
    const [i0, j0, i1, j1] = this.span(keepOut.box, BUCKET);
    for (let j = j0; j <= j1; j++)
      for (let i = i0; i <= i1; i++)
        if ((this.lastHit = this.buckets[this.bucket(i, j)]?.find(blocks))) return false;
    return true;
  }

  private bucket(i: number, j: number): number {
    return j * Math.ceil(this.nx / BUCKET) + i;
  }

  /** The first and last column and row of squares of `size` cells that cover a box. */
  private span([x0, y0, x1, y1]: Box2, size: number): Box2 {
    const [low, high] = [this.inCells([x0, y0]).map(Math.floor), this.inCells([x1, y1]).map(Math.ceil)];
    const column = (i: number) => Math.floor(clamp(i, 0, this.nx - 1) / size);
    const row = (j: number) => Math.floor(clamp(j, 0, this.ny - 1) / size);
    return [column(low[0]), row(low[1]), column(high[0]), row(high[1])];
  }
}
