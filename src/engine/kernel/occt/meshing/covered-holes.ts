// Where a hole in a round face begins and ends in its tip, as where a ball cuts a cone that touches it there, the kernel
// takes both ends of the hole's outline for one, and may cover the hole.
import { addTo } from '../../../../base/maps';
import { PointTable, SideTable } from '../../../../base/weld';
import type { KernelShape } from '../../types';
import { bordersOf, edgesOf, hashOf, isPole, partsOf, seamIds } from '../shape';
import { edgeLines } from './edge-lines';
import type { Fineness } from './refine';

/** The next corner of the same triangle. */
const next = (i: number): number => (i % 3 === 2 ? i - 2 : i + 1);
const triangleOf = (i: number): number => Math.floor(i / 3);

/** Whether an outline leaves the tip of a face and comes back to it. */
export function isLoopedAtTip(face: KernelShape): boolean {
  const edges = edgesOf(face);
  const tips = edges.filter(isPole).flatMap(edge => partsOf(edge, 'vertex'));
  return edges.some(edge => {
    const ends = tips.length && !isPole(edge) ? partsOf(edge, 'vertex') : [];
    return ends.length === 1 && tips.includes(ends[0]);
  });
}

/** The triangles of a face without those beyond its outline: they have a side of it the wrong way round. */
export function withoutCovers(
  face: KernelShape,
  vertices: readonly number[],
  triangles: readonly number[],
  fineness: Fineness,
): number[] {
  const places = new PointTable(vertices.length / 3);
  const corners = triangles.map(v => places.id(vertices, v));
  const sides = new SideTable(corners.length);
  const slots = corners.map((from, i) => sides.slot(from, corners[next(i)]));

  // Where each side of the outline begins.
  const outline = new Map<number, number>();
  const seams = seamIds(face);
  const ways = new Map(bordersOf(face).map(({ edge, way }) => [hashOf(edge), way]));
  for (const { edgeId, points } of edgeLines(face, fineness)) {
    if (seams.has(edgeId)) continue;
    const line = Array.from({ length: points.length / 3 }, (_, i) => places.id(points, i, false));
    if (ways.get(edgeId) === -1) line.reverse();
    for (let i = 1; i < line.length; i++) {
      const slot = sides.slot(line[i - 1], line[i], false);
      if (slot >= 0) outline.set(slot, line[i - 1]);
    }
  }

  const isLine = (i: number) => corners[i] === corners[next(i)];
  const across = new Map<number, number[]>();
  for (const [i, slot] of slots.entries())
    if (!outline.has(slot) && !isLine(i)) addTo(across, slot, triangleOf(i));
  const runsBack = (i: number) => !isLine(i) && outline.get(slots[i]) === corners[next(i)];
  const beyond = new Set(slots.flatMap((_, i) => (runsBack(i) ? [triangleOf(i)] : [])));
  for (const t of beyond)
    for (const slot of slots.slice(3 * t, 3 * t + 3))
      for (const other of across.get(slot) ?? []) beyond.add(other);
  return triangles.filter((_, i) => !beyond.has(triangleOf(i)));
}
