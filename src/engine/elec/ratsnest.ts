// Which pads of each net still lack copper between them, pours included: the shortest airwires that would join them.
import { groupBy } from '../../base/maps';
import type { Vec2 } from '../../base/vec';
import { type CopperShape, discShape, layersMeet, padShape, touching, traceShape } from './copper';
import { placeOf } from './geometry';
import { allPads, padCentre } from './placement';
import { type PourIsland, pourIslands } from './pour-copper';
import type { Board, Side, Trace } from './types';

export interface ConnectivityItem {
  net: string | null;
  p: Vec2;
  layer: Side | 'both';
  /** "tend" is the end of a trace. */
  kind: 'pad' | 'via' | 'tend';
  /**
   * Half the longer side of a pad, half the diameter of a via or half the width of a trace.
   */
  r: number;
  trace?: Trace;
}

export interface Airwire {
  net: string;
  a: Vec2;
  b: Vec2;
  la: Side | 'both';
  lb: Side | 'both';
}

export interface RatsnestResult {
  airwires: Airwire[];
  unrouted: number;
  items: ConnectivityItem[];
}

/** A pad or a via: what an airwire can end on. */
interface Land {
  item: ConnectivityItem;
  shape: CopperShape;
}

/** The board's nets must be current: see `syncBoard`. */
export function ratsnest(brd: Board, pads = allPads(brd), moves = false): RatsnestResult {
  const lands: Land[] = [];
  for (const pad of pads) {
    const { net, layer } = pad;
    const r = Math.max(pad.w, pad.h) / 2;
    // A pad without a net gets no airwire and is missing from `items` too.
    if (net) lands.push({ item: { net, p: padCentre(pad), layer, kind: 'pad', r }, shape: padShape(pad) });
  }
  for (const via of brd.vias) {
    const { net, d } = via;
    if (net)
      lands.push({
        item: { net, p: placeOf(via), layer: 'both', kind: 'via', r: d / 2 },
        shape: discShape(via),
      });
  }

  const traces = groupBy(brd.traces, trace => trace.net);
  const islands = groupBy(pourIslands(brd, pads, moves), island => island.net);
  // Each net is solved by itself: n clusters of its lands give n - 1 airwires, and a net in one
  // piece gives none.
  const airwires = [...groupBy(lands, land => land.item.net!)].flatMap(([net, own]) =>
    spanningTree(clustersOf(own, traces.get(net) ?? [], islands.get(net))).map(
      ([a, b]): Airwire => ({ net, a: a.p, b: b.p, la: a.layer, lb: b.layer }),
    ),
  );

  // Trace ends join the items only now, after the airwires are made, so an airwire ends on a pad
  // or a via and not on a trace.
  const items = lands.map(land => land.item);
  for (const trace of brd.traces)
    for (const p of [trace.a, trace.b])
      items.push({ net: trace.net, p, layer: trace.layer, kind: 'tend', r: trace.w / 2, trace });
  return { airwires, unrouted: airwires.length, items };
}

/** The lands of one net that copper joins. */
function clustersOf(lands: Land[], traces: Trace[], islands: PourIsland[] = []): ConnectivityItem[][] {
  // Lands come first, then traces. `places` must keep this order, because its indices are used to
  // join these sets, and the lands' own indices to look up their roots.
  const sets = touching([
    ...lands.map(({ shape, item }) => ({ shape, layer: item.layer })),
    ...traces.map(trace => ({ shape: traceShape(trace), layer: trace.layer })),
  ]);
  const places = [
    ...lands.map(({ item, shape }) => ({ layer: item.layer, points: [item.p, ...shape.core] })),
    ...traces.map(({ layer, a, b }) => ({ layer, points: [a, b] })),
  ];
  // A pour joins whatever has its centre, a core point or a trace end inside the island. With 0, 3
  // and 4 inside, 3 and 4 are joined to 0; with nothing inside, the loop does nothing.
  for (const { layer, holds } of islands) {
    const inside = places.flatMap((one, i) =>
      layersMeet(one.layer, layer) && one.points.some(holds) ? i : [],
    );
    for (const i of inside) sets.join(inside[0], i);
  }
  const items = lands.map(land => land.item);
  // Only lands are grouped. Traces have done their part by linking sets, so a loose trace makes no
  // cluster that would need an airwire.
  return [...groupBy(items, (_, i) => sets.root(i)).values()];
}

/** The closest members of two clusters. Equal distances are ranked by the clusters' order. */
interface Link {
  squared: number;
  /**
   * `first * count + second`, which differs for each pair: of 4 clusters, 1 and 3 give 7.
   */
  rank: number;
  ends: [ConnectivityItem, ConnectivityItem] | null;
}

/** Shortest link first. Prim's method, which need not sort the links between all pairs. */
function spanningTree(clusters: ConnectivityItem[][]): [ConnectivityItem, ConnectivityItem][] {
  const order = (a: Link, b: Link) => a.squared - b.squared || a.rank - b.rank;
  const best = clusters.map((): Link => ({ squared: Infinity, rank: 0, ends: null }));
  // The tree starts from cluster 0. With a single cluster nothing is outside and the result is
  // empty.
  const outside = clusters.map((_, i) => i).slice(1);
  const tree: Link[] = [];
  for (let joined = 0; outside.length; ) {
    let nearest = 0;
    for (let at = 0; at < outside.length; at++) {
      const other = outside[at];
      const first = Math.min(joined, other);
      const second = Math.max(joined, other);
      // Only the cluster joined last can offer a shorter link, as `best` already holds the
      // shortest to those before it. The lower index goes first, so rank and ends do not depend on
      // which of the two was joined earlier.
      shorten(best[other], clusters[first], clusters[second], first * clusters.length + second);
      if (order(best[other], best[outside[nearest]]) < 0) nearest = at;
    }
    [joined] = outside.splice(nearest, 1);
    tree.push(best[joined]);
  }
  // Clusters are joined in the order the tree grows, which need not be by length, hence the sort.
  return tree.sort(order).map(link => link.ends!);
}

function shorten(link: Link, earlier: ConnectivityItem[], later: ConnectivityItem[], rank: number): void {
  for (const a of earlier)
    for (const b of later) {
      const squared = (a.p[0] - b.p[0]) ** 2 + (a.p[1] - b.p[1]) ** 2;
      // On equal distance the lower rank wins, and within one pair of clusters the first link
      // found stays. While `ends` is null any link is taken.
      if (squared > link.squared || (squared === link.squared && link.ends && rank >= link.rank)) continue;
      link.squared = squared;
      link.rank = rank;
      link.ends = [a, b];
    }
}
