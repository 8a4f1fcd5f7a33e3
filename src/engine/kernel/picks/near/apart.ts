// What has come apart from a solid. A face with pieces on two bodies is measured as one, as if a groove had parted it.
import { kinOf } from '../../bodies/find';
import { originsOf, surfaceKey } from '../../occt';
import { evaluation } from '../../evaluation';
import type { BodyRecord, FeatureRecord, KernelShape, PickFingerprint } from '../../types';
import { facesNamed, nameText } from './names';

const together = new WeakMap<KernelShape, readonly BodyRecord[]>();

/** To be told at each step of the timeline: the bodies that are there. */
export function noteBodies(bodies: readonly BodyRecord[]): void {
  for (const { shape } of bodies) if (together.get(shape) !== bodies) together.set(shape, bodies);
}

export function cutOffFrom(shape: KernelShape): KernelShape[] {
  const bodies = together.get(shape);
  const own = bodies?.some(({ piece }) => piece) && bodies.find(body => body.shape === shape);
  if (!own) return [];
  return kinOf(bodies!, own).flatMap(one => (one === own || one.shape.faceted ? [] : [one.shape]));
}

/** For a pick on a solid that is a piece by now. */
export function pieceOf(shape: KernelShape): PickFingerprint['piece'] {
  const bodies = together.get(shape);
  const own = bodies?.some(({ piece }) => piece) && bodies.find(body => body.shape === shape);
  if (!own) return undefined;
  const others = kinOf(bodies!, own).flatMap(({ key }) => (key === own.key ? [] : key));
  const keysOf = ({ key, piece, from }: BodyRecord): string[] => {
    if (!piece || from === undefined) return [key];
    const whole = bodies!.find(body => body.key === from);
    return [key, ...(whole ? keysOf(whole) : [from])];
  };
  return others.length ? { keys: keysOf(own), others } : undefined;
}

/**
 * Whether a pick may lie on a solid: not if that had come apart from the picked piece before, or comes from the same
 * split since.
 */
export function mayHold(shape: KernelShape, { piece }: PickFingerprint): boolean {
  const bodies = piece && together.get(shape);
  const own = bodies?.find(body => body.shape === shape);
  if (!own) return true;
  const { keys, others } = piece!;
  const meant = keys.find(isParted) ?? keys.at(-1)!;
  const splits = new Set([...keys, ...others].flatMap(splitOf));
  const isOther = ({ key, from, took, piece: isPiece }: BodyRecord): boolean => {
    if (key === meant || took?.includes(meant)) return false;
    if (others.includes(key) || splitOf(key).some(id => splits.has(id))) return true;
    const whole = isPiece && bodies!.find(body => body.key === from);
    return !!whole && isOther(whole);
  };
  return !isOther(own);
}

/** The feature that made a piece, but for the first one, which has the key of the whole. */
const splitOf = (key: string): string[] => (key.includes(':') ? [key.slice(0, key.lastIndexOf(':'))] : []);

/**
 * Whether the feature that made a piece still does: not if what it parted is itself a piece that is not there. The first
 * piece has the key of the whole.
 */
function isParted(key: string): boolean {
  const isThere = (one: unknown, features: readonly FeatureRecord[]): boolean => {
    if (typeof one !== 'string') return true;
    const at = features.findIndex(({ id }) => one.startsWith(`${id}:`));
    if (at < 0) return !one.includes(':');
    return !features[at].suppressed && isThere(features[at].body, features.slice(0, at));
  };
  return isThere(key, evaluation.features);
}

export interface PieceOfFace {
  shape: KernelShape;
  face: KernelShape;
}

/** A face with all that grooves and cuts have parted from it, and that still lies where it was parted. */
export function piecesOfFace(
  shape: KernelShape,
  face: KernelShape,
  others: readonly KernelShape[],
): PieceOfFace[] {
  const [name, surface] = [nameText(face), surfaceKey(face)];
  const on = (one: KernelShape) =>
    (name ? [...facesNamed(one, name).faces.keys()] : [])
      .filter(piece => surfaceKey(piece) === surface)
      .map(piece => ({ shape: one, face: piece }));
  const own = on(shape).filter(piece => nameText(piece.face) === name);
  return [
    ...(own.some(one => one.face === face) ? own : [{ shape, face }]),
    ...others.flatMap(on).filter(piece => isInPlace(piece.face, face)),
  ];
}

/** A body may have been moved along the face since. */
function isInPlace(piece: KernelShape, face: KernelShape): boolean {
  const [a, b] = [piece, face].map(one => originsOf(one)[0]?.frame);
  return !!a && !!b && a.every((v, i) => Math.abs(v - b[i]) < 1e-6);
}
