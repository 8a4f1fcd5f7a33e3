// The points of a face that a click near them takes: corners, edge midpoints and the centre.
import type { Vec3 } from '../../base/vec';
import { edgesOf, faceCentre, pointsOnEdge } from '../../engine/kernel/occt';
import type { KernelShape } from '../../engine/kernel/types';
import { snapCandidates as overlaySnaps } from '../display/overlay';
import { A } from '../state';

export interface Snap {
  p: Vec3;
  kind: 'corner' | 'midpoint' | 'centre';
}

const known = new WeakMap<KernelShape, Snap[]>();

export function snapCandidates(face: KernelShape): Snap[] {
  let snaps = known.get(face);
  if (!snaps) known.set(face, (snaps = findSnaps(face)));
  return snaps;
}
overlaySnaps.fill(snapCandidates);

function findSnaps(face: KernelShape): Snap[] {
  const found = new Map<string, Snap>();
  const add = (p: Vec3, kind: Snap['kind']) => {
    const place = p.map(v => Math.round(v * 1e4) + 0).join();
    if (!found.has(place)) found.set(place, { p, kind });
  };
  try {
    for (const edge of edgesOf(face)) {
      const [start, end, middle] = pointsOnEdge(edge, [0, 1, 0.5]);
      add(start, 'corner');
      add(end, 'corner');
      add(middle, 'midpoint');
    }
    add(faceCentre(face), 'centre');
  } catch (error) {
    console.warn('Some snap points of a face are missing:', error);
  }
  return [...found.values()];
}

/** A corner wins over a midpoint or the centre that is hardly nearer. */
const CORNER_BONUS = 4;

/** The snap point nearest on the screen, within `tolerance` pixels. */
export function snapPoint(face: KernelShape, point: Vec3, tolerance = 12): (Snap & { d: number }) | null {
  const [x, y] = A.viewer.toScreen(point);
  let best: (Snap & { d: number }) | null = null;
  for (const snap of snapCandidates(face)) {
    const [sx, sy] = A.viewer.toScreen(snap.p);
    const d = Math.hypot(sx - x, sy - y);
    if (d >= tolerance) continue;
    const preferred = snap.kind === 'corner' && best && best.kind !== 'corner';
    if (!best || d < best.d || (preferred && d < best.d + CORNER_BONUS)) best = { ...snap, d };
  }
  return best;
}
