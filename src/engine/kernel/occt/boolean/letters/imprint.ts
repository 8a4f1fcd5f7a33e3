// What a prism does to a solid: which of its own faces come into the result, and what it takes out of the faces that it
// passes through.
import { cross, norm, sub, dist, type Vec2 } from '../../../../../base/vec';
import { polyArea } from '../../../../../base/polygon';
import { toLocal } from '../../../planes';
import type { KernelShape } from '../../../types';
import { type Keep, KernelFailure, oc, scoped } from '../../runtime';
import { visit, wrap } from '../../shape';
import { closedWire, faceLike, innermostAround, type Loop, loopsOf, type Piece, reversed } from '../../build';
import { isWithin } from './areas';
import { areaOf, type Prism } from './prism';
import { halfway, type Node, SpotFinder } from './skin-curves';
import { type Skin, skinsOf } from './skins';
import { type End, heightAt, type Sheet, type Side, sidesOf, type Stop, vertexAt } from './stops';

export interface Imprint {
  /** What is taken out of each face; the outlines of holes in it run the other way round. */
  taken: { skin: Skin; loops: Loop[] }[];
  faces: KernelShape[];
  /** It goes on from one face of the solid to another. */
  isThrough: boolean;
}

/** A stretch of a sheet along one side of the prism. */
interface Span {
  sheet: Sheet;
  from: Stop;
  to: Stop;
}

/** The space between two sheets along one side, as far as it belongs to the result. */
interface Band {
  lows: Span[];
  highs: Span[];
}

/** A line inside the outline, where a face passes through an end of the prism. */
interface Seam {
  skin: Skin;
  end: End;
  onSkin: Piece;
  onEnd: Piece;
}

/** `isKept` tells whether what lies inside the solid belongs to the result, or what lies outside. */
export function imprintOf(
  keep: Keep,
  solid: KernelShape,
  prism: Prism,
  isKept: 'inside' | 'outside',
): Imprint {
  const skins = skinsOf(keep, solid, prism);
  const sides = prism.outlines.flatMap((outline, n) => sidesOf(prism, outline, n, skins));
  const bands = sides.map(side => bandsOf(prism, skins, side, isKept === 'inside'));
  const edges = new Edges(keep, sides);
  const spans = bands.flat().flatMap(({ lows, highs }) => [...lows, ...highs]);
  const seams = skins.flatMap(skin => ENDS.flatMap(end => seamsOf(edges, prism, skin, end, spans)));
  const taken = skins.flatMap(skin => {
    const own = spans.filter(({ sheet }) => sheet === skin).map(span => edges.piece(span));
    return own.length
      ? { skin, loops: loopsOf([...own, ...seams.flatMap(s => (s.skin === skin ? s.onSkin : []))]) }
      : [];
  });
  if (!taken.length) throw new KernelFailure('the outline meets no face');
  const ends = ENDS.flatMap(end => {
    const own = spans.filter(({ sheet }) => sheet === end);
    const across = seams.filter(seam => seam.end === end);
    if (!across.length) return own.length ? prism[end] : [];
    return endFaces(
      prism[end],
      end,
      loopsOf([...own.map(span => edges.piece(span)), ...across.map(({ onEnd }) => onEnd)]),
    );
  });
  return {
    taken,
    faces: [...sides.flatMap(({ face }, i) => bands[i].map(band => wall(edges, face, band))), ...ends],
    isThrough: bands
      .flat()
      .some(({ lows, highs }) =>
        [lows, highs].every(all => all.some(({ sheet }) => typeof sheet !== 'string')),
      ),
  };
}

const ENDS: readonly End[] = ['low', 'high'];

function bandsOf(prism: Prism, skins: readonly Skin[], { stops }: Side, inside: boolean): Band[] {
  const bands: Band[] = [];
  let open: Band[] = [];
  for (let i = 0; i + 1 < stops.length; i++) {
    const [from, to] = [stops[i], stops[i + 1]];
    open = cellsOver(prism, skins, from, to, inside).map(([low, high]) => {
      const at = (sheet: Sheet) => (from.touch?.skin === sheet ? from.touch.end : sheet);
      const before = open.find(({ lows, highs }) => {
        const [a, b] = [lows, highs].map(all => all.at(-1)!.sheet);
        return at(low) !== at(high) && at(a) === at(low) && at(b) === at(high);
      });
      const band = before ?? { lows: [], highs: [] };
      for (const [spans, sheet] of [
        [band.lows, low],
        [band.highs, high],
      ] as const) {
        // biome-ignore format: a table
        const last = spans.at(-1);
        if (last?.sheet === sheet) last.to = to;
        else spans.push({ sheet, from, to });
      }
      if (!before) bands.push(band);
      return band;
    });
  }
  return bands;
}

/** The spaces between neighbouring sheets that lie inside the solid, or those outside. */
function cellsOver(
  prism: Prism,
  skins: readonly Skin[],
  from: Stop,
  to: Stop,
  inside: boolean,
): [Sheet, Sheet][] {
  const middle = (sheet: Sheet) => (heightAt(from, sheet, prism) + heightAt(to, sheet, prism)) / 2;
  const sorted = [...skins].sort((a, b) => middle(a) - middle(b));
  const between = sorted.filter(skin => middle(skin) > 0 && middle(skin) < prism.height);
  const sheets: Sheet[] = ['low', ...between, 'high'];
  return sheets.slice(1).flatMap((high, i): [Sheet, Sheet][] => {
    const low = sheets[i];
    const over = typeof high === 'string' ? sorted.find(skin => middle(skin) >= prism.height) : high;
    const under = typeof low === 'string' ? sorted.findLast(skin => middle(skin) <= 0) : low;
    const votes = [over && over.way > 0, under && under.way < 0].filter(vote => vote !== undefined);
    if (new Set(votes).size !== 1) throw new KernelFailure('the solid has no clear side here');
    return votes[0] === inside ? [[low, high]] : [];
  });
}

// ---------- edges

class Edges {
  private readonly made = new Map<Span, Piece>();
  private readonly uprights = new Map<KernelShape, Map<KernelShape, KernelShape>>();
  private readonly sideOf: Map<Stop, Side>;

  constructor(
    readonly keep: Keep,
    sides: readonly Side[],
  ) {
    this.sideOf = new Map(sides.flatMap(side => side.stops.slice(0, -1).map(stop => [stop, side] as const)));
  }

  piece(span: Span): Piece {
    let piece = this.made.get(span);
    if (!piece) this.made.set(span, (piece = this.make(span)));
    return piece;
  }

  private make({ sheet, from, to }: Span): Piece {
    const ends = { from: vertexAt(from, sheet), to: vertexAt(to, sheet) };
    if (typeof sheet === 'string') {
      const whole = !from.touch && !to.touch && this.sideOf.get(from)!.edges[sheet];
      const edge = whole ? startingAt(ends.from, whole) : lineBetween(ends.from, ends.to);
      return { ...ends, edge, path: [from.at] };
    }
    const { finder, maker } = sheet;
    const nodes = finder.between(from.at, to.at, from.spots.get(sheet)!, to.spots.get(sheet)!);
    return { ...ends, edge: maker.edge(nodes, ends.from, ends.to), path: pathOf(nodes) };
  }

  upright({ low, high }: Record<End, KernelShape>): KernelShape {
    let from = this.uprights.get(low);
    if (!from) this.uprights.set(low, (from = new Map()));
    let line = from.get(high);
    if (!line) from.set(high, (line = lineBetween(low, high)));
    return line;
  }
}

const pathOf = (nodes: readonly Node[]): Vec2[] =>
  nodes.slice(1).flatMap((node, i) => [nodes[i].uv, halfway(nodes[i], node)]);

const lineBetween = (from: KernelShape, to: KernelShape): KernelShape =>
  scoped(keep => wrap(keep(new (oc().BRepBuilderAPI_MakeEdge)(from.wrapped, to.wrapped)).Edge()));

/** The same edge, run through from a given end. */
function startingAt(corner: KernelShape, edge: KernelShape): KernelShape {
  let starts = false;
  visit(edge, 'vertex', vertex => {
    if (vertex.IsSame(corner.wrapped) && vertex.Orientation() === oc().TopAbs_Orientation.TopAbs_FORWARD)
      starts = true;
  });
  return starts ? edge : reversed(edge);
}

// ---------- faces

function wall(edges: Edges, face: KernelShape, { lows, highs }: Band): KernelShape {
  const [low, high] = [lows, highs].map(spans => spans.map(span => edges.piece(span)));
  const start = { low: low[0].from, high: high[0].from };
  const end = { low: low.at(-1)!.to, high: high.at(-1)!.to };
  const upright = (ends: typeof start) => (ends.low === ends.high ? [] : [edges.upright(ends)]);
  return faceLike(face, [
    closedWire([
      ...low.map(({ edge }) => edge),
      ...upright(end),
      ...high.map(({ edge }) => reversed(edge)).reverse(),
      ...upright(start).map(reversed),
    ]),
  ]);
}

/** What is left of an end of the prism through which faces pass. */
function endFaces(face: KernelShape, end: End, loops: readonly Loop[]): KernelShape[] {
  const outer = loops.filter(({ outline }) => polyArea(outline) > 0);
  const holes = loops.filter(loop => !outer.includes(loop));
  return outer.map(loop => {
    const own = holes.filter(hole => innermostAround(outer, hole) === loop);
    return faceLike(
      face,
      [loop, ...own].map(({ edges }) => closedWire(edges, end === 'low')),
    );
  });
}

/** Along an outline, a face comes in at one stop and goes out at another. Its own area is to the left of the line between. */
function seamsOf(edges: Edges, prism: Prism, skin: Skin, end: End, spans: readonly Span[]): Seam[] {
  const touches = (stop: Stop) => stop.touch?.skin === skin && stop.touch.end === end;
  const own = spans.filter(({ sheet }) => sheet === skin);
  const starts = own.flatMap(({ to }) => (touches(to) ? to : []));
  const left = new Set(own.flatMap(({ from }) => (touches(from) ? from : [])));
  if (starts.length !== left.size) throw new KernelFailure('a face passes in and does not come out');
  return starts.map(start => {
    const near = [...left].sort((a, b) => dist2(a.at, start.at) - dist2(b.at, start.at));
    for (const stop of near) {
      const seam = seamBetween(edges, prism, skin, start, stop);
      if (!seam) continue;
      left.delete(stop);
      const isEndBefore = spans.some(({ sheet, to }) => sheet === end && to === start);
      const { nodes, edge, middle } = seam;
      const [from, to] = [start, stop].map(one => vertexAt(one, skin));
      const onEnd = isEndBefore
        ? { from, to, edge, path: [start.at, middle] }
        : { from: to, to: from, edge: reversed(edge), path: [stop.at, middle] };
      return { skin, end, onSkin: { from, to, edge, path: pathOf(nodes) }, onEnd };
    }
    throw new KernelFailure('a face passes in and does not come out');
  });
}

const dist2 = (a: Vec2, b: Vec2): number => Math.hypot(a[0] - b[0], a[1] - b[1]);

/** Seen along the end, the line on the face runs straight. Null where it does not stay inside the outline. */
function seamBetween(edges: Edges, prism: Prism, skin: Skin, from: Stop, to: Stop) {
  const [a, b] = [from, to].map(stop => stop.spots.get(skin)!);
  const x = norm(sub(b.p, a.p));
  const length = dist(a.p, b.p);
  const finder = new SpotFinder(edges.keep, skin.face, { o: a.p, x, n: cross(x, prism.frame.n) });
  const middle = toLocal(prism.frame, finder.find([length / 2, 0], a.uv).p);
  if (!isWithin(middle, areaOf(prism))) return null;
  const nodes = finder.between([0, 0], [length, 0], a, b);
  return { nodes, middle, edge: skin.maker.edge(nodes, vertexAt(from, skin), vertexAt(to, skin)) };
}
