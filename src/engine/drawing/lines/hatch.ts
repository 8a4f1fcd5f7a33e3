// The faces that a cutting plane leaves, and the lines that fill them.
import { addTo } from '../../../base/maps';
import { dist, dot as dot3, norm, sub, type Vec2, type Vec3 } from '../../../base/vec';
import { add, dot, mul, perp, polar } from '../../../base/vec2';
import { toRadians } from '../../../base/numbers';
import { PointTable } from '../../../base/weld';
import { boxAround, type ProjectionBody } from '../../hlr';
import type { CuttingPlane } from '../types';

/** Millimetres; of a long part, the step of the single precision in which its triangles are. */
const IN_PLANE = 1e-3;
const STEP = 2 ** -23;

/** The borders of the triangles that lie in the plane, each walked from end to end. */
export function cutLoops(body: ProjectionBody, plane: CuttingPlane): Vec3[][] {
  const { vertices, triangles } = body.meshData;
  const n = norm(plane.n);
  const fine = Math.max(IN_PLANE, STEP * dist(...(boxAround([body]) ?? [plane.o, plane.o])));
  const places = new PointTable(vertices.length / 3);
  const points: Vec3[] = [];
  const ids = Array.from({ length: vertices.length / 3 }, (_, v) => {
    const p: Vec3 = [vertices[3 * v], vertices[3 * v + 1], vertices[3 * v + 2]];
    if (Math.abs(dot3(sub(p, plane.o), n)) > fine) return -1;
    const id = places.id(vertices, v);
    points[id] = p;
    return id;
  });
  const border = new Map<string, [number, number]>();
  for (let t = 0; t < triangles.length; t += 3) {
    const corners = [ids[triangles[t]], ids[triangles[t + 1]], ids[triangles[t + 2]]];
    if (corners.includes(-1)) continue;
    corners.forEach((a, i) => {
      const b = corners[(i + 1) % 3];
      if (!border.delete(`${b} ${a}`)) border.set(`${a} ${b}`, [a, b]);
    });
  }
  const onward = new Map<number, number[]>();
  for (const [a, b] of border.values()) addTo(onward, a, b);
  const loops: Vec3[][] = [];
  for (const [start, ways] of onward)
    while (ways.length) {
      const loop = [points[start]];
      for (let at = ways.pop(); at !== undefined && at !== start; at = onward.get(at)?.pop())
        loop.push(points[at]);
      if (loop.length > 2) loops.push(loop);
    }
  return loops;
}

/** Parallel lines inside the loops, by the even-odd rule. */
export function hatchLines2(loops: Vec2[][], spacing: number, degrees: number): Vec2[][] {
  const along = polar([0, 0], 1, toRadians(degrees));
  const across = perp(along);
  const heights = loops.flat().map(p => dot(p, across));
  const high = heights.reduce((a, b) => Math.max(a, b), -Infinity);
  const lines: Vec2[][] = [];
  for (let t = heights.reduce((a, b) => Math.min(a, b), Infinity) + spacing / 2; t < high; t += spacing) {
    const stops: number[] = [];
    for (const loop of loops)
      loop.forEach((p, i) => {
        const q = loop[(i + 1) % loop.length];
        const [dp, dq] = [dot(p, across) - t, dot(q, across) - t];
        if (dp > 0 !== dq > 0) stops.push((dot(q, along) * dp - dot(p, along) * dq) / (dp - dq));
      });
    const points = stops.sort((a, b) => a - b).map(s => add(mul(across, t), mul(along, s)));
    for (let i = 0; i + 1 < points.length; i += 2) lines.push(points.slice(i, i + 2));
  }
  return lines;
}
