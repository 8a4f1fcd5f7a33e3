// Runs of edges that one pick stands for: the loop around a face, and the open rim of a surface.
import { addTo } from '../../base/maps';
import { dot, norm, sub, type Vec3 } from '../../base/vec';
import { attempt, freeEdgeIds, hashOf, partsOf, pointsOnEdge } from '../../engine/kernel/occt';
import type { KernelShape } from '../../engine/kernel/types';
import type { DisplayedBody, DisplayedEdge } from '../../viewer/types';
import { displayedBody } from '../display/displayed-body';
import { edgeItem } from './items';
import type { SelectionItem } from './types';

/** The shortest one through the edge; among equals the one around `face` is meant. */
export function edgeLoop(body: DisplayedBody, edge: number, face?: number): SelectionItem[] {
  const [loop] = [...body.faces]
    .flatMap(([id, shape]) =>
      partsOf(shape, 'wire').map(wire => ({ near: id === face, edges: partsOf(wire, 'edge') })),
    )
    .filter(({ edges }) => edges.some(one => hashOf(one) === edge))
    .map(one => ({ ...one, length: withoutCorners(one.edges) ? 1 : one.edges.length }))
    .sort((a, b) => a.length - b.length || Number(b.near) - Number(a.near));
  const shown = new Map(body.edges.map(one => [one.id, one]));
  return (loop?.edges ?? []).flatMap(one => shown.get(hashOf(one)) ?? []).map(one => edgeItem(body.key, one));
}

/** The rim of a plate with rounded corners is one edge to the eye. */
function withoutCorners(edges: readonly KernelShape[]): boolean {
  const ends = edges.flatMap(edge => {
    const [a, afterA, beforeB, b] = pointsOnEdge(edge, [0, 0.001, 0.999, 1]);
    return [{ at: a, away: norm(sub(afterA, a)) }, { at: b, away: norm(sub(beforeB, b)) }]; // biome-ignore format: a pair
  });
  const meets = (p: Vec3, q: Vec3) => p.every((v, i) => Math.abs(v - q[i]) < 1e-4);
  return ends.every(end =>
    ends.some(other => other !== end && meets(other.at, end.at) && dot(other.away, end.away) < -0.999),
  );
}

/** The edges of one face only that hang together with this one; none when it is not such an edge itself. */
export function openChain(item: SelectionItem): SelectionItem[] {
  const body = item.kind === 'edge' ? displayedBody(item.body) : undefined;
  if (item.kind !== 'edge' || !body || body.shape.faceted) return [];
  const free = attempt(() => freeEdgeIds(body.shape));
  const rim = body.edges.filter(({ id, pts }) => free?.has(id) && pts.length > 1);
  const ends = ({ pts }: DisplayedEdge) =>
    [pts[0], pts.at(-1)!].map(p =>
      p
        .toArray()
        .map(v => Math.round(v * 1000))
        .join(),
    );
  const meeting = new Map<string, DisplayedEdge[]>();
  for (const edge of rim) for (const end of ends(edge)) addTo(meeting, end, edge);
  const chain = new Set(rim.filter(({ id }) => id === item.id));
  for (const edge of chain)
    for (const end of ends(edge)) for (const next of meeting.get(end)!) chain.add(next);
  return rim.filter(edge => chain.has(edge)).map(edge => edgeItem(body.key, edge));
}
