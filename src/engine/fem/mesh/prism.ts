import { triangulate } from '../../../base/triangulate';
import type { Vec2 } from '../../../base/vec';
import type { TriMesh } from '../../meshops/mesh';

/** An outline with holes, drawn in x and z and `depth` thick along y. The rings may run either way round. */
export function prismBody(rings: Vec2[][], depth: number): TriMesh {
  const turn = (ring: Vec2[]) =>
    ring.reduce((sum, [x, z], i) => {
      const [nextX, nextZ] = ring[(i + 1) % ring.length];
      return sum + x * nextZ - z * nextX;
    }, 0);
  const sorted = rings.map((ring, i) => (turn(ring) > 0 === (i === 0) ? ring : ring.toReversed()));
  const points = sorted.flat();
  const pos = [0, depth].flatMap(y => points.flatMap(([x, z]) => [x, y, z]));
  const front = triangulate(sorted);
  const idx = [...front, ...front.toReversed().map(i => i + points.length)];
  let from = 0;
  for (const ring of sorted) {
    for (let i = 0; i < ring.length; i++) {
      const [a, b] = [from + i, from + ((i + 1) % ring.length)];
      idx.push(b, a, a + points.length, b, a + points.length, b + points.length);
    }
    from += ring.length;
  }
  return { pos: new Float64Array(pos), idx: new Uint32Array(idx) };
}
