// Bodies that touch are solved as one piece. Where one stands on another, its rim is an inner corner of that
// piece, though neither body has one there.
import { addTo } from '../../../base/maps';
import { add, cross, dot, mid, norm, scale, sub, type Vec3 } from '../../../base/vec';
import { edgeMap } from '../../meshops/edges';
import {
  cornersOf,
  meshBounds,
  type TriMesh,
  triangleCount,
  triangleOf,
  triNormal,
  vertexAt,
} from '../../meshops/mesh';
import { pointTriDist, type Soup, soupOf } from '../mesh/near';
import { type Edge, SMOOTH } from './surface';

/** How many gaps from its rim another body has to go on. */
const BEYOND = 4;

/** `gap` is how far apart the triangles of faces that touch may lie, as those of a pin and its bore do. */
export function seamEdges(bodies: TriMesh[], gap: number): Edge[] {
  const boxes = bodies.map(body => meshBounds(body));
  const meet = (a: number, b: number) =>
    [0, 1, 2].every(q => boxes[a][0][q] <= boxes[b][1][q] + gap && boxes[b][0][q] <= boxes[a][1][q] + gap);
  return bodies.flatMap((body, n) => {
    const others = bodies.filter((_, other) => other !== n && meet(n, other));
    return others.length ? rimsOn(body, others, gap) : [];
  });
}

/** The outer edges of a body that lie on faces of others, which go on beyond them. */
function rimsOn(body: TriMesh, others: TriMesh[], gap: number): Edge[] {
  const { pos, idx } = body;
  const near = others.map(other => new Surface(other, meshBounds(body), gap));
  const { first, next, uses } = edgeMap(idx);
  const found: Edge[] = [];
  first.forEach((side, edge) => {
    if (uses[edge] !== 2) return;
    const pair = [triangleOf(side), triangleOf(next[side])];
    const normals = pair.map(t => triNormal(pos, idx, t).slice(0, 3) as Vec3);
    if (dot(normals[0], normals[1]) > SMOOTH) return;
    const [a, b] = [side, side % 3 === 2 ? side - 2 : side + 1].map(corner => vertexAt(pos, idx[corner]));
    for (const [n, touching] of normals.entries()) {
      const [p, q, r] = cornersOf(body, pair[n]);
      const middle = mid(a, b);
      // Out of the touching face, across the edge.
      let out = norm(cross(sub(b, a), touching));
      if (dot(out, sub(scale(add(add(p, q), r), 1 / 3), middle)) > 0) out = scale(out, -1);
      const beyond = add(middle, scale(out, BEYOND * gap));
      const free = normals[1 - n];
      // A face that falls away from the edge meets no corner there.
      if (
        dot(free, out) < 0.1 ||
        !near.some(face => face.touches(middle, touching) && face.touches(beyond, touching))
      )
        continue;
      found.push({ ends: [a, b], inwards: [scale(free, -1), touching] });
      return;
    }
  });
  return found;
}

/** Cells along the longest side of the room in which triangles are looked up. */
const CELLS = 32;

/** The triangles of a body that another one may touch. */
class Surface {
  private readonly tris: Soup;
  private readonly normals: Vec3[];
  private readonly cells = new Map<number, number[]>();
  private readonly low: Vec3;
  private readonly size: number;

  constructor(
    body: TriMesh,
    [low, high]: [Vec3, Vec3],
    private readonly gap: number,
  ) {
    const room = 2 * BEYOND * gap;
    this.low = low.map(at => at - room) as Vec3;
    this.size = (Math.max(...sub(high, low)) + 2 * room) / CELLS;
    const last = high.map((at, q) => this.cellAt(at + room, q));
    this.tris = soupOf(body);
    this.normals = Array.from(
      { length: triangleCount(body) },
      (_, t) => triNormal(body.pos, body.idx, t).slice(0, 3) as Vec3,
    );
    for (let t = 0; t < this.normals.length; t++) {
      const [from, to] = [Math.min, Math.max].map((end, side) =>
        last.map((most, q) => {
          const at = end(...[0, 3, 6].map(corner => this.tris[9 * t + corner + q]));
          const cell = this.cellAt(at + (side ? gap : -gap), q);
          return side ? Math.min(most, cell) : Math.max(0, cell);
        }),
      );
      for (let k = from[2]; k <= to[2]; k++)
        for (let j = from[1]; j <= to[1]; j++)
          for (let i = from[0]; i <= to[0]; i++) addTo(this.cells, keyOf(i, j, k), t);
    }
  }

  /** Whether it lies against a face with this normal at a point. */
  touches(p: Vec3, normal: Vec3): boolean {
    const [i, j, k] = p.map((at, q) => this.cellAt(at, q));
    return !!this.cells
      .get(keyOf(i, j, k))
      ?.some(t => dot(this.normals[t], normal) < -SMOOTH && pointTriDist(...p, this.tris, 9 * t) <= this.gap);
  }

  private cellAt(at: number, axis: number): number {
    return Math.floor((at - this.low[axis]) / this.size);
  }
}

const keyOf = (i: number, j: number, k: number): number => (k * 2 * CELLS + j) * 2 * CELLS + i;
