// When an output of a rung has power, as series and parallel groups of its contacts. Groups are merged
// first, so that their paths do not multiply; only what is left of a bridge is written path by path.
import { addTo } from '../../base/maps';
import { type Grid, type RungCell, wiringOf } from '../controls';

/** A contact, or alternatives in parallel. */
export type Term = RungCell | Series[];
/** Empty: always on. */
export type Series = Term[];

/** What it takes to get from `u` to `v`, and back; a one-shot has no way back. */
interface Edge {
  u: number;
  v: number;
  forth: Series | null;
  back: Series | null;
}

export const MAX_PATHS = 400;
/** Bounds the search on grids full of dead ends. */
const MAX_STEPS = 100_000;

export const cellsIn = (series: Series): RungCell[] =>
  series.flatMap(term => (Array.isArray(term) ? term.flatMap(cellsIn) : [term]));
export const keyOf = (term: Term): string =>
  Array.isArray(term) ? `[${term.map(series => series.map(keyOf).join(' '))}]` : term.key;

const leaving = (edge: Edge, net: number): Edge =>
  edge.u === net ? edge : { u: edge.v, v: edge.u, forth: edge.back, back: edge.forth };
const both = (a: Series | null, b: Series | null) => a && b && [...a, ...b];

function either(a: Series | null, b: Series | null): Series | null {
  if (!a || !b) return a ?? b;
  const top = (series: Series) => Math.min(...cellsIn(series).map(cell => cell.r));
  const alternatives = [a, b].flatMap(series =>
    series.length === 1 && Array.isArray(series[0]) ? series[0] : [series],
  );
  return [alternatives.sort((x, y) => top(x) - top(y))];
}

function byNet(edges: Edge[]): Map<number, Edge[]> {
  const at = new Map<number, Edge[]>();
  for (const edge of edges) for (const net of [edge.u, edge.v]) addTo(at, net, edge);
  return at;
}

/** One step: a pair in parallel or in series becomes one edge, or a dead end goes. Null when none is left. */
function mergeOnce(edges: Edge[], ends: number[]): Edge[] | null {
  const without = (...gone: Edge[]) => edges.filter(edge => !gone.includes(edge));
  for (const [net, here] of byNet(edges)) {
    const out = here.map(edge => leaving(edge, net));
    for (const [j, b] of out.entries()) {
      const i = out.findIndex(edge => edge.v === b.v);
      if (i < j)
        return [
          ...without(here[i], here[j]),
          { ...b, forth: either(out[i].forth, b.forth), back: either(out[i].back, b.back) },
        ];
    }
    if (ends.includes(net) || here.length > 2) continue;
    const [a, b] = out;
    return b
      ? [...without(...here), { u: a.v, v: b.v, forth: both(a.back, b.forth), back: both(b.back, a.forth) }]
      : without(...here);
  }
  return null;
}

/** Null when there are too many. */
function pathsThrough(edges: Edge[], from: number, to: number): Series[] | null {
  const at = byNet(edges);
  const paths: Series[] = [];
  let steps = 0;
  const search = (net: number, path: Series, seen: number[]): boolean => {
    if (net === to) return paths.push(path) <= MAX_PATHS;
    if (++steps > MAX_STEPS) return false;
    return (at.get(net) ?? [])
      .map(edge => leaving(edge, net))
      .every(({ v, forth }) => !forth || seen.includes(v) || search(v, [...path, ...forth], [...seen, v]));
  };
  return search(from, [], [from]) ? paths : null;
}

/** How many terms all of them begin with. */
export function sharedStart(all: Series[]): number {
  let n = 0;
  while (all.every(series => n < series.length && keyOf(series[n]) === keyOf(all[0][n]))) n++;
  return n;
}

function factored(paths: Series[]): Series {
  if (paths.length === 1) return paths[0];
  const head = sharedStart(paths);
  const tail = sharedStart(paths.map(path => path.slice(head).reverse()));
  const byFirst = new Map<string, Series[]>();
  for (const middle of paths.map(path => path.slice(head, path.length - tail)))
    addTo(byFirst, middle.length ? keyOf(middle[0]) : '', middle);
  const middle: Series = byFirst.has('') ? [] : [[...byFirst.values()].map(factored)];
  return [...paths[0].slice(0, head), ...middle, ...paths[0].slice(paths[0].length - tail)];
}

export interface RungGraph {
  ins: RungCell[];
  outs: RungCell[];
  /** Every way from the left rail, also backwards through contacts; null when there are too many. */
  pathsTo(output: RungCell): RungCell[][] | null;
  conditionOf(output: RungCell): Series | 'never' | 'too wide';
}

export function graphOf(ins: RungCell[], outs: RungCell[], rail: number): RungGraph {
  const shorted = (edge: Edge) => edge.u === edge.v;
  const edges = ins
    .filter(cell => cell.T.kind === 'in')
    .map(
      (cell): Edge => ({
        u: cell.left,
        v: cell.right,
        forth: [cell],
        back: cell.e.type === 'ons' ? null : [cell],
      }),
    )
    .filter(edge => !shorted(edge));
  return {
    ins,
    outs,
    pathsTo: output => pathsThrough(edges, rail, output.left) as RungCell[][] | null,
    conditionOf(output) {
      let left = edges;
      for (let next: Edge[] | null = edges; next; next = mergeOnce(left, [rail, output.left])) left = next;
      const paths = pathsThrough(left, rail, output.left);
      return !paths ? 'too wide' : paths.length ? factored(paths) : 'never';
    },
  };
}

export function rungGraph(sheet: Grid, rows: number[]): RungGraph {
  const { rungs, rail } = wiringOf(sheet);
  const mine = rungs.filter(rung => rows.includes(rung.rows[0]));
  return graphOf(
    mine.flatMap(rung => rung.ins),
    mine.flatMap(rung => rung.outs),
    rail,
  );
}
