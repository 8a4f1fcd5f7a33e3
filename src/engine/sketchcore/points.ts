// How constraints and snapping address an entity: its named points, and the numbers the solver may move.
import { random36 } from '../../base/ids';
import type { Vec2 } from '../../base/vec';
import { mid } from '../../base/vec2';
import { arcPts, polyCorners, rectCorners } from './curves';
import type { SketchEntity, SketchPointRef } from './types';

/** A number of an entity: the entity or one of its points, and the key inside it. */
export interface ParamSlot {
  o: any;
  k: string | number;
}

/** A new entity id. */
export const nid = (): string => `e${random36(7)}`;

const numbered = (letter: string, n: number): string[] => Array.from({ length: n }, (_, i) => letter + i);

export function pointKeys(e: SketchEntity): string[] {
  switch (e.t) {
    case 'line':
      return ['a', 'b'];
    case 'arc':
      return ['s', 'e', 'c'];
    case 'circle':
    case 'ellipse':
      return ['c'];
    case 'point':
    case 'text':
      return ['p'];
    case 'spline':
    case 'spline2':
      return numbered('i', e.pts.length);
    case 'conic':
      return ['a', 'b', 'apex'];
    case 'rect':
      return numbered('q', 4);
    case 'polygon':
      return ['c', ...numbered('q', e.n)];
    default:
      return [];
  }
}

/** A copy of the named point, so that keeping it does not tie it to the entity. */
export function entPt(e: SketchEntity, key: string | number | undefined): Vec2 | undefined {
  const k = String(key);
  if (k === 'a' || k === 'b' || k === 'c' || k === 'p' || k === 'apex') return copy(e[k]);
  if (e.t === 'line' && k === 'm') return mid(e.a, e.b);
  if (e.t === 'arc' && (k === 's' || k === 'e')) return arcPts(e)[k];
  const index = /^[iq]\d+$/.test(k) ? Number(k.slice(1)) : -1;
  if (index < 0) return undefined;
  if (k[0] === 'i') return e.t === 'spline' || e.t === 'spline2' ? copy(e.pts[index]) : undefined;
  if (e.t === 'rect') return rectCorners(e)[index];
  if (e.t === 'polygon') return polyCorners(e)[index];
  return undefined;
}

const copy = (p?: Vec2): Vec2 | undefined => p && [p[0], p[1]];

export function getPt(ents: SketchEntity[], ref: SketchPointRef): Vec2 | undefined {
  if (ref.e === 'O') return [0, 0];
  const e = ents.find(other => other.id === ref.e);
  return e && entPt(e, ref.k);
}

/** The points and then the numbers of each kind. Stored "fix" values follow this order. */
const MOVABLE = new Map<string, { points: string[]; numbers: string[] }>([
  ['line', { points: ['a', 'b'], numbers: [] }],
  ['circle', { points: ['c'], numbers: ['r'] }],
  ['arc', { points: ['c'], numbers: ['r', 'a0', 'a1'] }],
  ['ellipse', { points: ['c'], numbers: ['rx', 'ry', 'rot'] }],
  ['point', { points: ['p'], numbers: [] }],
  ['conic', { points: ['a', 'b', 'apex'], numbers: [] }],
  ['text', { points: ['p'], numbers: ['angle'] }],
  ['rect', { points: ['a', 'b'], numbers: [] }],
  ['polygon', { points: ['c'], numbers: ['r', 'rot'] }],
]);

/** The keys of all points that entities are stored with, beside the lists of splines. */
export const POINT_KEYS = [...new Set([...MOVABLE.values()].flatMap(({ points }) => points))];

/** Where the x of a stored point stands among the numbers that `eachParam` visits. */
export function placeOfPoint({ t }: SketchEntity, key: string): number | undefined {
  const i = MOVABLE.get(t)?.points.indexOf(key) ?? -1;
  return i < 0 ? undefined : 2 * i;
}

/** Calls `visit` for each number of an entity that the solver may move. */
export function eachParam(e: SketchEntity, visit: (o: any, k: string | number) => void): void {
  const addPoint = (p: Vec2) => {
    visit(p, 0);
    visit(p, 1);
  };
  if (e.t === 'spline' || e.t === 'spline2') e.pts.forEach(addPoint);
  const movable = MOVABLE.get(e.t);
  if (!movable) return;
  for (const key of movable.points) addPoint((e as any)[key]);
  for (const k of movable.numbers) visit(e, k);
}

/** The same numbers as places to read and write. */
export function paramSlots(e: SketchEntity): ParamSlot[] {
  const slots: ParamSlot[] = [];
  eachParam(e, (o, k) => slots.push({ o, k }));
  return slots;
}

/** The same numbers by themselves: how a curve lies. */
export function numbersOf(e: SketchEntity): number[] {
  const numbers: number[] = [];
  eachParam(e, (o, k) => numbers.push(o[k] ?? 0));
  return numbers;
}

/** False where they are those of another kind of curve. */
export function setNumbers(e: SketchEntity, numbers: readonly number[]): boolean {
  if (numbersOf(e).length !== numbers.length) return false;
  let i = 0;
  eachParam(e, (o, k) => {
    const to = numbers[i++];
    if ((o[k] ?? 0) !== to) o[k] = to;
  });
  return true;
}
