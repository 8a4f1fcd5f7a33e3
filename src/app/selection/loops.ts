// Runs of edges that one pick stands for: the loop around a face, and the open rim of a surface.
import { addTo } from '../../base/maps';
import { attempt, freeEdgeIds, hashOf, partsOf } from '../../engine/kernel/occt';
import type { DisplayedBody, DisplayedEdge } from '../../viewer/types';
import { displayedBody } from '../display/displayed-body';
import { edgeItem } from './items';
import type { SelectionItem } from './types';

/** The one with the fewest edges among those through the edge. */
export function edgeLoop(body: DisplayedBody, edge: number): SelectionItem[] {
  const [loop] = [...body.faces.values()]
    .flatMap(face => partsOf(face, 'wire').map(wire => partsOf(wire, 'edge').map(hashOf)))
    .filter(ids => ids.includes(edge))
    .sort((a, b) => a.length - b.length);
  const shown = new Map(body.edges.map(one => [one.id, one]));
  return (loop ?? []).flatMap(id => shown.get(id) ?? []).map(one => edgeItem(body.key, one));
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
