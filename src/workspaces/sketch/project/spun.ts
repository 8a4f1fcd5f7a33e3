// Spun Profile: the outline that a body sweeps when it turns about a line of the sketch, as on a lathe.
import { inSteps } from '../../../base/numbers';
import { add, cross, dist, dot, norm, scale, squareTo, sub, type Vec2, type Vec3 } from '../../../base/vec';
import { dot as dot2, perp, sub as sub2, unit } from '../../../base/vec2';
import { attempt, curveType, edgesOf, planeSection, pointsOnEdge } from '../../../engine/kernel/occt';
import { planeY, toWorld } from '../../../engine/kernel/planes';
import type { KernelShape, PlaneFrame } from '../../../engine/kernel/types';
import type { LineEntity } from '../../../engine/sketchcore';
import { toast } from '../../../ui/messages';
import { line } from '../shapes';
import type { EditedSketch } from '../sketch-editor';
import { addTool } from '../tools/table';
import { envelope, type Point } from './envelope';
import { addCurves } from './flatten';

addTool('spunprofile', {
  click(s, { x, y, curve, at }) {
    const key: string | undefined = s.toolState?.body;
    if (!key) {
      const hit = s.v.pick(x, y, { faces: true, edges: true });
      if (!hit) return toast('Click a body');
      s.toolState = { body: hit.body };
      return toast('Now click a line in this sketch to spin around');
    }
    const axis = curve && s.E(curve.id);
    if (axis?.t !== 'line') return toast('Click a straight line in this sketch (the spin axis)');
    s.toolState = null;
    const shape = s.A.result.bodies.find(body => body.key === key)?.shape;
    if (shape) addProfile(s, shape, axis, at);
  },
});

function addProfile(s: EditedSketch, shape: KernelShape, { a, b }: LineEntity, click: Vec2 | null) {
  const along = unit(sub2(b, a));
  const left = perp(along);
  const sign = click && dot2(sub2(click, a), left) < 0 ? -1 : 1;
  const o = toWorld(s.plane!, a);
  const outline = spunOutline(shape, o, norm(sub(toWorld(s.plane!, b), o)));
  if (!outline.length) return toast('Could not section that body around the line');
  const pts = outline.map(
    ([t, r]): Vec2 => [0, 1].map(k => a[k] + t * along[k] + sign * r * left[k]) as Vec2,
  );
  addCurves(
    s,
    pts.slice(1).map((p, i) => ({ ...line(pts[i], p), proj: true })),
  );
}

const HALF_TURN = 36; // planes
const STEPS = 96;

/** How far from an axis a body reaches all along it: [position, radius], from the axis back to the axis. */
export function spunOutline(shape: KernelShape, o: Vec3, d: Vec3): Point[] {
  const aside = squareTo(d);
  const third = cross(d, aside);
  const lines: Point[][] = [];
  for (let i = 0; i < HALF_TURN; i++) {
    const angle = (Math.PI * i) / HALF_TURN;
    const out = add(scale(aside, Math.cos(angle)), scale(third, Math.sin(angle)));
    const plane: PlaneFrame = { o, x: d, n: cross(d, out) };
    for (const edge of attempt(() => planeSection(shape, plane)) ?? [])
      lines.push(...halves(sampled(edge), plane));
  }
  // A corner between two of the planes reaches farther than what they cut.
  for (const edge of edgesOf(shape))
    lines.push(
      sampled(edge, true).map(w => {
        const from = sub(w, o);
        const t = dot(from, d);
        return [t, dist(from, scale(d, t))];
      }),
    );
  return envelope(lines);
}

const sampled = (edge: KernelShape, all = false): Vec3[] => {
  const steps = !all && curveType(edge) === 'LINE' ? 1 : STEPS;
  return attempt(() => pointsOnEdge(edge, inSteps(steps))) ?? [];
};

/** A line in a plane through the axis, with what lies behind the axis turned to the front. */
function halves(pts: Vec3[], plane: PlaneFrame): Point[][] {
  const y = planeY(plane);
  const flat = pts.map((p): Point => [dot(sub(p, plane.o), plane.x), dot(sub(p, plane.o), y)]);
  return flat.slice(1).map((q, i) => {
    const p = flat[i];
    const folded = [p, q].map(([t, r]): Point => [t, Math.abs(r)]);
    if (p[1] * q[1] >= 0) return folded;
    const part = p[1] / (p[1] - q[1]);
    return [folded[0], [p[0] + part * (q[0] - p[0]), 0], folded[1]];
  });
}
