// The outlines of a sketch: whole shapes, and what is joined end to end.
import { type Box2, boxAround } from '../../../base/box2';
import { groupBy } from '../../../base/maps';
import { inPoly, polyLength } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { buildChains } from '../../sketchcore/chains';
import type { SketchEntity } from '../../sketchcore/types';
import { arrangeCurves } from '../areas/arrange';
import { paramOn } from '../areas/crossings';
import { curveOf, type Named, named, type Outline, type Outlines, otherSide, wordsOf } from './names';
import { type ArrangementSource, pointAt } from '../areas/sources';

/** The outlines that some curves belong to: whole shapes, what is joined end to end, and letters with their holes. */
export function outlinesOf(entities: SketchEntity[], all: Named, own: Set<string>): ArrangementSource[][] {
  all.outlines ??= joined(entities, all);
  const { of, all: others } = all.outlines;
  const found = [...new Set([...own].flatMap(name => of.get(name) ?? []))]
    .sort((a, b) => a.first - b.first)
    .map(({ sources }) => sources);
  const letters = found.flatMap(([s]) => (s.letter === undefined ? [] : [s]));
  const isInside = (s: ArrangementSource, letter: ArrangementSource) =>
    inPoly(pointAt(s, 0), pointsOf(letter));
  const isOfLetter = (s: ArrangementSource) =>
    s.letter !== undefined &&
    letters.some(one => one !== s && one.id === s.id && (isInside(s, one) || isInside(one, s)));
  const parts = letters.length
    ? others.flatMap(({ sources }) => (isOfLetter(sources[0]) ? [sources] : []))
    : [];
  return [...new Set([...found, ...parts])];
}

/**
 * Some areas without those that are holes in the others: what lies by itself in these, but not what several holes
 * enclose between them. What also runs on beyond the areas divides them, and makes no hole.
 */
export function withoutHoles(entities: SketchEntity[], all: Named, areas: number[]): number[] {
  const { regions } = all.arr;
  const depth = Math.min(...areas.map(i => regions[i].depth));
  const deeper = areas.filter(i => regions[i].depth > depth);
  if (!deeper.length) return areas;
  const own = new Set(areas);
  const groups = groupBy([...regions.keys()], i => regions[i].comp);
  const beyond = curvesBeyond(all, own);
  const holes: Vec2[][] = [];
  const between = new Set<number>();
  for (const comp of new Set(deeper.map(i => regions[i].comp))) {
    const group = groups.get(comp)!;
    // Thousands of holes lie by themselves.
    if (group.length === 1) holes.push(regions[group[0]].outer.pts);
    else {
      const inside = group.filter(i => own.has(i));
      const around = new Set(inside.flatMap(i => wordsOf(all.names[i])).map(curveOf));
      const closed = outlinesOf(entities, all, around).flatMap(outline => {
        const isAcross = named(arrangeCurves(outline)).curves.some(({ name }) => beyond.has(name));
        return arrangeCurves(outline).regions.map(({ outer }) => ({ pts: outer.pts, isAcross }));
      });
      holes.push(...closed.flatMap(({ pts, isAcross }) => (isAcross ? [] : [pts])));
      if (closed.length || inside.length < group.length) for (const i of inside) between.add(i);
    }
  }
  return areas.filter(
    i => regions[i].depth === depth || (between.has(i) && !holes.some(pts => inPoly(regions[i].pt!, pts))),
  );
}

/** The curves with none of some areas on either side somewhere. */
const curvesBeyond = ({ arr, curves }: Named, areas: Set<number>): Set<string> =>
  new Set(
    arr.edges.flatMap(({ s }, e) =>
      areas.has(arr.hFace[2 * e]) || areas.has(arr.hFace[2 * e + 1]) ? [] : [curves[s].name],
    ),
  );

/**
 * Closed outlines that lie wholly in some areas, although others run across both, with the areas that they enclose.
 * Of these outlines `isMeant` tells those that matter.
 */
export function outlinesWithin(
  entities: SketchEntity[],
  all: Named,
  areas: number[],
  isMeant: (outline: ArrangementSource[]) => boolean,
): { words: string[]; inside: number[] }[] {
  if (areas.length < 2) return [];
  const around = new Set(areas.flatMap(i => wordsOf(all.names[i])));
  const between = [...around].filter(word => word.endsWith('+') && around.has(otherSide(word))).map(curveOf);
  const found = outlinesOf(entities, all, new Set(between)).filter(isMeant);
  if (!found.length) return [];
  const beyond = curvesBeyond(all, new Set(areas));
  return found.flatMap(outline => {
    const alone = named(arrangeCurves(outline));
    const [ring, ...others] = alone.arr.regions;
    if (!ring || others.length || alone.curves.some(({ name }) => beyond.has(name))) return [];
    const inside = areas.filter(i => inPoly(all.arr.regions[i].pt!, ring.outer.pts));
    return inside.length < areas.length ? [{ words: alone.names[0].loop, inside }] : [];
  });
}

const isInBox = ([x, y]: Vec2, [x0, y0, x1, y1]: Box2): boolean => x >= x0 && x <= x1 && y >= y0 && y <= y1;

const isOn = (host: ArrangementSource, p: Vec2): boolean => isInBox(p, host.box) && paramOn(host, p) >= 0;

/** With the outlines on which curves of these end, and on which those end in turn: they hold them closed. */
export function withHosts(own: ArrangementSource[][], { outlines }: Named): ArrangementSource[][] {
  const found = new Set(own);
  const ends = (s: ArrangementSource) => (s.closed ? [] : [pointAt(s, 0), pointAt(s, s.T)]);
  for (const outline of found) {
    const points = outline.flatMap(ends);
    for (const { sources, box } of outlines!.all)
      if (points.some(p => isInBox(p, box) && sources.some(host => isOn(host, p)))) found.add(sources);
  }
  return [...found];
}

/** Shapes that are joined to nothing. */
const WHOLE = new Set(['circle', 'ellipse', 'rect', 'polygon', 'text']);

export function joined(entities: SketchEntity[], { arr, curves }: Named): Outlines {
  const open = entities.filter(({ t }) => !WHOLE.has(t));
  const chains = new Map(buildChains(open).flatMap((chain, i) => chain.ids.map(id => [id, i])));
  const groups = groupBy([...arr.src.keys()], i => {
    const { id, letter } = arr.src[i];
    return letter === undefined ? (chains.get(id) ?? id) : curves[i].name;
  });
  const all = [...groups.values()].map((group): Outline => {
    const sources = group.map(i => arr.src[i]);
    return {
      first: group[0],
      sources,
      names: [...new Set(group.map(i => curves[i].name))],
      box: boxAround(sources.map(({ box }) => box)),
    };
  });
  return { all, of: new Map(all.flatMap(outline => outline.names.map(name => [name, outline] as const))) };
}

const pointsOf = (s: ArrangementSource): Vec2[] => (s.k === 'P' ? s.pts : []);

/** A closed outline, and whether an area lies inside. */
export interface Ring {
  words: string[];
  pts: Vec2[];
  area: number;
  inside: boolean;
}

/** Whether an area lies on the right side of a closed outline. */
export const isBeside = (all: Named, i: number, { words, pts, area, inside }: Ring): boolean =>
  inPoly(all.arr.regions[i].pt!, pts) === inside && !isSliverBeyond(all, i, words, area);

/** The part of the square of its length that a sliver covers at the most. */
const SLIVER = 0.01;
/** The part of what an outline encloses that a corner covers at the most that is as small as a sliver is thin. */
const CORNER = 1e-4;

/**
 * Whether a sliver lies on the other side of curves with these words, which enclose an area of that size. It may be
 * thinner than an arc is away from its chords, and then its point does not tell.
 */
export function isSliverBeyond({ arr, names }: Named, i: number, words: string[], size: number): boolean {
  const { area, outer } = arr.regions[i];
  if (area > CORNER * size && area > SLIVER * polyLength(outer.pts) ** 2) return false;
  return wordsOf(names[i]).some(word => !words.includes(word) && words.includes(otherSide(word)));
}

/** An outline as a ring, if it is closed. */
export function ringOf(outline: ArrangementSource[], words: string[]): Ring[] {
  const { arr, names, curves } = named(arrangeCurves(outline));
  if (arr.regions.length !== 1) return [];
  const own = new Set(curves.map(({ name }) => name));
  const around = words.filter(word => own.has(curveOf(word)));
  if (!around.length) return [];
  const { pts, area } = arr.regions[0].outer;
  return [{ words: around, pts, area, inside: names[0].loop.includes(around[0]) }];
}
