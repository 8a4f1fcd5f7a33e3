// Slots along an arc. Three clicks draw the arc as the arc tools do, the fourth sets the width.
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import type { ArcEntity } from '../../../engine/sketchcore';
import { typedSize } from '../live';
import { circle, construction, line, makeArcSlot, type NewConstraint, ref, snapTies } from '../shapes';
import type { Making } from '../sketch-editor';
import type { SnapResult } from '../types';
import { arcAbout, arcThrough, endTies, ofDirection } from './arcs';
import { addShapeTool, TINY } from './place';

/** The slot about an arc with the pointer at `p`; null when it has no width or would close over its centre. */
function slotAlong(s: Making, arc: ArcEntity, p: Vec2) {
  const w = typedSize(s) ?? 2 * Math.abs(dist(p, arc.c) - arc.r);
  return w < TINY || w / 2 >= arc.r - TINY ? null : makeArcSlot(arc, w);
}

interface ArcSlot {
  arc(points: Vec2[]): ArcEntity | null;
  ties(clicks: SnapResult[], arc: ArcEntity): NewConstraint[];
  /** Shown until the arc has two points. */
  guide(first: Vec2, p: Vec2): Parameters<typeof construction>[0];
}

function addArcSlot(id: string, way: ArcSlot): void {
  addShapeTool(id, {
    clicks: 4,
    make(s, clicks) {
      const arc = way.arc(clicks.map(({ p }) => p));
      const slot = arc && slotAlong(s, arc, clicks[3].p);
      return slot && { ents: slot.ents, cons: [...slot.cons, ...way.ties(clicks, slot.parts.cl)] };
    },
    preview(s, clicks, p) {
      if (clicks.length < 2) return [construction(way.guide(clicks[0], p))];
      const arc = way.arc([...clicks, p]);
      if (!arc) return [];
      return (clicks.length > 2 && slotAlong(s, arc, p)?.ents) || [construction(arc)];
    },
  });
}

addArcSlot('slot3a', { arc: arcThrough, ties: endTies, guide: line });

addArcSlot('slotca', {
  arc: arcAbout,
  ties: ([centre, start, end], arc) => [
    ...snapTies(start, ref(arc, 's')),
    ...ofDirection(end, arc),
    ...snapTies(centre, ref(arc, 'c')),
  ],
  guide: (centre, p) => circle(centre, dist(p, centre)),
});
