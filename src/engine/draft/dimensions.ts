// The pictures of dimensions and leaders: lines, arrows and texts in the document's dimension style.
import { toDegrees } from '../../base/numbers';
import { showNumber } from '../../base/units';
import type { Vec2 } from '../../base/vec';
import { add, dist, dot, mid, mul, normAng, perp, polar, sub, TAU, unit } from '../../base/vec2';
import { along, ang, angleOf, arcPoly, heading, line } from './curves';
import { blockOf } from './document';
import { LINE_PITCH, textWidth } from './text';
import type { Dim, DimPoints, Draft, DraftPrimitive, Leader, Shape, Text } from './types';

export interface DimPicture {
  prims: DraftPrimitive[];
  /** A length, or an angle in degrees. */
  value: number;
  label: string;
}

type Of<K> = DimPoints & { k: K };

function decimals(value: number, places: number, trim: boolean, { dim }: Draft): string {
  const text = showNumber(value, places);
  return (trim ? text : Number(text).toFixed(places)).replace('.', dim.sep || '.');
}

function scaled(value: number, { dim }: Draft): number {
  const length = value * (dim.lfac || 1);
  return dim.round ? dim.round * Math.round(length / dim.round) : length;
}

export const fmtDim = (value: number, D: Draft): string =>
  decimals(scaled(value, D), D.dim.dec ?? 2, D.dim.trim !== false, D);

function withTolerance(shown: string, value: number, D: Draft, unit = ''): string {
  const { tol } = D.dim;
  if (!tol) return shown;
  const written = (size: number) => decimals(size, tol.dec, !!tol.trim, D) + unit;
  if (tol.limits) return `${written(value + tol.plus)}/${written(value - tol.minus)}`;
  const signed = (more: number) => (more > 0 ? '+' : more < 0 ? '−' : '') + written(Math.abs(more));
  return tol.plus === tol.minus
    ? `${shown} ±${written(tol.plus)}`
    : `${shown} ${signed(tol.plus)}/${signed(-tol.minus)}`;
}

/** A text before the measurement takes the place of the usual sign. */
function lengthText(value: number, D: Draft, sign = ''): string {
  const { post = '<>' } = D.dim;
  const shown = post.replace('<>', () => fmtDim(value, D));
  return withTolerance(post.startsWith('<>') ? sign + shown : shown, scaled(value, D), D);
}

function angleText(value: number, D: Draft): string {
  const { dec = 2, adec = Math.min(2, dec) } = D.dim;
  return withTolerance(`${decimals(value, adec, true, D)}°`, value, D, '°');
}

/** Text along this direction would stand on its head. */
export const upsideDown = (angle: number): boolean =>
  normAng(angle) > Math.PI / 2 + 1e-6 && normAng(angle) <= 1.5 * Math.PI + 1e-6;
const readable = (angle: number) => normAng(angle) - (upsideDown(angle) ? Math.PI : 0);
const back = (v: Vec2) => mul(v, -1);

/** The style's sizes at its overall scale, and the pieces that are drawn with them. */
function pen({ dim }: Draft) {
  const [H, AR, EXT, OFF, GAP] = [dim.h, dim.arrow, dim.ext, dim.off, dim.gap].map(v => v * (dim.scale || 1));
  /** `body` points from the tip into the arrow. */
  const arrow = (tip: Vec2, body: Vec2): DraftPrimitive => {
    const [base, side] = [along(tip, body, AR), mul(perp(body), AR / 6)];
    return { t: 'poly', pts: [tip, add(base, side), sub(base, side)], fill: true };
  };
  const text = (p: Vec2, s: string, rot: number): Text => {
    return { t: 'text', p, h: H, s, rot: readable(rot), ha: 1, va: 2 };
  };
  /** Above the line that runs through `p` along `u`, as the text is read. */
  const above = (p: Vec2, u: Vec2, s: string) =>
    text(along(p, perp(u), (upsideDown(angleOf(u)) ? -1 : 1) * (GAP + H / 2)), s, angleOf(u));
  return { H, AR, EXT, OFF, GAP, arrow, text, above };
}

/** In a text of one's own, "<>" stands for the measurement. */
const labelOf = ({ txt }: DimPoints, measured: string) =>
  txt ? txt.replace('<>', () => measured) : measured;

/** The direction that is measured along, and the ends of the dimension line. */
export function dimensionLine({ k, p1, p2, loc, ang = 0 }: Of<'lin' | 'ali'>) {
  const u = k === 'lin' ? heading(ang) : unit(sub(p2, p1));
  const [d1, d2] = [p1, p2].map(p => along(p, perp(u), dot(sub(loc, p), perp(u))));
  return { u, d1, d2 };
}

function linear(e: Of<'lin' | 'ali'>, D: Draft): DimPicture {
  const { AR, EXT, OFF, arrow, above } = pen(D);
  const { u, d1, d2 } = dimensionLine(e);
  const value = Math.abs(dot(sub(e.p2, e.p1), u));
  const label = labelOf(e, lengthText(value, D));
  const extension = (p: Vec2, d: Vec2) => {
    const w = unit(sub(d, p));
    return dist(p, d) > 1e-9 ? [line(along(p, w, Math.min(OFF, dist(p, d))), along(d, w, EXT))] : [];
  };
  const dir = dist(d1, d2) > 1e-9 ? unit(sub(d2, d1)) : u;
  const span =
    value > 3.2 * AR
      ? [line(d1, d2), arrow(d1, dir), arrow(d2, back(dir))]
      : [line(along(d1, dir, -2 * AR), along(d2, dir, 2 * AR)), arrow(d1, back(dir)), arrow(d2, dir)];
  const prims = [...extension(e.p1, d1), ...extension(e.p2, d2), ...span, above(mid(d1, d2), u, label)];
  return { prims, value, label };
}

function radial(e: Of<'rad' | 'dia'>, D: Draft): DimPicture {
  const { H, AR, GAP, arrow, above } = pen(D);
  const { c, p1, loc } = e;
  const [r, across] = [dist(p1, c), e.k === 'dia'];
  const value = across ? 2 * r : r;
  const label = labelOf(e, lengthText(value, D, across ? '⌀' : 'R'));
  const w: Vec2 = r > 1e-9 ? unit(sub(p1, c)) : [1, 0];
  const far = across ? along(c, w, -r) : c;
  const outside = dist(loc, c) > r;
  const fromRim = outside && !across;
  const prims = [line(fromRim ? p1 : far, outside ? loc : p1), arrow(p1, fromRim ? w : back(w))];
  if (across) prims.push(arrow(far, w));
  for (const axis of [0, Math.PI / 2]) prims.push(line(polar(c, -AR / 2, axis), polar(c, AR / 2, axis)));
  if (outside) {
    const end = add(loc, [(loc[0] >= c[0] ? 1 : -1) * (2 * GAP + textWidth(label, H)), 0]);
    prims.push(line(loc, end), above(mid(loc, end), [1, 0], label));
  } else prims.push(above(loc, w, label));
  return { prims, value, label };
}

/** Of the two sectors between the rays, the one that holds `loc`: counter-clockwise from `first`. */
export function sectorOf({ c, p1, p2, loc }: Of<'ang'>) {
  const fromFirst = (p: Vec2) => normAng(ang(c, p) - ang(c, p1));
  const [first, second] = fromFirst(loc) > fromFirst(p2) ? [p2, p1] : [p1, p2];
  const start = ang(c, first);
  return { first, second, start, turn: normAng(ang(c, second) - start) || TAU };
}

function angular(e: Of<'ang'>, D: Draft): DimPicture {
  const { H, EXT, OFF, GAP, arrow, text } = pen(D);
  const { c } = e;
  const r = Math.max(1e-9, dist(e.loc, c));
  const { start, turn } = sectorOf(e);
  const [end, middle, value] = [start + turn, start + turn / 2, toDegrees(turn)];
  const label = labelOf(e, angleText(value, D));
  const extensions = [e.p1, e.p2]
    .filter(p => r + EXT > dist(p, c) + OFF)
    .map(p => line(polar(p, OFF, ang(c, p)), polar(c, r + EXT, ang(c, p))));
  const prims: DraftPrimitive[] = [
    { t: 'poly', pts: arcPoly({ t: 'arc', c, r, a0: start, a1: end }) },
    ...extensions,
    arrow(polar(c, r, start), perp(heading(start))),
    arrow(polar(c, r, end), back(perp(heading(end)))),
    text(polar(c, r + GAP + H / 2, middle), label, middle - Math.PI / 2),
  ];
  return { prims, value, label };
}

/** The leader leaves the point across the measured direction, and jogs where the text lies aside. */
function ordinate(e: Of<'ord'>, D: Draft): DimPicture {
  const { H, AR, OFF, GAP, text } = pen(D);
  const { c, p1, loc, ang = 0 } = e;
  const value = Math.abs(dot(sub(p1, c), heading(ang)));
  const label = labelOf(e, lengthText(value, D));
  const side = dot(sub(loc, p1), perp(heading(ang))) < 0 ? -1 : 1;
  const out = mul(perp(heading(ang)), side);
  const [reach, jog] = [dot(sub(loc, p1), out), Math.abs(dot(sub(loc, p1), heading(ang)))];
  const last = along(loc, out, -Math.min(reach / 2, 2 * AR));
  const first = jog > 1e-9 ? [along(p1, out, Math.max(reach / 2, reach - 4 * AR)), last] : [];
  const pts = [along(p1, out, Math.min(OFF, reach / 2)), ...first, loc];
  const middle = along(loc, out, GAP + textWidth(label, H) / 2);
  return { prims: [{ t: 'poly', pts }, text(middle, label, angleOf(out))], value, label };
}

/** The document as this dimension sees it. */
const styledFor = ({ style }: DimPoints, D: Draft): Draft =>
  style ? { ...D, dim: { ...D.dim, ...style } } : D;

export function dimPrims(e: DimPoints, document: Draft): DimPicture {
  const D = styledFor(e, document);
  switch (e.k) {
    case 'ang':
      return angular(e, D);
    case 'rad':
    case 'dia':
      return radial(e, D);
    case 'ord':
      return ordinate(e, D);
    default:
      return linear(e, D);
  }
}

/** What the dimension would say without a text of its own. */
export const measuredLabel = (e: DimPoints, D: Draft): string => dimPrims({ ...e, txt: undefined }, D).label;

/** The text of the picture that a dimension brought, where it is not what we would write: in feet, say. */
export function foreignText(e: Shape, D: Draft): string | undefined {
  if (e.t !== 'insert' || !e.dim) return undefined;
  const texts = blockOf(D, e.name)?.ents.flatMap(piece => ('s' in piece && piece.s ? [piece.s] : [])) ?? [];
  const [shown, ours] = [texts.join(' '), dimPrims(e.dim, D).label];
  const plain = (text: string) => text.replace(/\s/g, '').replaceAll('−', '-').toUpperCase();
  return plain(shown) && plain(shown) !== plain(ours) ? shown : undefined;
}

/** The leader line and its arrow come first, then the landing and the note. */
function leaderPrims({ pts, s, h }: Leader, D: Draft): DraftPrimitive[] {
  if (pts.length < 2) return [];
  const { AR, GAP, arrow } = pen(D);
  const prims: DraftPrimitive[] = [{ t: 'poly', pts }, arrow(pts[0], unit(sub(pts[1], pts[0])))];
  if (!s) return prims;
  const H = (h || D.dim.h) * (D.dim.scale || 1);
  const [before, last] = pts.slice(-2);
  const side = last[0] >= before[0] ? 1 : -1;
  const note = s.split('\n').map((row, i): Text => {
    const p = add(last, [side * (AR + GAP), -i * LINE_PITCH * H]);
    return { t: 'text', p, h: H, s: row, rot: 0, ha: 1 - side, va: 2 };
  });
  return [...prims, line(last, add(last, [side * AR, 0])), ...note];
}

export const pictureOf = (e: Dim | Leader, D: Draft): DraftPrimitive[] =>
  e.t === 'dim' ? dimPrims(e, D).prims : leaderPrims(e, D);
