// What a dimension measures in the drawing, worked out apart from the program.
import type { Vec2 } from '../../../src/base/vec';
import type { SketchConstraint, SketchEntity } from '../../../src/engine/sketchcore';

export function measure({ t, refs, mode, sup }: SketchConstraint, ents: SketchEntity[]): number {
  const curve = (i: number) => ents.find(({ id }) => id === refs[i].e) as any;
  const point = (i: number): Vec2 => {
    const [e, k] = [curve(i), String(refs[i].k)];
    // The origin is no entity, so this has to answer before anything is read from `e`.
    if (refs[i].e === 'O') return [0, 0];
    if (k === 's' || k === 'e') {
      // An arc stores angles and not end points, so its ends are worked out from centre and
      // radius.
      const angle = k === 's' ? e.a0 : e.a1;
      return [e.c[0] + e.r * Math.cos(angle), e.c[1] + e.r * Math.sin(angle)];
    }
    return k === 'm' ? [(e.a[0] + e.b[0]) / 2, (e.a[1] + e.b[1]) / 2] : e[k];
  };
  const way = ([a, b]: Vec2[]): Vec2 => [b[0] - a[0], b[1] - a[1]];
  const line = (i: number) => way([curve(i).a, curve(i).b]);
  if (t === 'len') return Math.hypot(...line(0));
  if (t === 'diam') return 2 * curve(0).r;
  if (t === 'rad') return curve(0).r;
  if (t === 'offset') return Math.abs(curve(0).r - curve(1).r); // of lines it has no value
  if (t === 'dist') {
    const [x, y] = way([point(0), point(1)]);
    return mode === 'h' ? Math.abs(x) : mode === 'v' ? Math.abs(y) : Math.hypot(x, y);
  }
  if (t === 'pldist') {
    const [[x, y], [u, v]] = [way([curve(1).a, point(0)]), line(1)];
    // The cross product over the length of the line is the distance from the endless line, on
    // either side. For the point (3, 4) and a line from (0, 0) to (10, 0) it is 40 / 10 = 4.
    return Math.abs(x * v - y * u) / Math.hypot(u, v);
  }
  const [[x, y], [u, v]] = [line(0), line(1)];
  // Without a sign, from 0 to 180; `sup` asks for the angle beside it, so 30 becomes 150.
  const degrees = (Math.atan2(Math.abs(x * v - y * u), x * u + y * v) * 180) / Math.PI;
  return sup ? 180 - degrees : degrees;
}
