// Fewer triangles by quadric-error edge collapse: the edge whose loss changes the surface least
// shrinks to a point, again and again. A closed mesh stays closed.
import { edgeMap, openSides } from './edges';
import { compact, crossInto, nextCorner, type TriMesh, triangleOf } from './mesh';
import { Quadrics } from './quadrics';
import { CollapseQueue } from './queue';
import { weld } from './weld';

export interface DecimateOptions {
  preserveBoundary?: boolean;
  /** Told the share of the work that is done, from 0 to 1. */
  progress?: (done: number) => void;
}

/** On flat parts every edge costs nothing. Short ones go first, or one vertex would swallow all the others. */
const SHORT_FIRST = 1e-7;
const REPORT_EVERY = 4096; // collapses

export function decimate(
  pos: Float64Array,
  idx: Uint32Array,
  target: number,
  { preserveBoundary = true, progress }: DecimateOptions = {},
): TriMesh {
  const mesh = new Collapsing(weld(pos, idx), preserveBoundary);
  const start = mesh.count;
  const goal = Math.max(4, Math.floor(target));
  let collapses = 0;
  while (mesh.count > goal && mesh.collapseCheapest())
    if (++collapses % REPORT_EVERY === 0) progress?.((start - mesh.count) / (start - goal));
  return mesh.result();
}

class Collapsing {
  count: number;
  private pos: Float64Array;
  private idx: Uint32Array;
  private quadrics: Quadrics;
  private queue: CollapseQueue;
  private dead: Uint8Array;
  private onBorder: Uint8Array;
  /** Goes up whenever a vertex changes, which makes its entries in the queue stale. */
  private versions: Int32Array;
  /** The corners at every vertex, as linked lists. */
  private head: Int32Array;
  private next: Int32Array;
  /** Vertices that were met in the present walk carry its number. */
  private met: Int32Array;
  private walk = 0;
  /** Where the edge that was costed last would shrink to. */
  private to = new Float64Array(3);
  private from = new Float64Array(3);
  private before = new Float64Array(3);
  private after = new Float64Array(3);

  constructor(mesh: TriMesh, preserveBoundary: boolean) {
    const { pos, idx } = mesh;
    const vertices = pos.length / 3;
    const edges = edgeMap(idx);
    const border = openSides(edges);
    this.pos = pos;
    this.idx = idx;
    this.count = idx.length / 3;
    this.quadrics = new Quadrics(mesh, preserveBoundary ? border : []);
    this.queue = new CollapseQueue(2 * edges.count);
    this.dead = new Uint8Array(this.count);
    this.onBorder = new Uint8Array(vertices);
    this.versions = new Int32Array(vertices);
    this.met = new Int32Array(vertices);
    this.head = new Int32Array(vertices).fill(-1);
    this.next = new Int32Array(idx.length);
    for (let corner = idx.length - 1; corner >= 0; corner--) this.link(corner);
    for (const side of border) this.onBorder[idx[side]] = this.onBorder[idx[nextCorner(side)]] = 1;
    for (const side of edges.first) this.enqueue(idx[side], idx[nextCorner(side)]);
  }

  /** False when no edge is left that can go. */
  collapseCheapest(): boolean {
    const { queue, versions } = this;
    while (queue.size) {
      queue.pop();
      const { a, b } = queue;
      if (queue.stamp !== versions[a] + versions[b] || this.pinches(a, b)) continue;
      this.cost(a, b);
      if (this.foldsOver(a, b) || this.foldsOver(b, a)) continue;
      this.collapse(a, b);
      return true;
    }
    return false;
  }

  result(): TriMesh {
    return compact({ pos: this.pos, idx: this.idx.filter((_, corner) => !this.dead[triangleOf(corner)]) });
  }

  private link(corner: number): void {
    const v = this.idx[corner];
    this.next[corner] = this.head[v];
    this.head[v] = corner;
  }

  private enqueue(a: number, b: number): void {
    this.queue.push(this.cost(a, b), a, b, this.versions[a] + this.versions[b]);
  }

  /** Tries both ends and the middle, and leaves the best in `to`. */
  private cost(a: number, b: number): number {
    const { pos, quadrics, to } = this;
    let least = Infinity;
    for (let trial = 0; trial < 3; trial++) {
      const p = 3 * (trial === 1 ? b : a);
      const q = 3 * (trial === 0 ? a : b);
      const x = (pos[p] + pos[q]) / 2;
      const y = (pos[p + 1] + pos[q + 1]) / 2;
      const z = (pos[p + 2] + pos[q + 2]) / 2;
      const error = quadrics.error(a, x, y, z) + quadrics.error(b, x, y, z);
      if (trial && !(error < least)) continue;
      least = error;
      to[0] = x;
      to[1] = y;
      to[2] = z;
    }
    let squared = 0;
    for (let k = 0; k < 3; k++) squared += (pos[3 * a + k] - pos[3 * b + k]) ** 2;
    return least + SHORT_FIRST * squared;
  }

  /**
   * The link condition: the ends of an edge may have no neighbours in common but the tips of its own
   * triangles. Else the collapse would leave an edge with four triangles, or two triangles back to back.
   */
  private pinches(a: number, b: number): boolean {
    const { idx, head, next, dead, met, onBorder } = this;
    const aroundA = ++this.walk;
    const aroundBoth = ++this.walk;
    let shared = 0;
    let common = 0;
    let triangles = 0;
    for (let corner = head[a]; corner >= 0; corner = next[corner]) {
      if (dead[triangleOf(corner)]) continue;
      triangles++;
      for (let other = nextCorner(corner); other !== corner; other = nextCorner(other))
        if (idx[other] === b) shared++;
        else met[idx[other]] = aroundA;
    }
    for (let corner = head[b]; corner >= 0; corner = next[corner]) {
      if (dead[triangleOf(corner)]) continue;
      triangles++;
      for (let other = nextCorner(corner); other !== corner; other = nextCorner(other)) {
        if (met[idx[other]] !== aroundA) continue;
        met[idx[other]] = aroundBoth;
        common++;
      }
    }
    if (shared > 2 || !shared || common !== shared) return true;
    if (shared === 1) return triangles === 2; // the last triangle of a piece
    return onBorder[a] ? !!onBorder[b] : !onBorder[b] && triangles === 6; // a neck, or a tetrahedron
  }

  /** Whether a triangle of `v` that stays would turn over, or become a line, with `v` at `to`. */
  private foldsOver(v: number, gone: number): boolean {
    const { pos, idx, next, dead, to, from, before, after } = this;
    for (let k = 0; k < 3; k++) from[k] = pos[3 * v + k];
    for (let corner = this.head[v]; corner >= 0; corner = next[corner]) {
      const p = idx[nextCorner(corner)];
      const q = idx[nextCorner(nextCorner(corner))];
      if (dead[triangleOf(corner)] || p === gone || q === gone) continue;
      const size = crossInto(before, pos, v, p, q);
      if (size <= 1e-12) continue;
      this.place(v, to);
      crossInto(after, pos, v, p, q);
      this.place(v, from);
      if (before[0] * after[0] + before[1] * after[1] + before[2] * after[2] < 1e-4 * size * size)
        return true;
    }
    return false;
  }

  private place(v: number, point: Float64Array): void {
    for (let k = 0; k < 3; k++) this.pos[3 * v + k] = point[k];
  }

  private collapse(a: number, b: number): void {
    const { idx, head, next, dead, met } = this;
    this.place(a, this.to);
    this.quadrics.merge(a, b);
    this.onBorder[a] |= this.onBorder[b];
    this.versions[a]++;
    this.versions[b]++;
    const ofA = head[a];
    head[a] = -1;
    this.takeOver(ofA, a, b);
    this.takeOver(head[b], a, b);
    head[b] = -1;

    const walk = ++this.walk;
    for (let corner = head[a]; corner >= 0; corner = next[corner])
      for (let other = nextCorner(corner); other !== corner; other = nextCorner(other)) {
        if (dead[triangleOf(corner)] || met[idx[other]] === walk) continue;
        met[idx[other]] = walk;
        this.enqueue(a, idx[other]);
      }
  }

  /** Puts a list of corners at `a`; the triangles that hold `b` elsewhere die. */
  private takeOver(list: number, a: number, b: number): void {
    const { idx, dead } = this;
    for (let corner = list, following = 0; corner >= 0; corner = following) {
      following = this.next[corner];
      if (dead[triangleOf(corner)]) continue;
      if (idx[nextCorner(corner)] === b || idx[nextCorner(nextCorner(corner))] === b) {
        dead[triangleOf(corner)] = 1;
        this.count--;
      } else {
        idx[corner] = a;
        this.link(corner);
      }
    }
  }
}
