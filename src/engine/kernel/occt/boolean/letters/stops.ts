// The outline of a prism with every place where something changes along it: its corners, and where a face comes in or
// goes out through one of its ends.
import { dot, sub, type Vec2 } from '../../../../../base/vec';
import type { KernelShape, PlaneFrame } from '../../../types';
import { pnt, wrap } from '../../shape';
import { KernelFailure, oc, scoped } from '../../runtime';
import type { Outline, Prism } from './prism';
import type { Spot } from './skin-curves';
import type { Skin } from './skins';

export type End = 'low' | 'high';
export type Sheet = End | Skin;

export interface Stop {
  at: Vec2;
  /** The point of each face over it. */
  spots: Map<Skin, Spot>;
  /** The face that passes through an end of the prism here. */
  touch?: { skin: Skin; end: End };
  vertices: Map<Sheet, KernelShape>;
}

/** From one corner to the next, both included. */
export interface Side {
  face: KernelShape;
  edges: Record<End, KernelShape>;
  stops: Stop[];
}

/** Nearer to an end than this, in millimetres, nothing is certain. */
const CLEAR = 1e-5;

const heightOf = ({ p }: Spot, { o, n }: PlaneFrame): number => dot(sub(p, o), n);

export const heightAt = (stop: Stop, sheet: Sheet, { frame, height }: Prism): number => {
  if (sheet === 'low' || stop.touch?.skin === sheet)
    return stop.touch?.end === 'high' && sheet !== 'low' ? height : 0;
  return sheet === 'high' ? height : heightOf(stop.spots.get(sheet)!, frame);
};

export function sidesOf(prism: Prism, outline: Outline, n: number, skins: readonly Skin[]): Side[] {
  const corners = outline.corners.map(({ at, low, high }, i): Stop => {
    const vertices = new Map<Sheet, KernelShape>([['low', low], ['high', high]]); // biome-ignore format: a table
    return { at, vertices, spots: new Map(skins.map(skin => [skin, skin.spots[n][i]])) };
  });
  return outline.sides.map(({ face, low, high }, i) => {
    const [from, to] = [corners[i], corners[(i + 1) % corners.length]];
    const between = skins.flatMap(skin =>
      (['low', 'high'] as const).flatMap(end => touch(prism, skins, skin, end, from, to)),
    );
    between.sort((a, b) => a.t - b.t);
    return { face, edges: { low, high }, stops: [from, ...between.map(({ stop }) => stop), to] };
  });
}

/** Where a face passes through an end of the prism on the way from one corner to the next. */
function touch(
  { frame, height }: Prism,
  skins: readonly Skin[],
  skin: Skin,
  end: End,
  from: Stop,
  to: Stop,
): { t: number; stop: Stop }[] {
  const level = end === 'low' ? 0 : height;
  const over = (spot: Spot) => heightOf(spot, frame) - level;
  const place = (t: number) => [0, 1].map(i => from.at[i] + (to.at[i] - from.at[i]) * t) as Vec2;
  const [a, b] = [from, to].map(stop => over(stop.spots.get(skin)!));
  if (Math.min(Math.abs(a), Math.abs(b)) < CLEAR)
    throw new KernelFailure('a face touches the end of the outline');
  let spot = from.spots.get(skin)!;
  if (a > 0 === b > 0) {
    if (Math.min(Math.abs(a), Math.abs(b)) > ROOM) return [];
    for (const t of [0.25, 0.5, 0.75])
      if (over((spot = skin.finder.find(place(t), spot.uv))) > 0 !== a > 0)
        throw new KernelFailure('a face grazes the end of the outline');
    return [];
  }
  let [t0, t1, f0, f1, t] = [0, 1, a, b, 0];
  for (let step = 0; step < 60; step++) {
    // Every third step halves, so that the interval shrinks from both of its ends.
    t = step % 3 === 2 ? (t0 + t1) / 2 : t0 - (f0 * (t1 - t0)) / (f1 - f0);
    spot = skin.finder.find(place(t), spot.uv);
    const f = over(spot);
    if (Math.abs(f) < 1e-10 || t1 - t0 < 1e-13) break;
    if (f > 0 === f0 > 0) [t0, f0] = [t, f];
    else [t1, f1] = [t, f];
  }
  const at = place(t);
  const spots = new Map(
    skins.map(other => [other, other === skin ? spot : other.finder.find(at, from.spots.get(other)!.uv)]),
  );
  return [{ t, stop: { at, spots, touch: { skin, end }, vertices: new Map() } }];
}

/** No side of a letter bulges by more. */
const ROOM = 1;

/** Shared by all that meet there. */
export function vertexAt(stop: Stop, sheet: Sheet): KernelShape {
  const { touch, vertices, spots } = stop;
  const own = touch && (touch.skin === sheet || touch.end === sheet) ? touch.skin : sheet;
  let vertex = vertices.get(own);
  if (!vertex) {
    if (typeof own === 'string') throw new KernelFailure('no corner here');
    const { p } = spots.get(own)!;
    vertex = scoped(keep => wrap(keep(new (oc().BRepBuilderAPI_MakeVertex)(keep(pnt(p)))).Vertex()));
    vertices.set(own, vertex);
  }
  return vertex;
}
