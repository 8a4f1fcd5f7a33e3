// Selecting by rule instead of by pointing. Sizes are millimetres, whatever the design's unit.
import { addTo } from '../../base/maps';
import { area, attempt, type Bounds, bounds, edgesOf, volOf } from '../../engine/kernel/occt';
import type { KernelShape } from '../../engine/kernel/types';
import type { DisplayedBody } from '../../viewer/types';
import { displayedBody } from '../display/displayed-body';
import { A } from '../state';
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

const bbOf = (shape: KernelShape): Bounds | undefined => attempt(() => bounds(shape));

/** The bodies in view that pass, or those of their faces. */
function matching(what: SizeRule['what'], passes: (shape: KernelShape) => boolean, but?: DisplayedBody) {
  return A.viewer.bodies
    .filter(body => body.mesh.visible && body !== but && !A.unselectable.has(body.key))
    .flatMap((body): SelectionItem[] => {
      if (what === 'bodies') return passes(body.shape) ? [{ kind: 'body', body: body.key }] : [];
      return [...body.faces].flatMap(([id, face]) => (passes(face) && faceItem(body, id)) || []);
    });
}

export function selBySize({ what, measure, min, max }: SizeRule): SelectionItem[] {
  const sizeOf = (shape: KernelShape): number | undefined => {
    if (what === 'faces' && measure === 'area') return attempt(() => area(shape));
    if (what === 'bodies' && measure === 'volume') return volOf(shape);
    const box = bbOf(shape);
    return box && Math.max(...box[1].map((high, i) => high - box[0][i]));
  };
  return matching(what, shape => {
    const size = sizeOf(shape) || 0;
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
  const passes = (shape: KernelShape) => {
    const box = bbOf(shape);
    if (!box) return false;
    const [min, max] = box;
    return mode === 'inside' ? reaches(min, max) : reaches(max, min) === (mode === 'crossing');
  };
  return matching(what, passes, fence);
}

const neighbours = new WeakMap<DisplayedBody['faces'], Map<KernelShape, number[]>>();

/** The ids of the faces that meet at each edge of a body. */
function facesAtEdges({ faces }: DisplayedBody): Map<KernelShape, number[]> {
  let around = neighbours.get(faces);
  if (!around) {
    neighbours.set(faces, (around = new Map()));
    for (const [id, face] of faces)
      for (const edge of attempt(() => edgesOf(face)) ?? []) addTo(around, edge, id);
  }
  return around;
}

function facesByBody(items: SelectionItem[]): Map<string | null, number[]> {
  const ids = new Map<string | null, number[]>();
  for (const item of items)
    if (item.kind === 'face' && item.faceId !== null) addTo(ids, item.body, item.faceId);
  return ids;
}

/** Grows breadth-first over shared edges, and never enters a boundary face. */
export function seedAndBoundary({ seeds, bounds }: SeedRule): SelectionItem[] {
  const stops = facesByBody(bounds);
  return [...facesByBody(seeds)].flatMap(([key, start]) => {
    const body = displayedBody(key);
    if (!body) return [];
    const around = facesAtEdges(body);
    const stop = new Set(stops.get(key));
    const reached = new Set(start.filter(id => body.faces.has(id) && !stop.has(id)));
    for (const id of reached)
      for (const edge of attempt(() => edgesOf(body.faces.get(id)!)) ?? [])
        for (const next of around.get(edge) ?? []) if (!stop.has(next)) reached.add(next);
    return [...reached].flatMap(id => faceItem(body, id) ?? []);
  });
}
