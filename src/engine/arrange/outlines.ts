// The outlines of a sketch: whole shapes, and what is joined end to end.
import { groupBy } from '../../base/maps';
import { inPoly } from '../../base/polygon';
import type { Vec2 } from '../../base/vec';
import { buildChains } from '../sketchcore/chains';
import type { SketchEntity, SketchRegion } from '../sketchcore/types';
import { arrangeCurves } from './arrange';
import { paramOn } from './crossings';
import { curveOf, type Named, named, wordsOf } from './names';
import { type ArrangementSource, pointAt } from './sources';

/** The outlines that some curves belong to: whole shapes, what is joined end to end, and letters with their holes. */
export function outlinesOf(entities: SketchEntity[], all: Named, own: Set<string>): ArrangementSource[][] {
  const { arr, curves } = all;
  all.outlines ??= joined(entities, all);
  const groups = all.outlines;
  const found = [...groups.values()].filter(group => group.some(i => own.has(curves[i].name)));
  const letters = found.flatMap(([i]) => (arr.src[i].letter === undefined ? [] : [arr.src[i]]));
  const isInside = (s: ArrangementSource, letter: ArrangementSource) =>
    inPoly(pointAt(s, 0), pointsOf(letter));
  const isOfLetter = (s: ArrangementSource) =>
    s.letter !== undefined &&
    letters.some(one => one !== s && one.id === s.id && (isInside(s, one) || isInside(one, s)));
  const parts = letters.length ? [...groups.values()].filter(([i]) => isOfLetter(arr.src[i])) : [];
  return [...new Set([...found, ...parts])].map(group => group.map(i => arr.src[i]));
}

/**
 * Some areas without those that are holes in the others, since they lie by themselves in these. What several holes
 * enclose between them is none.
 */
export function withoutHoles(entities: SketchEntity[], all: Named, areas: number[]): number[] {
  const { regions } = all.arr;
  const depth = Math.min(...areas.map(i => regions[i].depth));
  const deeper = groupBy(
    areas.filter(i => regions[i].depth > depth),
    i => regions[i].comp,
  );
  const between = [...deeper.values()].flatMap(group => enclosed(entities, all, group));
  return areas.filter(i => regions[i].depth === depth || between.includes(i));
}

/** Those of some areas beside each other that lie outside all the closed outlines around them. */
function enclosed(entities: SketchEntity[], all: Named, areas: number[]): number[] {
  const { regions } = all.arr;
  if (areas.length < 2) return [];
  const around = new Set(areas.flatMap(i => wordsOf(all.names[i])).map(curveOf));
  const rings = outlinesOf(entities, all, around).flatMap(outline => arrangeCurves(outline).regions);
  if (!rings.length) return [];
  return areas.filter(i => !rings.some(({ outer }) => inPoly(regions[i].pt!, outer.pts)));
}

const siblings = new WeakMap<Named, Map<string, string[]>>();

/** For each curve all those of its outline, once these are known. */
export function curvesBeside(all: Named): Map<string, string[]> {
  const before = siblings.get(all);
  if (before || !all.outlines) return before ?? new Map();
  const made = new Map<string, string[]>();
  for (const group of all.outlines.values()) {
    const names = [...new Set(group.map(i => all.curves[i].name))];
    for (const name of names) made.set(name, names);
  }
  siblings.set(all, made);
  return made;
}

const isOn = (host: ArrangementSource, p: Vec2): boolean => {
  const [x0, y0, x1, y1] = host.box;
  return p[0] >= x0 && p[0] <= x1 && p[1] >= y0 && p[1] <= y1 && paramOn(host, p) >= 0;
};

/** With the outlines on which curves of these end, and on which those end in turn: they hold them closed. */
export function withHosts(own: ArrangementSource[][], { arr, outlines }: Named): ArrangementSource[][] {
  const found = new Set(own.flat());
  const others = [...outlines!.values()].map(group => group.map(i => arr.src[i]));
  const ends = (s: ArrangementSource) => (s.closed ? [] : [pointAt(s, 0), pointAt(s, s.T)]);
  for (const s of found) {
    const points = ends(s);
    for (const group of others)
      if (!found.has(group[0]) && group.some(host => points.some(p => isOn(host, p))))
        for (const one of group) found.add(one);
  }
  return others.filter(([s]) => found.has(s));
}

/** Shapes that are joined to nothing. */
const WHOLE = new Set(['circle', 'ellipse', 'rect', 'polygon', 'text']);

/** The places of the sources of each outline. */
export function joined(entities: SketchEntity[], { arr, curves }: Named): Map<string | number, number[]> {
  const open = entities.filter(({ t }) => !WHOLE.has(t));
  const chains = new Map(buildChains(open).flatMap((chain, i) => chain.ids.map(id => [id, i])));
  return groupBy([...arr.src.keys()], i => {
    const { id, letter } = arr.src[i];
    return letter === undefined ? (chains.get(id) ?? id) : curves[i].name;
  });
}

const pointsOf = (s: ArrangementSource): Vec2[] => (s.k === 'P' ? s.pts : []);

/** A closed outline, and whether an area lies inside. */
export interface Ring {
  words: string[];
  pts: Vec2[];
  inside: boolean;
}

/** Whether an area lies on the right side of a closed outline. */
export const isBeside = ({ pt }: SketchRegion, { pts, inside }: Ring): boolean => inPoly(pt!, pts) === inside;

/** An outline as a ring, if it is closed. */
export function ringOf(outline: ArrangementSource[], words: string[]): Ring[] {
  const { arr, names, curves } = named(arrangeCurves(outline));
  if (arr.regions.length !== 1) return [];
  const own = new Set(curves.map(({ name }) => name));
  const around = words.filter(word => own.has(curveOf(word)));
  if (!around.length) return [];
  return [{ words: around, pts: arr.regions[0].outer.pts, inside: names[0].loop.includes(around[0]) }];
}
