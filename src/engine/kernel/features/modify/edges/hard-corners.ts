// Edges that come to a corner of many. Among all edges the kernel does not tell which one it cannot round. So these are
// tried by themselves first.
import { dist, type Vec3 } from '../../../../../base/vec';
import { addTo } from '../../../../../base/maps';
import {
  APART,
  attempt,
  edgesOf,
  endsInCrowd,
  facesOf,
  foldsBeside,
  isInner,
  isPole,
  mixedOnRound,
  partsOf,
  pointOnEdge,
  roundKey,
  surfaceType,
  TookTooLong,
  Unfit,
} from '../../../occt';
import type { KernelShape } from '../../../types';

/** Fails with the place of a corner that cannot be had. `make` works on some of the edges. */
export function refuseHardCorners(
  what: string,
  shape: KernelShape,
  edges: readonly KernelShape[],
  make: (edges: KernelShape[]) => unknown,
): void {
  const groups = connected(edges);
  if (groups.length < 2) return;
  const isHard = endsInCrowd(shape);
  for (const group of groups) {
    const hard = group.find(isHard);
    if (!hard || attempt(() => make(group))) continue;
    throw new Error(
      `The ${what} does not fit at the edge around ${inWords(pointOnEdge(hard, 0.5))} — try a smaller size, or leave out that edge and those that go on from it`,
    );
  }
}

/** Up to the tip of a cone the kernel fills an inner corner with something that does not close, and calls it valid. */
export function refuseTips(what: string, shape: KernelShape, edges: readonly KernelShape[]): void {
  // A ball is as round at its poles as anywhere.
  const pointed = facesOf(shape).filter(face => !TIPLESS.has(surfaceType(face)));
  const tips = new Set(pointed.flatMap(edgesOf).filter(isPole).flatMap(cornersOf));
  if (!tips.size || !edges.some(edge => isInner(shape, edge) && cornersOf(edge).some(corner => tips.has(corner)))) return; // biome-ignore format: one test
  throw new Error(
    `The ${what} has no room where an inner edge runs into the tip of a round face — cut the tip off first, wider than the ${what}`,
  );
}

const TIPLESS = new Set(['PLANE', 'CYLINDRE', 'TORUS', 'SPHERE']);

/**
 * Where an inner and an outer edge meet on a round face beside a sharp one, the kernel now and then runs a fillet through the
 * hole beside it, without an error.
 */
export function refuseFolded(
  shape: KernelShape,
  edges: readonly KernelShape[],
  radius: number,
  result: KernelShape,
): void {
  if (!mixedOnRound(shape, edges).length) return;
  const old = new Set(facesOf(shape).map(roundKey));
  const rounds = facesOf(result).filter(face => !roundKey(face) || !old.has(roundKey(face)));
  if (rounds.length && foldsBeside(result, rounds, 0.05 * radius)) throw new Error(APART);
}

/** The kernel crashes there over an inner edge that has no room, but not without the outer one. */
export function tryInnerFirst(
  shape: KernelShape,
  edges: readonly KernelShape[],
  make: (inner: KernelShape[]) => unknown,
): void {
  const inner = mixedOnRound(shape, edges).filter(edge => isInner(shape, edge));
  if (inner.length) make(inner);
}

/** Edges that hang together and fail by themselves too. Undefined where only all edges at once do. */
export function groupAtFault(
  edges: readonly KernelShape[],
  failure: unknown,
  isFitting: (edges: KernelShape[]) => boolean,
): KernelShape[] | undefined {
  const groups = connected(edges);
  if (groups.length < 2 || failure instanceof TookTooLong) return undefined;
  const isNear = (edge: KernelShape) =>
    [0, 0.5, 1].some(t => dist(pointOnEdge(edge, t), (failure as Unfit).near) < NEAR);
  const suspects = failure instanceof Unfit ? groups.filter(group => group.some(isNear)) : groups;
  return suspects.sort((a, b) => a.length - b.length).find(group => !isFitting(group));
}
const NEAR = 1e-4;

const cornersOf = (edge: KernelShape): KernelShape[] => [...new Set(partsOf(edge, 'vertex'))];

export const inWords = (p: Vec3): string => `(${p.map(v => Number(v.toFixed(1)) + 0).join(', ')}) mm`;

/** Edges that hang together at their ends. */
function connected(edges: readonly KernelShape[]): KernelShape[][] {
  const left = new Set(edges);
  const at = new Map<KernelShape, KernelShape[]>();
  for (const edge of edges) for (const corner of cornersOf(edge)) addTo(at, corner, edge);
  return edges.flatMap(first => {
    if (!left.delete(first)) return [];
    const group = [first];
    for (const edge of group)
      for (const next of cornersOf(edge).flatMap(corner => at.get(corner)!))
        if (left.delete(next)) group.push(next);
    return [group];
  });
}
