// What a fillet or a chamfer has put in the place of its edges, back to the edges that were picked for it.
import { dot, m4Pt, near3, norm, type Vec3 } from '../../../base/vec';
import { SAME_IN_SOLIDS } from '../../../base/same-point';
import { edgeMid } from '../../../engine/kernel';
import { distanceTo, edgesOf, pointsOnEdge, tangentAt } from '../../../engine/kernel/occt';
import type { KernelShape } from '../../../engine/kernel/types';
import type { SelectionItem } from '../../selection/types';
import { A } from '../../state';
import type { Command } from '../types';
import { bodiesBefore, itemBefore, wayBefore } from './before';

/** The pick that lay nearest to a point of the preview, and those that run on from it smoothly: one takes the others with it. */
export function edgesUnder(
  key: string,
  point: Vec3,
  picks: readonly SelectionItem[],
  cmd: Command,
): SelectionItem[] {
  const body = A.result.bodies.find(one => one.key === key);
  const then = bodiesBefore(cmd).find(one => one.key === key)?.shape;
  if (!body || !then) return [];
  const place = m4Pt(wayBefore(cmd, body.moves), point);
  const held = picks.flatMap(pick => {
    const was = itemBefore(pick, cmd);
    const edge = was.kind === 'edge' && edgesOf(then).find(one => near3(edgeMid(one), was.mid, 0.001));
    return edge ? [{ pick, edge, off: distanceTo(edge, place) }] : [];
  });
  const [nearest] = held.sort((a, b) => a.off - b.off);
  if (!nearest) return [];
  const chain = smoothChain(then, nearest.edge);
  return held.filter(({ edge }) => chain.has(edge)).map(({ pick }) => pick);
}

function smoothChain(shape: KernelShape, first: KernelShape): Set<KernelShape> {
  const ends = edgesOf(shape).map(edge => {
    const points = pointsOnEdge(edge, [0, 1]);
    return { edge, ends: [0, 1].map(t => ({ p: points[t], way: norm(tangentAt(edge, t)) })) };
  });
  const chain = new Set([first]);
  // A set that grows is gone through to its end.
  for (const one of chain) {
    const own = ends.find(({ edge }) => edge === one)?.ends ?? [];
    for (const other of ends)
      if (own.some(a => other.ends.some(b => near3(a.p, b.p, SAME_IN_SOLIDS) && isAlong(a.way, b.way))))
        chain.add(other.edge);
  }
  return chain;
}

const isAlong = (a: Vec3, b: Vec3): boolean => Math.abs(dot(a, b)) > 0.9999;
