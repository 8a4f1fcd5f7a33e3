// The nearest of many edges, found by looking only at those beside a point.
import { addTo } from '../../../base/maps';
import { dist, len, onSegment, sub, type Vec3 } from '../../../base/vec';
import type { Edge } from './surface';

export interface Foot {
  at: Vec3;
  edge: Edge;
  distance: number;
}

export class NearEdges {
  private readonly boxes = new Map<number, Edge[]>();

  /** Edges farther away than `reach` are not found. */
  constructor(
    edges: Edge[],
    readonly reach: number,
  ) {
    for (const { ends, inwards } of edges) {
      const [from, to] = ends;
      const pieces = Math.ceil(len(sub(to, from)) / reach) || 1;
      const at = (n: number) => from.map((start, q) => start + ((to[q] - start) * n) / pieces) as Vec3;
      for (let n = 0; n < pieces; n++) {
        addTo(this.boxes, this.key(at(n + 0.5)), { ends: [at(n), at(n + 1)], inwards });
      }
    }
  }

  nearest(p: Vec3): Foot | null {
    if (!this.boxes.size) return null;
    let best: Foot | null = null;
    for (let n = 0; n < 27; n++)
      for (const edge of this.boxes.get(this.key(p, n)) ?? []) {
        const at = onSegment(p, ...edge.ends);
        const distance = dist(p, at);
        if (distance <= (best?.distance ?? this.reach)) best = { at, distance, edge };
      }
    return best;
  }

  /** Of the box that holds a point, or of one of those round it. */
  private key(p: Vec3, neighbour = 13): number {
    const box = (q: number, by: number) => Math.floor(p[q] / (1.5 * this.reach)) + by + 2 ** 15;
    return (
      (box(2, Math.floor(neighbour / 9) - 1) * 2 ** 16 + box(1, (Math.floor(neighbour / 3) % 3) - 1)) *
        2 ** 16 +
      box(0, (neighbour % 3) - 1)
    );
  }
}
