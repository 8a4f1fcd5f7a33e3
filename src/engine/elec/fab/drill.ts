// The Excellon drill file: plated and bare holes together, the smallest drill first.
import { boxOf } from '../../../base/box2';
import { groupBy } from '../../../base/maps';
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { forMeetingBoxes, placeOf, round3 } from '../geometry';
import { allPads } from '../placement';
import type { Board } from '../types';

interface Hit {
  at: Vec2;
  d: number;
}

/** A drill that comes down in a hole that is already there breaks. */
function withoutDoubles(hits: Hit[]): Hit[] {
  const within = (a: Hit, b: Hit) => dist(a.at, b.at) <= (b.d - a.d) / 2 + 0.001;
  const doubles = new Set<number>();
  const boxes = hits.map(hit => boxOf([hit.at], hit.d / 2));
  forMeetingBoxes(boxes, 0, (i, j) => {
    if (within(hits[j], hits[i])) doubles.add(j);
    else if (within(hits[i], hits[j])) doubles.add(i);
  });
  return hits.filter((_, i) => !doubles.has(i));
}

export function excellon(brd: Board): string {
  const hits = [
    ...allPads(brd).map(pad => ({ at: pad.hole, d: round3(pad.drill ?? 0) })),
    ...brd.vias.map(via => ({ at: placeOf(via), d: round3(via.drill) })),
    ...brd.holes.map(hole => ({ at: placeOf(hole), d: round3(hole.d) })),
  ].filter(hit => hit.d > 0);
  const tools = [...groupBy(withoutDoubles(hits), hit => hit.d)].sort(([a], [b]) => a - b);
  const tool = (k: number) => `T${String(k + 1).padStart(2, '0')}`;
  const mm = (value: number) => round3(value).toFixed(3);
  return [
    ...['M48', 'METRIC,TZ', 'FMAT,2', 'G90'],
    ...tools.map(([d], k) => `${tool(k)}C${mm(d)}`),
    '%',
    ...tools.flatMap(([, own], k) => [tool(k), ...own.map(({ at }) => `X${mm(at[0])}Y${mm(at[1])}`)]),
    ...['T0', 'M30\n'],
  ].join('\n');
}
