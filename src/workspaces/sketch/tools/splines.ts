// Splines through points, or along control points, of as many clicks as the user likes.
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { nid, type SketchEntity, type SplineEntity } from '../../../engine/sketchcore';
import { construction, line, ref, snapTies } from '../shapes';
import { dropClicks } from '../new-shape';
import type { Making, SketchEditor } from '../sketch-editor';
import type { SnapResult } from '../types';
import { finishShape, TINY } from './place';
import { addTool } from './table';

const CLOSES = 8; // pixels from the first point

const spline = (t: SplineEntity['t'], pts: Vec2[], closed = false): SplineEntity => ({
  id: nid(),
  t,
  pts: pts.map(([x, y]) => [x, y]),
  closed,
});

function closes(s: Making, { ref: at, p }: SnapResult): boolean {
  const [first] = s.clicks;
  if (s.clicks.length < 3) return false;
  if (at && first.ref && at.e === first.ref.e && at.k === first.ref.k) return true;
  return dist(p, first.p) < CLOSES * s.v.pixelSize();
}

function finish(s: SketchEditor, t: SplineEntity['t'], closed = false): void {
  // The second click of a double click lands on the point before.
  const clicks = s.clicks.filter(({ p }, i) => !i || dist(p, s.clicks[i - 1].p) > TINY);
  if (clicks.length < 2) {
    dropClicks(s);
    s.render();
    return;
  }
  const made = spline(
    t,
    clicks.map(({ p }) => p),
    closed,
  );
  const last = clicks.length - 1;
  const cons = [
    ...snapTies(clicks[0], ref(made, 'i0')),
    ...(closed ? [] : snapTies(clicks[last], ref(made, `i${last}`))),
  ];
  finishShape(s, { ents: [made], cons });
}

function frame(pts: Vec2[]): SketchEntity[] {
  return pts.slice(1).map((p, i) => construction(line(pts[i], p)));
}

for (const t of ['spline', 'spline2'] as const)
  addTool(t, {
    place(s) {
      const click = s.clicks.at(-1)!;
      if (!closes(s, click)) return s.render();
      s.clicks.pop();
      finish(s, t, true);
    },
    finish: s => finish(s, t),
    preview(s) {
      if (!s.clicks.length || !s.cur) return [];
      const pts = [...s.clicks.map(({ p }) => p), s.cur.p];
      return [spline(t, pts), ...(t === 'spline2' ? frame(pts) : [])];
    },
  });
