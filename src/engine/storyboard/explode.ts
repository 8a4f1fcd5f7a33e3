// Exploded views: every component, or every body, moves away from the centre of the assembly.
import { addTo } from '../../base/maps';
import { dist, len, mid, scale, sub, type Vec3 } from '../../base/vec';
import type { StagedBody, TransformAction } from './types';

function boxOf(bodies: StagedBody[]): [Vec3, Vec3] {
  const corner = (side: number, most: (...v: number[]) => number) =>
    [0, 1, 2].map(i => most(...bodies.map(body => body.box[side][i]))) as Vec3;
  return [corner(0, Math.min), corner(1, Math.max)];
}

export const centreOf = (bodies: StagedBody[]): Vec3 => (bodies.length ? mid(...boxOf(bodies)) : [0, 0, 0]);

export type ExplodeLevel = 'comp' | 'body';

/** One move for each group of the visible bodies; a group at the very centre goes up. */
export function explodeMoves(
  bodies: StagedBody[],
  amount: number,
  level: ExplodeLevel,
): Pick<TransformAction, 'bodies' | 't' | 'pivot'>[] {
  const shown = bodies.filter(body => body.visible);
  const groups = new Map<string, StagedBody[]>();
  for (const body of shown)
    addTo(groups, level === 'comp' && body.comp ? `c:${body.comp}` : `b:${body.key}`, body);
  const centre = centreOf(shown);
  const size = dist(...boxOf(shown)) || 10;
  return [...groups.values()].map(group => {
    const pivot = centreOf(group);
    const away = sub(pivot, centre);
    const way: Vec3 = len(away) > 1e-6 ? away : [0, 0, 0.1 * size];
    return { bodies: group.map(body => body.key), t: scale(way, 2 * amount), pivot };
  });
}
