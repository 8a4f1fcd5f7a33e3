// The smallest closed area around a point, between whatever curves cross there.
import { type Box2, boxesMeet, boxOf } from '../../base/box2';
import type { Vec2 } from '../../base/vec';
import { arrange, regionHas } from '../arrange';
import type { SketchLoop } from '../sketchcore';
import { BoxIndex } from './boxes';
import { circleLoop, least, straight, withoutRepeats } from './curves';
import { simple } from './pieces';
import { bbox, boxHolds, extents, sizeOf } from './strokes';
import type { Draft, Vertex } from './types';

function verticesOf(loop: SketchLoop): Vertex[] {
  if (loop.kind === 'circle') return circleLoop(loop);
  if (loop.kind === 'ellipse') return loop.pts.map(straight);
  // Only lines and arcs were arranged.
  const pts = loop.segs.map(
    (seg): Vertex => [...seg.p0, seg.t === 'arc' ? Math.tan((seg.e.a1 - seg.e.a0) / (seg.rev ? -4 : 4)) : 0],
  );
  return withoutRepeats(pts, true);
}

/** The outer loop first, then the holes. Only what lies near is arranged, wider and wider until it closes. */
export function boundaryAt(p: Vec2, D: Draft, index = new BoxIndex(D)): Vertex[][] | null {
  const [x, y] = p;
  // biome-ignore format: left, right, down, up
  const rays: Box2[] = [[-Infinity, y, x, y], [x, y, Infinity, y], [x, -Infinity, x, y], [x, y, x, Infinity]];
  if (rays.some(ray => !index.meeting(ray).length)) return null;
  const all = index.meeting([-Infinity, -Infinity, Infinity, Infinity]);
  let reach = Math.max(...sizeOf(extents(D, all.slice(-200))), 1e-6) / 1024;
  let window = boxOf([p], reach);
  for (;;) {
    const near = index.meeting(window);
    const pieces = near.flatMap(e => simple(e, D));
    const within = pieces.filter(piece => boxesMeet(bbox(piece, D), window));
    const { regions } = arrange(within.map((piece, i) => ({ ...piece, id: `p${i}` })));
    const region = least(
      regions.filter(one => regionHas(one, p)),
      one => one.area,
    );
    const loops = region && [region.outer, ...region.holes].map(verticesOf).filter(loop => loop.length > 1);
    const box = loops && bbox({ t: 'hatch', loops }, D);
    // What lies outside the window may still divide an area that reaches out of it.
    if (box && boxHolds(window, box)) return loops;
    if ((near.length === all.length && within.length === pieces.length) || reach > 1e15) return loops ?? null;
    reach *= 2;
    window = boxOf([p], reach);
  }
}
