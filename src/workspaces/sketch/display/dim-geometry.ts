// The lines and the label point of every kind of dimension.
import { A } from '../../../app/state';
import { showLength, showNumber } from '../../../base/units';
import type { Vec2 } from '../../../base/vec';
import { add, dist, dot, len, mid, mul, normAng, perp, polar, sub, unit } from '../../../base/vec2';
import {
  entPt,
  getPt,
  isRound,
  type LineEntity,
  lineLineInf,
  type SketchConstraint,
  type SketchEntity,
} from '../../../engine/sketchcore';
import { isDimension } from '../dimensions/kinds';
import { farEnd } from '../edit';

export interface DimGeometry {
  lines: Vec2[][];
  label: Vec2;
}

/** What the label of a dimension says. */
export function dimText({ t, v = 0 }: SketchConstraint): string {
  if (t === 'angle') return `${showNumber(v)}°`;
  return `${t === 'diam' ? 'Ø' : t === 'rad' ? 'R' : ''}${showLength(v, A.units)}`;
}

/** `px` is the length of a pixel. Null when a curve is gone, or for what is no dimension. */
export function dimGeom(dim: SketchConstraint, ents: SketchEntity[], px: number): DimGeometry | null {
  const curve = (i: number) => ents.find(e => e.id === dim.refs[i]?.e) as any;
  try {
    if (dim.t === 'diam' || dim.t === 'rad') return round(dim, curve(0), px);
    if (dim.t === 'angle') return angle(dim, curve(0), curve(1), px);
    return isDimension(dim) ? length(dim, ...measured(dim, ents), px) : null;
  } catch {
    return null;
  }
}

/** A tip that points along `dir`. */
function arrow(tip: Vec2, dir: Vec2, px: number): Vec2[] {
  const back = sub(tip, mul(dir, 8 * px));
  const side = mul(perp(dir), 3 * px);
  return [add(back, side), tip, sub(back, side)];
}

function measured(dim: SketchConstraint, ents: SketchEntity[]): [Vec2, Vec2] {
  const line = (id: string) => ents.find(e => e.id === id) as LineEntity;
  const [first, second] = dim.refs;
  if (dim.t === 'offset') return between(dim, ents);
  if (dim.t === 'len') return [line(first.e).a, line(first.e).b];
  const p = getPt(ents, first)!;
  if (dim.t === 'dist') return [p, getPt(ents, second)!];
  const { a, b } = line(second.e);
  const u = unit(sub(b, a));
  return [p, add(a, mul(u, dot(sub(p, a), u)))];
}

/** From a curve to its copy at the label, along a line through it. */
function between({ refs, lp }: SketchConstraint, ents: SketchEntity[]): [Vec2, Vec2] {
  const [copy, from] = refs.map(ref => ents.find(e => e.id === ref.e)!);
  const at = lp ?? entPt(copy, 'c') ?? entPt(copy, 'm')!;
  if (isRound(copy) && isRound(from)) {
    const d = dist(at, from.c) ? unit(sub(at, from.c)) : ([1, 0] as Vec2);
    return [add(from.c, mul(d, from.r)), add(copy.c, mul(d, copy.r))];
  }
  const onto = ({ a, b }: LineEntity) => {
    const u = unit(sub(b, a));
    return add(a, mul(u, dot(sub(at, a), u)));
  };
  return [onto(from as LineEntity), onto(copy as LineEntity)];
}

function length(dim: SketchConstraint, p: Vec2, q: Vec2, px: number): DimGeometry {
  const u: Vec2 = dim.mode === 'h' ? [1, 0] : dim.mode === 'v' ? [0, 1] : unit(sub(q, p));
  const n = perp(u);
  const end: Vec2 = dim.mode === 'h' ? [q[0], p[1]] : dim.mode === 'v' ? [p[0], q[1]] : q;
  const off = dot(sub(dim.lp ?? p, p), n);
  const past = mul(n, off + (off < 0 ? -6 : 6) * px);
  const a = add(p, mul(n, off));
  const b = add(end, mul(n, off));
  const along = unit(sub(b, a));
  return {
    lines: [
      [p, add(p, past)],
      [q, add(end, past)],
      [a, b],
      arrow(a, mul(along, -1), px),
      arrow(b, along, px),
    ],
    label: mid(a, b),
  };
}

function round(dim: SketchConstraint, { c, r }: { c: Vec2; r: number }, px: number): DimGeometry {
  const to = sub(dim.lp ?? c, c);
  const d: Vec2 = len(to) ? unit(to) : [1, 0];
  const far = add(c, mul(d, r));
  const near = dim.t === 'diam' ? sub(c, mul(d, r)) : c;
  const outside = len(to) > r;
  const lines = [[near, outside ? dim.lp! : far], arrow(far, d, px)];
  if (dim.t === 'diam') lines.push(arrow(near, mul(d, -1), px));
  return { lines, label: outside ? dim.lp! : mid(near, far) };
}

function angle(dim: SketchConstraint, l1: LineEntity, l2: LineEntity, px: number): DimGeometry | null {
  const x = lineLineInf(l1.a, l1.b, l2.a, l2.b);
  if (!x) return null;
  const lp = dim.lp ?? x;
  const r = dist(lp, x) || 40 * px;
  const towards = (p: Vec2) => Math.atan2(p[1] - x[1], p[0] - x[0]);
  const a1 = towards(farEnd(l1, x));
  const a2 = towards(farEnd(l2, x));
  const am = towards(lp);
  const half = Math.PI;
  const sectors = [
    [a1, a2],
    [a2, a1],
    [a1 + half, a2],
    [a2, a1 + half],
    [a1, a2 + half],
    [a2 + half, a1],
  ];
  const sweep = ([from, to]: number[]) => normAng(to - from);
  const holds = (sector: number[]) =>
    sweep(sector) <= half + 1e-9 && normAng(am - sector[0]) <= sweep(sector);
  // Across from the two rays: the arc between them is what is measured.
  const sector = sectors.find(holds) ?? sectors.slice(0, 2).find(pair => sweep(pair) <= half + 1e-9)!;
  const arc = Array.from({ length: 33 }, (_, i) => polar(x, r, sector[0] + (sweep(sector) * i) / 32));
  return { lines: [arc], label: lp };
}
