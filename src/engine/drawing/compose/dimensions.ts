// A dimension as it is drawn: extension lines, dimension line or leader, arrowheads and text.
import { inSteps, toDegrees, toRadians } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { add, crs, dist, dot, mid, mul, perp, polar, sub, unit } from '../../../base/vec2';
import { crossing, keepSpans } from '../clip';
import { axisOf, dimText } from '../measure';
import { isIso } from '../record';
import { type Sheet, turned } from '../sheet';
import type {
  AngleDimension,
  DrawingDimension,
  DrawingView,
  LengthDimension,
  OrdinateDimension,
  RoundDimension,
  SheetPrimitive,
} from '../types';
import { type Pen, textWidth } from './pen';

/**
 * Turns a dimension of a view into strokes, arrowheads and text on the list its pen writes to.
 * `dimensionPrims` makes the text once and hands it, with sheet, view and pen, to the drawer for
 * the dimension's kind. Offsets of lengths and ordinates are kept in the view's upright frame and
 * turned onto the sheet last, so they follow a rotated view. `placeDimension` goes the other way
 * and writes the offsets from a place on the sheet. `withGaps` works on finished primitives, so it
 * has to run after the drawing.
 */
interface Job {
  sheet: Sheet;
  v: DrawingView;
  pen: Pen;
  text: string;
}

export function dimensionPrims(sheet: Sheet, v: DrawingView, dim: DrawingDimension, pen: Pen): void {
  const job = { sheet, v, pen, text: dimText(dim, sheet.d) };
  if (dim.kind === 'angular') angle(job, dim);
  else if (dim.kind === 'ordinate') ordinate(job, dim);
  else if (dim.kind === 'linear' || dim.kind === 'aligned') length(job, dim);
  else round(job, dim as RoundDimension);
}

/** The ends of the dimension line. */
export function dimensionLine(sheet: Sheet, v: DrawingView, dim: LengthDimension): Vec2[] {
  const ends = [dim.p1, dim.p2].map(p => sheet.upright(v, p));
  // Without a stored offset the line lies 10 beyond the farther point: ends at x 5 and 30 put it
  // at x 40.
  const beyond = (k: number) => Math.max(ends[0][k], ends[1][k]) + 10;
  const onLine = ([x, y]: Vec2): Vec2 => {
    if (dim.kind === 'aligned') return add([x, y], mul(perp(unit(sub(ends[1], ends[0]))), dim.off ?? 10));
    return axisOf(dim) ? [dim.offX ?? beyond(0), y] : [x, dim.offY ?? beyond(1)];
  };
  return ends.map(p => sheet.turn(v, onLine(p)));
}

function length({ sheet, v, pen, text }: Job, dim: LengthDimension): void {
  const [a, b] = dimensionLine(sheet, v, dim);
  for (const [p, end] of [
    [sheet.toSheet(v, dim.p1), a],
    [sheet.toSheet(v, dim.p2), b],
  ]) {
    const out = unit(sub(end, p));
    pen.line([add(p, out), add(end, mul(out, 2))]);
  }
  pen.line([a, b]);
  // Ends that fall together give no direction, so a horizontal one is used instead of scaling a
  // zero vector.
  const u = dist(a, b) > 1e-9 ? unit(sub(b, a)) : ([1, 0] as Vec2);
  // Above 8 both arrowheads, each 3 long, fit between the extension lines and point outwards. At 8
  // or less they stand outside and point inwards.
  const outward = dist(a, b) > 8 ? u : mul(u, -1);
  pen.arrow(a, mul(outward, -1));
  pen.arrow(b, outward);

  // Texts are read from below or from the right, whichever way the line was picked.
  const upright = Math.abs(u[0]) < 1e-3;
  // A line picked leftwards, [-1, 0], reads along [1, 0]; one picked downwards, [0, -1], reads
  // upwards at 90°.
  const reading = mul(u, Math.sign(upright ? u[1] : u[0]));
  const rot = toDegrees(Math.atan2(reading[1], reading[0]));
  let middle = add(mid(a, b), [dim.tx ?? 0, dim.ty ?? 0]);
  if (isIso(sheet.d) || Math.abs(rot) <= 1) {
    const width = textWidth(text);
    // A text that the extension lines would strike through stands outside them.
    if (width + 0.5 > dist(a, b) && !dim.tx && !dim.ty) {
      // The text goes past the end that reading arrives at, with the line drawn on beneath it. A
      // width of 10 puts its middle 9 beyond that end and the line's end 14 beyond.
      const end = dot(u, reading) > 0 ? b : a;
      middle = add(end, mul(reading, 4 + width / 2));
      pen.line([end, add(end, mul(reading, 4 + width))]);
    }
    pen.text(text, add(middle, upright ? [3.4, 0] : mul(perp(reading), 1.5)), { rot });
    return;
  }
  const half = Math.max(1.6 * text.length + 2, textWidth(text)) / 2;
  const slope = Math.abs(u[1] / u[0]);
  // This text stays horizontal beside a sloping line, so it moves until its nearest corner is
  // clear. With slope 0.5 and `half` 5 it rises 1.5 + 2.5 = 4. A vertical line has an infinite
  // slope, and 2.5 / slope is then 0.
  pen.text(text, add(middle, slope > 1 ? [1.2 + half + 2.5 / slope, 0] : [0, 1.5 + half * slope]));
}

function round({ sheet, v, pen, text }: Job, dim: RoundDimension): void {
  const c = sheet.toSheet(v, dim.c);
  const r = dim.r * sheet.viewScale(v);
  const u = turned(polar([0, 0], 1, dim.ang ?? Math.PI / 4), v.rot);
  const at = (reach: number) => add(c, mul(u, reach));
  const far = at(r + (dim.len ?? 12));
  const through = dim.kind === 'diameter' && dim.through !== false;
  pen.line([at(through ? -r : r), far]);
  if (through) pen.arrow(at(-r), mul(u, -1));
  pen.arrow(at(r), u);
  const shoulder = Math.max(7, textWidth(text) + 1) * (u[0] >= 0 ? 1 : -1);
  pen.path(far, [0, 0, shoulder, 0], 0.25);
  pen.text(text, add(far, [shoulder / 2, 1.2]));
}

function ordinate({ sheet, v, pen, text }: Job, dim: OrdinateDimension): void {
  const [p, o] = [dim.p, dim.o].map(point => sheet.upright(v, point));
  const k = axisOf(dim);
  // These fallbacks must match those in `ordinateTip`, which supplies the last point of the
  // leader.
  const end = (k ? dim.offX : dim.offY) ?? o[1 - k] - 15;
  const e = end > p[1 - k] ? 1 : -1;
  const at = (along: number, aside = 0) => sheet.turn(v, k ? [along, p[1] + aside] : [p[0] + aside, along]);
  const tip = ordinateTip(sheet, v, dim);
  // With the point at 20 and the end at -15, `e` is -1 and the leader passes 19, -11, -13 and -15.
  // The jog is taken up between -11 and -13.
  pen.line([at(p[1 - k] + e), at(end - 4 * e), at(end - 2 * e, dim.jog), tip]);
  const [x, y] = turned(k ? [e, 0] : [0, e], v.rot);
  if (Math.abs(y) > Math.abs(x)) pen.text(text, add(tip, [0, y > 0 ? 1.2 : -2.8]));
  else pen.text(text, add(tip, [1.5 * Math.sign(x), -1.2]), { anchor: x > 0 ? 'start' : 'end' });
  if (dim.origin) pen.circle(sheet.turn(v, o), 1);
}

function angle({ sheet, v, pen, text }: Job, { c, d1, d2, rad = 15 }: AngleDimension): void {
  const centre = sheet.toSheet(v, c);
  const from = Math.atan2(d1[1], d1[0]) + toRadians(v.rot ?? 0);
  // Signed and never more than half a turn, so the arc takes the short way from `d1` to `d2`: [1,
  // 0] to [0, 1] gives +90°. The arrowheads below need the sign to point outwards.
  const sweep = Math.atan2(crs(d1, d2), dot(d1, d2));
  const at = (t: number, r = rad) => polar(centre, r, from + t * sweep);
  pen.line(inSteps(24).map(t => at(t)));
  for (const t of [0, 1]) {
    pen.arrow(at(t), mul(perp(unit(sub(at(t), centre))), (2 * t - 1) * (sweep < 0 ? -1 : 1)));
    pen.line([centre, at(t, rad + 2)]);
  }
  pen.text(text, sub(at(0.5, rad + 4), [0, 1]));
}

/** Where its leader ends, and its text begins. */
export function ordinateTip(sheet: Sheet, v: DrawingView, dim: OrdinateDimension): Vec2 {
  const [p, o] = [dim.p, dim.o].map(point => sheet.upright(v, point));
  const jog = dim.jog ?? 0;
  return sheet.turn(
    v,
    axisOf(dim) ? [dim.offX ?? o[0] - 15, p[1] + jog] : [p[0] + jog, dim.offY ?? o[1] - 15],
  );
}

/** How far a new ordinate has to step aside so that its text is not written over another. */
export function clearOfOthers(sheet: Sheet, v: DrawingView, dim: OrdinateDimension): number {
  const k = axisOf(dim);
  // `from` is the measured place in the model, `at` where the text stands on the upright view.
  // Texts stacked vertically need only their height, those side by side their width.
  const span = (one: OrdinateDimension) => ({
    from: one.p[k],
    at: sheet.upright(v, one.p)[k] + (one.jog ?? 0),
    half: 0.5 + (k ? 3 : textWidth(dimText({ ...one, id: '', view: v.id }, sheet.d))) / 2,
  });
  const others = sheet.d.dims.flatMap(one =>
    one.kind === 'ordinate' && one.view === v.id && axisOf(one) === k ? [span(one)] : [],
  );
  const { from, at, half } = span(dim);
  // Holes in one row have the same text, in the same place.
  const twin = others.find(one => Math.abs(one.from - from) < 1e-6);
  if (twin) return twin.at - at;
  // Besides staying put, the candidates are the places that just touch another text on either
  // side. The tolerance in `clear` lets such a touch pass.
  const jogs = [0, ...others.flatMap(one => [-1, 1].map(way => one.at + way * (one.half + half) - at))];
  const clear = (jog: number) => others.every(one => Math.abs(at + jog - one.at) > one.half + half - 1e-6);
  const uncrossed = (jog: number) => others.every(one => (at + jog - one.at) * (from - one.from) >= 0);
  const free = jogs.filter(clear).sort((a, b) => Math.abs(a) - Math.abs(b));
  // The smallest step that keeps the texts in the order of their points wins, so leaders do not
  // cross. Failing that, the smallest free step is taken; there is one, since beyond the outermost
  // text nothing is in the way.
  return free.find(uncrossed) ?? free[0];
}

/** Sets where the line of a dimension goes so that it passes through a place on the sheet. */
export function placeDimension(sheet: Sheet, v: DrawingView, dim: DrawingDimension, place: Vec2): void {
  const q = sheet.turn(v, place, -1);
  const from = (p: Vec2) => sub(q, sheet.upright(v, p));
  if (dim.kind === 'linear' || dim.kind === 'ordinate') {
    if (axisOf(dim)) dim.offX = q[0];
    else dim.offY = q[1];
    if (dim.kind !== 'ordinate') return;
    const aside = from(dim.p)[axisOf(dim)];
    // Less than 1 aside counts as straight, so a leader placed by hand does not get a tiny kink.
    dim.jog = Math.abs(aside) < 1 ? 0 : aside;
  } else if (dim.kind === 'aligned') dim.off = crs(unit(sub(from(dim.p1), from(dim.p2))), from(dim.p1));
  else if (dim.kind === 'angular') dim.rad = Math.max(5, Math.hypot(...from(dim.c)));
  else if ('r' in dim) {
    const [x, y] = from(dim.c);
    dim.ang = Math.atan2(y, x);
    dim.len = Math.max(4, Math.hypot(x, y) - dim.r * sheet.viewScale(v));
  }
}

/** Either side of a crossing. */
const GAP = 1.2;

/** The same with gaps in its lines wherever a line of `others` crosses them. */
export function withGaps(own: SheetPrimitive[], others: SheetPrimitive[]): SheetPrimitive[] {
  const segments = others.flatMap(prim =>
    prim.t === 'line' ? prim.pts.slice(1).map((q, i) => [prim.pts[i], q]) : [],
  );
  const spans = (a: Vec2, b: Vec2): Vec2[] => {
    const gap = GAP / dist(a, b);
    // Crossings at the ends of the own segment are left out, or lines that merely meet there would
    // be cut. Ends of the other line do count.
    const stops = segments
      .map(([p, q]) => crossing(a, b, p, q))
      .flatMap(at =>
        at && at[0] > 1e-6 && at[0] < 0.999999 && at[1] >= -1e-6 && at[1] <= 1.000001 ? [at[0]] : [],
      )
      .sort((p, q) => p - q);
    // Each stop closes one span and opens the next. A segment of 12 crossed in the middle has a
    // gap of 0.1 and keeps 0 to 0.4 and 0.6 to 1.
    return [...stops, 1 + gap].map((t, i) => [i ? stops[i - 1] + gap : 0, i < stops.length ? t - gap : 1]);
  };
  return own.flatMap((prim): SheetPrimitive[] => {
    const pieces = prim.t === 'line' ? keepSpans(prim.pts, spans).map(pts => ({ ...prim, pts })) : [];
    return pieces.length ? pieces : [prim];
  });
}
