// Ways along the axes of the design, as patterns and moves have them, belong to the body that they are for.
import { isIdentity, type Mat4, m4I, m4Inverse, m4Mul } from '../../../base/vec';
import { evaluation } from '../evaluation';
import type { BodyRecord } from '../types';
import { placeOf } from './carry';

/** What the user has moved himself, by which the ways do not turn. */
const ownMoves = ({ moves = [] }: BodyRecord): string =>
  moves
    .filter(({ joined }) => !joined)
    .map(({ m, given = m }) => given.map(v => v.toFixed(6)).join())
    .join(';');

/**
 * How joints have put a body elsewhere since the feature at work was made. What it does to the body turns with it,
 * so that a position that is captured is the one that was seen.
 */
export function ledSince(body: BodyRecord): Mat4 {
  const current = evaluation.CUR;
  if (!current) return m4I();
  const [now, own] = [placeOf(body), ownMoves(body)];
  const [stoodKey, ledKey] = ['stood', 'led'].map(name => `${name}@${body.key}`);
  const { [stoodKey]: stood, [ledKey]: led } = current.f.refs ?? {};
  const isSame = stood?.m && stood.t === own;
  const way = isSame ? m4Mul(now, stood.m!) : (led?.m ?? m4I());
  const note = { k: 'f' as const, n: ZERO, d: ZERO };
  current.refs[stoodKey] = isSame ? stood : { ...note, t: own, m: m4Mul(m4Inverse(now), way) };
  current.refs[ledKey] = { ...note, t: '', m: way };
  return isIdentity(way) ? m4I() : way;
}
const ZERO: [number, number, number] = [0, 0, 0];

/** Something done in the place of before, done where the body is now. */
export const ledAlong = (way: Mat4, m: Mat4): Mat4 => m4Mul(m4Mul(way, m), m4Inverse(way));
