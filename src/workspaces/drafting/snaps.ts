// Pulls the cursor onto the points of nearby objects.
import { boxesMeet, boxOf } from '../../base/box2';
import type { Vec2 } from '../../base/vec';
import { dist, onSegment, partOnSegment, polar } from '../../base/vec2';
import { PerEntity } from '../../engine/draft/boxes';
import { ang, least } from '../../engine/draft/curves';
import { type Snap, type SnapKind, snapPoints } from '../../engine/draft/grips';
import { crossings, simple } from '../../engine/draft/pieces';
import { bbox, distTo, nearestOn } from '../../engine/draft/strokes';
import type { Shape } from '../../engine/draft/types';
import type { DraftUI } from './command-line';

export const SNAP_NAMES: Record<SnapKind, string> = {
  end: 'Endpoint',
  mid: 'Midpoint',
  cen: 'Center',
  quad: 'Quadrant',
  int: 'Intersection',
  perp: 'Perpendicular',
  node: 'Node',
  ins: 'Insertion',
  nea: 'Nearest',
};

const APERTURE_PIXELS = 11;
/** In quarters of the aperture: by so much they may lie farther than a plain point, and still win. */
const PRIORITY: Partial<Record<SnapKind, number>> = { end: 1, cen: 1, int: 1.5 };

const points = new PerEntity(snapPoints);
const pieces = new PerEntity(simple);

function feet(e: Shape, base: Vec2): Vec2[] {
  if (e.t === 'circle' || e.t === 'arc') return [e.r, -e.r].map(r => polar(e.c, r, ang(e.c, base)));
  return e.t === 'line' && partOnSegment(base, e.a, e.b) % 1 ? [onSegment(base, e.a, e.b)] : [];
}

/** Of the grid: the smallest of 1, 2 or 5 times a power of ten that is longer than 12 pixels. */
export function gridStep(scale: number): number {
  const decade = 10 ** Math.floor(Math.log10(12 / scale));
  return decade * ([2, 5].find(step => 12 / scale / decade < step) ?? 10);
}

/** `dragged` is the entity whose grip is held. */
export function findSnap(ui: DraftUI, p: Vec2, base?: Vec2, dragged?: Shape): Snap | null {
  const { D } = ui;
  const aperture = APERTURE_PIXELS / ui.view.k;
  const reach = boxOf([p], 1.5 * aperture);
  const near = ui.index
    .meeting(reach)
    .filter(e => e !== dragged)
    .slice(-40)
    .reverse();
  const score = ({ p: q, k }: Snap) => dist(p, q) - ((PRIORITY[k] ?? 0) * aperture) / 4;
  const best = (snaps: Snap[]) =>
    least(
      snaps.filter(snap => ui.snapSet.has(snap.k) && score(snap) < aperture),
      score,
    );
  const offered = (k: SnapKind, find: () => (Vec2 | null)[]) =>
    ui.snapSet.has(k) ? find().flatMap(q => (q ? [{ p: q, k }] : [])) : [];
  const crossed = offered('int', () => {
    const close = near.filter(e => distTo(e, p, D) < 1.5 * aperture).slice(0, 8);
    const parts = close.map(e => pieces.of(e, D).filter(piece => boxesMeet(bbox(piece, D), reach)));
    return parts.flatMap((own, i) => crossings(own, parts.slice(i + 1).flat()));
  });
  return (
    best([...near.flatMap(e => points.of(e, D)), ...crossed]) ??
    best(offered('perp', () => (base ? near.flatMap(e => feet(e, base)) : []))) ??
    best(offered('nea', () => near.map(e => nearestOn(e, p, D)))) ??
    null
  );
}
