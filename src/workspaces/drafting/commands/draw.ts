// The commands that draw curves.
import type { Vec2 } from '../../../base/vec';
import { add, dist, len, mid, mul, perp, polar, sub, TAU, unit } from '../../../base/vec2';
import {
  ang,
  endDir,
  fitSpline,
  line,
  polygon,
  rectangle,
  straight,
  tangentBulge,
  xy,
} from '../../../engine/draft/curves';
import type { Arc, Circle, DraftEntity, Ellipse, Shape, Vertex } from '../../../engine/draft/types';
import { arc3, circle3 } from '../../../engine/sketchcore';
import type { DraftUI } from '../command-line';
import { need } from '../prompts';

/**
 * Points closer than 1e-12 count as one, which the commands use to refuse curves without length.
 */
export const same = (a: Vec2, b: Vec2): boolean => dist(a, b) < 1e-12;

/**
 * One point offers nothing, two points offer Undo, and three or more offer Close as well, since
 * closing needs a third point to enclose anything.
 */
const closeOrUndo = (points: number) => (['Close', 'Undo'] as const).slice(Math.max(0, 3 - points));

export async function LINE(ui: DraftUI) {
  const pts = [await need(ui.point('LINE  Specify first point'))];
  // Each segment is an entity of its own, and drawn holds one fewer than pts.
  const drawn: DraftEntity[] = [];
  for (;;) {
    const base = pts.at(-1)!;
    const keywords = closeOrUndo(pts.length);
    const next = await need(ui.point('Specify next point', { base, keywords, rubber: p => [line(base, p)] }));
    if (next === 'Close') return ui.add(line(base, pts[0]));
    if (next === 'Undo') {
      // The point and its segment go together to keep the two lists in step. Undo is offered from
      // two points on, so the first point is not removed.
      pts.pop();
      ui.del(drawn.splice(-1));
    } else if (!same(next, base)) {
      pts.push(next);
      drawn.push(ui.add(line(base, next)));
    }
  }
}

export async function PLINE(ui: DraftUI) {
  let pts = [straight(await need(ui.point('PLINE  Specify start point')))];
  let [curved, closed] = [false, false];
  // A vertex holds the bulge of the side that leaves it, so the last vertex gets its bulge only
  // once the next point is known. Array.with makes a new list, which lets the preview try bulges
  // without touching pts.
  const leaving = (bulge: number) => pts.with(-1, [...xy(pts.at(-1)!), bulge]);
  // An arc sets off in the direction in which the polyline arrived, so it joins without a corner;
  // a straight side has bulge 0.
  const toward = (p: Vec2): Vertex[] => leaving(curved ? tangentBulge(xy(pts.at(-1)!), endDir(pts), p) : 0);
  while (!closed) {
    const base = xy(pts.at(-1)!);
    const next: Vec2 | string | undefined = await ui.point(
      curved ? 'Specify end point of arc' : 'Specify next point',
      {
        base,
        keywords: [curved ? 'Line' : 'Arc', ...closeOrUndo(pts.length)],
        rubber: p => [{ t: 'pline', pts: [...toward(p), straight(p)] }],
      },
    );
    // Enter ends an open polyline and goes on to add it, which is why this prompt does without
    // need.
    if (!next) break;
    // Closing sets the bulge of the last side toward the first point, which is not repeated in the
    // list.
    if (next === 'Close') [pts, closed] = [toward(xy(pts[0])), true];
    else if (next === 'Undo') {
      pts.pop();
      // The new last vertex still carries the bulge of the side just removed, so it is set back to
      // 0.
      pts = leaving(0);
    } else if (typeof next === 'string') curved = next === 'Arc';
    else if (!same(next, base)) pts = [...toward(next), straight(next)];
  }
  if (pts.length > 1) ui.add({ t: 'pline', pts, closed });
}

export async function RECTANG(ui: DraftUI) {
  const a = await need(ui.point('RECTANG  Specify first corner'));
  const other = await need(
    ui.point('Specify other corner (or type @width,height)', {
      base: a,
      keywords: ['Dimensions'],
      rubber: p => [rectangle(a, p)],
    }),
  );
  const b =
    other === 'Dimensions' ? add(a, [await ui.number('Width', 10), await ui.number('Height', 10)]) : other;
  // Both sides need some length, but a negative one is fine and draws the rectangle to the left or
  // downward.
  if (sub(b, a).every(side => Math.abs(side) >= 1e-12)) ui.add(rectangle(a, b));
}

const circle = (c: Vec2, r: number): Circle => ({ t: 'circle', c, r });

/** The last prompt of a curve through three points. */
async function throughThird(ui: DraftUI, text: string, make: (p: Vec2) => Shape | null) {
  // make answers null when the points lie on one line; the preview then shows nothing, and the
  // final pick gets the message.
  const made = make(await need(ui.point(text, { rubber: p => [make(p)] })));
  if (made) ui.add(made);
  else ui.echo('Those three points are in a straight line.');
}

export async function CIRCLE(ui: DraftUI) {
  const c = await need(ui.point('CIRCLE  Specify center point', { keywords: ['2P', '3P'] }));
  if (c === '2P') {
    const a = await need(ui.point('First end of the diameter'));
    const across = (p: Vec2) => circle(mid(a, p), dist(a, p) / 2);
    const b = await need(ui.point('Second end of the diameter', { base: a, rubber: p => [across(p)] }));
    if (!same(a, b)) ui.add(across(b));
  } else if (c === '3P') {
    const a = await need(ui.point('First point'));
    const b = await need(ui.point('Second point', { base: a }));
    await throughThird(ui, 'Third point', p => {
      const found = circle3(a, b, p);
      return found && circle(found.c, found.r);
    });
  } else {
    const { radius } = ui.defaults;
    // The same prompt serves for radius (times 1) and diameter (times 2). With a remembered radius
    // of 5 the diameter prompt offers 10, and a pointer 10 away previews a circle of radius 5.
    const sized = (times: number) => ({
      base: c,
      def: radius && radius * times,
      rubber: (p: Vec2) => [circle(c, dist(c, p) / times)],
    });
    const answer = await need(ui.dist('Specify radius', { ...sized(1), keywords: ['Diameter'] }));
    const r = answer === 'Diameter' ? (await need(ui.dist('Specify diameter', sized(2)))) / 2 : answer;
    if (r > 0) ui.add(circle(c, (ui.defaults.radius = r)));
  }
}

export async function ARC(ui: DraftUI) {
  const start = await need(ui.point('ARC  Specify start point', { keywords: ['Center'] }));
  if (start !== 'Center') {
    const second = await need(ui.pointFrom('Specify second point of the arc', start));
    return throughThird(ui, 'Specify end point', p => arc3(start, second, p));
  }
  const c = await need(ui.point('Specify center of the arc'));
  const from = await need(ui.pointFrom('Specify start point', c));
  if (same(from, c)) return;
  // The start point fixes the radius and the end point gives only an angle: center (0, 0), start
  // (5, 0) and end (0, 9) make a quarter circle of radius 5.
  const to = (p: Vec2): Arc => ({ t: 'arc', c, r: dist(c, from), a0: ang(c, from), a1: ang(c, p) });
  ui.add(
    to(await need(ui.point('Specify end point (counter-clockwise)', { base: c, rubber: p => [to(p)] }))),
  );
}

export async function ELLIPSE(ui: DraftUI) {
  const a = await need(ui.point('ELLIPSE  Specify one end of an axis'));
  const b = await need(ui.pointFrom('Specify the other end of that axis', a));
  if (same(a, b)) return;
  const c = mid(a, b);
  const axis = sub(b, c);
  // mx has to be the longer half axis, with ratio at most 1. If the first half axis is 10, a
  // distance of 4 keeps it with ratio 0.4, while 20 turns mx by a right angle, gives it length 20
  // and makes the ratio 0.5. The limit of 1e-9 keeps the ratio above zero.
  const reaching = (other: number): Ellipse => {
    const [h, l] = [Math.max(other, 1e-9), len(axis)];
    const mx = h <= l ? axis : mul(perp(unit(axis)), h);
    return { t: 'ellipse', c, mx, ratio: Math.min(h / l, l / h), a0: 0, a1: TAU };
  };
  const rubber = (p: Vec2) => [reaching(dist(c, p))];
  ui.add(reaching(await need(ui.dist('Specify distance to the other axis', { base: c, rubber }))));
}

export async function POLYGON(ui: DraftUI) {
  const n = Math.round(await ui.number('POLYGON  Number of sides', ui.defaults.sides, { plain: true }));
  if (n < 3 || n > 1024) return ui.echo('3 to 1024 sides.');
  ui.defaults.sides = n;
  const c = await need(ui.point('Specify center of polygon'));
  const fit = await ui.keyword(
    'Corners on the circle, or flats on the circle?',
    ['Inscribed', 'Circumscribed'],
    'Inscribed',
  );
  // For flats on the circle the corners lie half a step aside and farther out, at r / cos(π / n):
  // a square with radius 10 has them about 14.14 from the center. With turn 0 the division changes
  // nothing.
  const turn = fit === 'Inscribed' ? 0 : Math.PI / n;
  const shape = (r: number, start: number) =>
    polygon(Array.from({ length: n }, (_, i) => polar(c, r / Math.cos(turn), start + turn + (i * TAU) / n)));
  // A picked point sets size and direction at once: a corner, or the middle of a flat, lands on
  // it.
  const through = (p: Vec2) => (same(p, c) ? null : shape(dist(c, p), ang(c, p)));
  const size = await need(
    ui.pointOrNumber('Specify radius', {
      base: c,
      def: ui.defaults.polyR,
      showDef: false,
      rubber: p => [through(p)],
    }),
  );
  // A typed radius gives no direction, so the first corner is put at π / n - π / 2, which lays a
  // flat side level at the bottom; for a square that corner is at -45°. Typed radii are
  // remembered, picked ones are not.
  const made = Array.isArray(size)
    ? through(size)
    : size > 0 && shape((ui.defaults.polyR = size), Math.PI / n - turn - Math.PI / 2);
  if (made) ui.add(made);
}

export async function SPLINE(ui: DraftUI) {
  const pts = [await need(ui.point('SPLINE  Specify first point'))];
  for (;;) {
    // Without need, Enter leaves the loop so that the curve can still be made; fitSpline may
    // answer nothing, and then nothing is added.
    const next = await ui.point<'Undo'>('Specify next point (Enter to finish)', {
      base: pts.at(-1),
      keywords: pts.length > 1 ? ['Undo'] : [],
      rubber: p => [fitSpline([...pts, p])],
    });
    if (!next) break;
    if (next === 'Undo') pts.pop();
    else if (!same(next, pts.at(-1)!)) pts.push(next);
  }
  const made = fitSpline(pts);
  if (made) ui.add(made);
}

export async function POINT(ui: DraftUI) {
  // Runs until need ends the command, adding each point as soon as it is given.
  for (;;) ui.add({ t: 'point', p: await need(ui.point('POINT  Specify a point (Enter to finish)')) });
}
