// Selecting by rule instead of by pointing. Sizes are millimetres, whatever the design's unit.
import { addTo } from '../../base/maps';
import { type Bounds, volOf } from '../../engine/kernel/occt';
import type { DisplayedBody } from '../../viewer/types';
import { displayedBody, faceGroup } from '../display/displayed-body';
import { A } from '../state';
import { bbOf, type Face, facesOfBody, neighboursOf } from './faces';
import { faceItem } from './items';
import type { SelectionItem } from './types';

export interface SizeRule {
  what: 'bodies' | 'faces';
  measure: 'box' | 'area' | 'volume';
  min: number | null;
  max: number | null;
}
export interface BoundaryRule {
  boundary: SelectionItem[];
  mode: 'inside' | 'crossing' | 'outside';
  what: 'bodies' | 'faces';
}
export interface SeedRule {
  seeds: SelectionItem[];
  bounds: SelectionItem[];
}

const SLACK = 1e-6;

type Measured = Pick<Face, 'box'> & { area?: Face['area']; volume?: () => number };

/** The bodies in view that pass, or those of their faces. */
function matching(what: SizeRule['what'], passes: (thing: Measured) => boolean, but?: DisplayedBody) {
  return A.viewer.bodies
    .filter(body => body.mesh.visible && body !== but && !A.unselectable.has(body.key))
    .flatMap((body): SelectionItem[] => {
      if (what === 'faces')
        return facesOfBody(body).flatMap(face => (passes(face) && faceItem(body, face.id)) || []);
      const whole = { box: () => bbOf(body.shape), volume: () => volOf(body.shape) };
      return passes(whole) ? [{ kind: 'body', body: body.key }] : [];
    });
}

export function selBySize({ what, measure, min, max }: SizeRule): SelectionItem[] {
  const largestSide = (box?: Bounds) => box && Math.max(...box[1].map((high, i) => high - box[0][i]));
  return matching(what, thing => {
    const own = measure !== 'box' && thing[measure];
    const size = (own ? own() : largestSide(thing.box())) || 0;
    return size >= (min ?? 0) - SLACK && size <= (max ?? Infinity) + SLACK;
  });
}

/** Compares bounding boxes; boxes that touch overlap. */
export function selByBoundary({ boundary: [first], mode, what }: BoundaryRule): SelectionItem[] {
  const fence = first && 'body' in first ? displayedBody(first.body) : undefined;
  const region = fence && bbOf(fence.shape);
  if (!region) return [];
  const [low, high] = region;
  const reaches = (from: number[], to: number[]) =>
    [0, 1, 2].every(i => from[i] >= low[i] - SLACK && to[i] <= high[i] + SLACK);
  const passes = (thing: Measured) => {
    const box = thing.box();
    if (!box) return false;
    const [min, max] = box;
    return mode === 'inside' ? reaches(min, max) : reaches(max, min) === (mode === 'crossing');
  };
  return matching(what, passes, fence);
}

function facesByBody(items: SelectionItem[]): Map<string | null, number[]> {
  const ids = new Map<string | null, number[]>();
  for (const item of items)
    if (item.kind === 'face' && item.faceId !== null) addTo(ids, item.body, item.faceId);
  return ids;
}

/** A facet of a smooth region stands for the region. */
function wholeFace(body: DisplayedBody, id: number): number {
  const region = body.shape.faceted && faceGroup(body, id)?.region;
  return region ? body.faceGroups.find(group => group.region === region)!.faceId : id;
}

/** Grows breadth-first over shared edges, and never enters a boundary face. */
export function seedAndBoundary({ seeds, bounds }: SeedRule): SelectionItem[] {
  const stops = facesByBody(bounds);
  return [...facesByBody(seeds)].flatMap(([key, start]) => {
    const body = displayedBody(key);
    if (!body) return [];
    const neighbours = neighboursOf(body);
    const known = (ids: number[] = []) => ids.map(id => wholeFace(body, id)).filter(id => neighbours.has(id));
    const stop = new Set(known(stops.get(key)));
    const reached = new Set(known(start).filter(id => !stop.has(id)));
    for (const id of reached) for (const next of neighbours.get(id)!) if (!stop.has(next)) reached.add(next);
    return [...reached].flatMap(id => faceItem(body, id) ?? []);
  });
}
