// What is solid where nothing was picked: every other ring of nested outlines. Which outline lay in which is kept as
// `nests`, so that a hole stays one when sizes carry it across an edge, into another hole or out of its plate.
import type { Box2 } from '../../../base/box2';
import { addTo, groupBy } from '../../../base/maps';
import { inPoly } from '../../../base/polygon';
import { dist } from '../../../base/vec2';
import type { Nest, SketchEntity } from '../../sketchcore/types';
import { arrangeCurves } from '../areas/arrange';
import { paramOn } from '../areas/crossings';
import { around } from '../areas/faces';
import { named } from '../names/names';
import { outlinesOf } from '../names/outlines';
import { type ArrangementSource, pointAt, TOL } from '../areas/sources';
import type { Arrangement } from '../areas/types';

/** The place of what is in no nest, and of what lies in none. */
const NONE = -1;

/** Curves that are connected now, and the area around them. */
interface Group {
  areas: number[];
  host: number;
  /** That its curves came in with. */
  nests: Set<number>;
  /** Curves that are in no nest yet. */
  added: Set<string>;
}

export interface Nested {
  arr: Arrangement;
  nests: Nest[];
  /** Those around others come first. */
  groups: Group[];
  /** How deep each area lies: what lies at an even depth is solid. */
  depths: number[];
  /** The nest to which each area belongs. */
  owners: number[];
  /** How deep each nest lies that is closed. */
  levels: number[];
  /** Curves that were drawn into the outline of a nest. */
  joined: Map<string, number>;
}

const names = new WeakMap<Arrangement, string[]>();

/** What nests call each curve. A text may read anything later: its letters are one nest, and what lies in them another. */
export function namesOf(arr: Arrangement): string[] {
  const before = names.get(arr);
  if (before) return before;
  const texts = groupBy(arr.src, ({ id, letter }) => (letter === undefined ? undefined : id));
  const isInside = (s: ArrangementSource, other: ArrangementSource) =>
    s !== other && boxHas(other.box, s.box) && other.k === 'P' && inPoly(pointAt(s, 0), other.pts);
  const isInner = (s: ArrangementSource) =>
    s.letter !== undefined && texts.get(s.id)!.some(other => isInside(s, other));
  const made = arr.src.map(s => (isInner(s) ? `${s.id}#` : s.id));
  names.set(arr, made);
  return made;
}

const boxHas = (a: Box2, b: Box2): boolean => a[0] <= b[0] && a[1] <= b[1] && a[2] >= b[2] && a[3] >= b[3];

/** The places of the nests around one, the nearest first. */
export function hostsOf(nests: Nest[], nest: number): number[] {
  const hostOf = (i: number) => nests[i]?.[0] ?? NONE;
  const hosts: number[] = [];
  for (let i = hostOf(nest); i !== NONE && !hosts.includes(i); i = hostOf(i)) hosts.push(i);
  return hosts;
}

/** `groupOf` gets the group of each source that bounds anything, and `places` has its nest. */
function groupsOf(arr: Arrangement, places: number[], groupOf: Group[]): Group[] {
  const { src, regions, edges, hFace } = arr;
  const byComp = groupBy([...regions.keys()], i => regions[i].comp);
  const groups = new Map(
    [...byComp].map(([comp, areas]): [unknown, Group] => [
      comp,
      { areas, host: NONE, nests: new Set(), added: new Set() },
    ]),
  );
  const drawn = new Set<number>();
  edges.forEach(({ s }, e) => {
    drawn.add(s);
    const [a, b] = [hFace[2 * e], hFace[2 * e + 1]];
    if (a === b) return;
    // An outline lies between its own areas and the one around it.
    const isInner = b < 0 || (a >= 0 && regions[a].depth >= regions[b].depth);
    const [inner, outer] = isInner ? [a, b] : [b, a];
    const { comp } = regions[inner];
    const group = groups.get(comp)!;
    if (regions[outer]?.comp !== comp) group.host = outer;
    groupOf[s] = group;
    if (places[s] === NONE) group.added.add(namesOf(arr)[s]);
    else group.nests.add(places[s]);
  });
  // Of curves that lie on each other, the first bounds the areas.
  src.forEach((curve, s) => {
    if (drawn.has(s) || places[s] === NONE) return;
    const on = edges.find(edge => paramOn(curve, pointAt(src[edge.s], (edge.t0 + edge.t1) / 2)) >= 0);
    if (on && groupOf[on.s]) groupOf[on.s].nests.add(places[s]);
  });
  return [...groups.values()];
}

/**
 * What is drawn between the ends of others, such as a rounded corner, belongs to their nest. Gives new curves their
 * `places`, and answers them by name.
 */
function joinNew({ src, edges }: Arrangement, curves: string[], places: number[]): Map<string, number> {
  const joined = new Map<string, number>();
  const isNew = (s: number) => places[s] === NONE && !src[s].closed;
  if (!src.some((_, s) => isNew(s)) || places.every(place => place === NONE)) return joined;
  const isNear = (s: number, t: number, end: number) =>
    dist(pointAt(src[s], t), pointAt(src[s], end)) < 4 * TOL;
  const ends = edges.flatMap(({ s, t0, t1, v0, v1 }) => {
    if (src[s].closed) return [];
    return [...(isNear(s, t0, 0) ? [{ s, v: v0 }] : []), ...(isNear(s, t1, src[s].T) ? [{ s, v: v1 }] : [])];
  });
  const pairs = [...groupBy(ends, ({ v }) => v).values()].filter(pair => pair.length === 2);
  const besides = new Map<number, number[]>();
  for (const [a, b] of pairs) {
    addTo(besides, a.s, b.s);
    addTo(besides, b.s, a.s);
  }
  const known = [...besides.keys()].filter(s => places[s] !== NONE);
  for (const s of known)
    for (const next of besides.get(s)!) {
      if (!isNew(next)) continue;
      places[next] = places[s];
      joined.set(curves[next], places[s]);
      known.push(next);
    }
  return joined;
}

/** How deep a nest lies in the area around its group. */
function depthIn({ nests, groups, depths, owners }: Nested, host: number, nest: number): number {
  const depth = host === NONE ? 0 : depths[host] + 1;
  if (nest === NONE) return depth;
  const owner = owners[host] ?? NONE;
  // A hole that has outgrown its plate leaves nothing of that.
  if (hostsOf(nests, owner).includes(nest)) return NaN;
  const hosts = hostsOf(nests, nest);
  if (hosts[0] === owner) return depth;
  // It has left the outline in which it lay; where that is open, it is no hole any more.
  const isHole = hosts.length % 2 > 0 && groups.some(group => group.nests.has(hosts[0]));
  return isHole && depth % 2 === 0 ? depth + 1 : depth;
}

/** How deep one of several nests lies that are connected now. */
function depthAmong(all: Nested, group: Group, nest: number): number {
  const owner = all.owners[group.host];
  const hosts = hostsOf(all.nests, nest);
  const steps = hosts.findIndex(one => one === owner || group.nests.has(one));
  return steps < 0 || hosts[steps] === owner
    ? depthIn(all, group.host, nest)
    : depthAmong(all, group, hosts[steps]) + steps + 1;
}

/** What is drawn across several nests belongs to the outermost. */
const outermostOf = ({ nests: own }: Group, nests: Nest[]): number | undefined =>
  [...own].find(i => !own.has(nests[i][0]));

export function nestAnew(arr: Arrangement, nests: Nest[]): Nested {
  const { regions, src } = arr;
  const byName = new Map(nests.flatMap(([, ...curves], i) => curves.map(name => [name, i] as const)));
  const places = namesOf(arr).map(name => byName.get(name) ?? NONE);
  const joined = joinNew(arr, namesOf(arr), places);
  const groupOf: Group[] = [];
  const groups = groupsOf(arr, places, groupOf);
  const all: Nested = { arr, nests, groups, depths: [], owners: [], levels: [], joined };
  for (const group of groups) {
    const { areas, host } = group;
    const set = (i: number, nest: number, depth: number) => {
      all.depths[i] = depth;
      all.owners[i] = nest;
    };
    if (group.nests.size < 2) {
      const [nest = NONE] = group.nests;
      const depth = depthIn(all, host, nest);
      if (nest !== NONE) all.levels[nest] = depth;
      // What is drawn around others changes nothing about what they lay in.
      const owner = nest === NONE ? (all.owners[host] ?? NONE) : nest;
      for (const i of areas) set(i, owner, depth);
      continue;
    }
    const outermost = outermostOf(group, nests);
    const outlines = [...group.nests].map(nest => {
      const isOwn = (place: number) => place === nest || (place === NONE && nest === outermost);
      const own = src.filter((_, s) => isOwn(places[s]) && (groupOf[s] ?? group) === group);
      const loops = arrangeCurves(own).regions.map(({ outer }) => outer.pts);
      return { nest, depth: depthAmong(all, group, nest), loops };
    });
    for (const { nest, depth, loops } of outlines) if (loops.length) all.levels[nest] = depth;
    // What closed outlines enclose between them is as what lies around.
    const areClosed = outlines.every(({ loops }) => loops.length);
    const between = { nest: NONE, depth: depthIn(all, host, NONE) - (areClosed ? 1 : 0) };
    for (const i of areas) {
      const holding = outlines.filter(({ loops }) => loops.some(pts => inPoly(regions[i].pt!, pts)));
      const { nest, depth } = holding.reduce((a, b) => (b.depth > a.depth ? b : a), holding[0] ?? between);
      set(i, nest, depth);
    }
  }
  return all;
}

const last = new WeakMap<Nest[], { arr: Arrangement; all: Nested }>();

export function nested(arr: Arrangement, nests: Nest[]): Nested {
  const before = last.get(nests);
  if (before?.arr === arr) return before.all;
  const all = nestAnew(arr, nests);
  last.set(nests, { arr, all });
  return all;
}

export const solidFaces = (arr: Arrangement, nests: Nest[]): number[] =>
  nested(arr, nests).depths.flatMap((depth, i) => (depth % 2 === 0 ? i : []));

/** Whether a hole lies in nothing any more. */
export function haveStrayed(arr: Arrangement, nests: Nest[]): boolean {
  const { groups, depths } = nested(arr, nests);
  return groups.some(({ host, areas }) => host === NONE && areas.every(i => depths[i] % 2));
}

/** Whether each nest is one outline, and closed. */
export function areClosed({ src }: Arrangement, nests: Nest[]): boolean {
  const curves = groupBy(src, ({ id }) => id);
  return nests.every(([, ...ids]) => {
    const [outline, ...others] = arrangeCurves(ids.flatMap(id => curves.get(id) ?? [])).regions;
    if (!outline || others.length) return false;
    const bounding = new Set(around(outline));
    return ids.every(id => bounding.has(id));
  });
}

/** The nests of a sketch in which some areas are solid. Those that were there before are as they were. */
export function nestsOf(
  entities: SketchEntity[],
  arr: Arrangement,
  solid: number[],
  before: Nest[] = [],
): Nest[] {
  const { groups, owners: old, depths, joined } = nested(arr, before);
  const there = new Set(namesOf(arr));
  const isSame = before.every(([, ...curves]) => curves.every(name => there.has(name)));
  if (isSame && !joined.size && groups.every(({ added }) => !added.size)) return before;

  const owners = [...old];
  const nests = before.map(([host, ...curves]): Nest => [host, ...curves.filter(name => there.has(name))]);
  for (const [name, nest] of joined) nests[nest].push(name);
  const isSolid = new Set(solid);
  /** The curves that were added, without holes: what lies there already may run across one. */
  function withoutHoles({ areas, added }: Group): Set<string> {
    const left = new Set(added);
    for (const { names, inside } of closedAmong(entities, arr, areas, added)) {
      if (!inside.length || inside.some(i => isSolid.has(i) || depths[i] % 2)) continue;
      nests.push([owners[inside[0]], ...names]);
      for (const name of names) left.delete(name);
    }
    return left;
  }
  const isGone = (nest: number) => nest !== NONE && nests[nest].length < 2;
  for (const group of groups) {
    const { areas, host, added } = group;
    const owner = owners[host] ?? NONE;
    const was = old[host] ?? NONE;
    for (const i of group.nests) if (isGone(nests[i][0]) || nests[i][0] === was) nests[i][0] = owner;
    const outermost = outermostOf(group, nests);
    if (outermost !== undefined) nests[outermost].push(...withoutHoles(group));
    else if (added.size) {
      for (const i of areas) owners[i] = nests.length;
      nests.push([owner, ...added]);
    }
  }
  return withoutGone(nests, isGone);
}

/** The closed outlines among some curves, and the areas in each. */
function closedAmong(entities: SketchEntity[], arr: Arrangement, areas: number[], curves: Set<string>) {
  const names = namesOf(arr);
  const own = new Set(named(arr).curves.flatMap(({ name }, s) => (curves.has(names[s]) ? [name] : [])));
  return outlinesOf(entities, named(arr), own).map(outline => {
    const loops = arrangeCurves(outline).regions.map(({ outer }) => outer.pts);
    return {
      names: new Set(outline.map(s => names[arr.src.indexOf(s)])),
      inside: areas.filter(i => loops.some(pts => inPoly(arr.regions[i].pt!, pts))),
    };
  });
}

/** Those that are gone leave their places to the others. */
function withoutGone(nests: Nest[], isGone: (nest: number) => boolean): Nest[] {
  const left = [...nests.keys()].filter(i => !isGone(i));
  const places = new Map(left.map((old, i) => [old, i]));
  return left.map(i => {
    const [host, ...curves] = nests[i];
    return [places.get(host) ?? NONE, ...curves];
  });
}
