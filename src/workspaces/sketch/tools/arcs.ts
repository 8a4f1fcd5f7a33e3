// Arcs through three points, and about a centre.
import type { Vec2 } from '../../../base/vec';
import { dist, len, sub } from '../../../base/vec2';
import { type ArcEntity, arc3, arcPts } from '../../../engine/sketchcore';
import { arc, circle, construction, line, type NewConstraint, ref, snapTies } from '../shapes';
import type { SnapResult } from '../types';
import { addShapeTool, TINY } from './place';

/** From start to end through a third point; null when they lie in a row. */
export function arcThrough([start, end, p]: Vec2[]): ArcEntity | null {
  const found = arc3(start, p, end);
  return found && arc(found.c, found.r, found.a0, found.a1);
}

/** About a centre, counter-clockwise from the start to the direction of the end. */
export function arcAbout([centre, start, end]: Vec2[]): ArcEntity | null {
  const [from, to] = [sub(start, centre), sub(end, centre)];
  if (len(from) < TINY || len(to) < TINY) return null;
  return arc(centre, len(from), Math.atan2(from[1], from[0]), Math.atan2(to[1], to[0]));
}

/** The first two clicks hold the ends. An arc runs counter-clockwise, so either may be its start. */
export function endTies([start, end]: SnapResult[], e: ArcEntity): NewConstraint[] {
  const ends = arcPts(e);
  const forward = dist(ends.s, start.p) < dist(ends.e, start.p);
  return [...snapTies(start, ref(e, forward ? 's' : 'e')), ...snapTies(end, ref(e, forward ? 'e' : 's'))];
}

/** The last click about a centre gives a direction: what was clicked is tied where the arc ends on it. */
export const ofDirection = (click: SnapResult, e: ArcEntity): NewConstraint[] =>
  dist(arcPts(e).e, click.p) < TINY ? snapTies(click, ref(e, 'e')) : [];

const points = (clicks: SnapResult[]) => clicks.map(({ p }) => p);
const shown = <T>(e: T | null): T[] => (e ? [e] : []);

addShapeTool('arc', {
  clicks: 3,
  make(_s, clicks) {
    const made = arcThrough(points(clicks));
    return made && { ents: [made], cons: endTies(clicks, made) };
  },
  preview: (_s, [start, end], p) =>
    end ? shown(arcThrough([start, end, p])) : [construction(line(start, p))],
});

addShapeTool('arcc', {
  clicks: 3,
  make(_s, clicks) {
    const made = arcAbout(points(clicks));
    const [centre, start, end] = clicks;
    return (
      made && {
        ents: [made],
        cons: [
          ...snapTies(centre, ref(made, 'c')),
          ...snapTies(start, ref(made, 's')),
          ...ofDirection(end, made),
        ],
      }
    );
  },
  preview: (_s, [centre, start], p) =>
    start ? shown(arcAbout([centre, start, p])) : [construction(circle(centre, dist(p, centre)))],
});
