// SVG path data as polylines. Glyph outlines come this way too.
import { addTo } from '../../base/maps';
import { clamp, toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { dist, TAU } from '../../base/vec2';
import { type BezierSpan, bez } from '../sketchcore/curves';

export interface PathOptions {
  /** Negates y. */
  flipY?: boolean;
  scale?: number;
  /** How finely curves are flattened, in path units: Infinity for those who go by `curves`. */
  tol?: number;
}

/** No single curve gets more points than this, whatever numbers a file holds. */
const MOST_STEPS = 10_000;

const steps = (wanted: number) => clamp(Math.ceil(wanted), 4, MOST_STEPS);

const NUMBER = /^-?(?:\d+\.?\d*|\.\d+)(?:[eE][-+]?\d+)?/;

/** Commands with their numbers. An unknown letter takes the token after it and all its numbers along. */
function commands(d: string): { letter: string; tokens: string[] }[] {
  const found: { letter: string; tokens: string[] }[] = [];
  let current: string[] | null = null;
  const all = d.match(/-?(?:\d+\.?\d*|\.\d+)(?:[eE][-+]?\d+)?|[a-zA-Z]/g) ?? [];
  for (let i = 0; i < all.length; i++) {
    const token = all[i];
    if (!/[a-zA-Z]/.test(token[0])) current?.push(token);
    else if (Object.hasOwn(COMMANDS, token.toUpperCase()))
      found.push({ letter: token, tokens: (current = []) });
    else {
      current = null;
      i++;
    }
  }
  return found;
}

const FLAG = /^[01](?:\.0*)?$/;

/** Numbers of an arc. Compact writers run the two flags into what follows: "01-3" is 0, 1, -3. */
function arcNumbers(tokens: string[]): number[] {
  const isFlag = (i: number) => i % 7 === 3 || i % 7 === 4;
  if (tokens.length % 7 === 0 && tokens.every((token, i) => !isFlag(i) || FLAG.test(token)))
    return tokens.map(Number);
  const out: number[] = [];
  let rest = tokens.join(' ');
  while (rest) {
    const taken = isFlag(out.length) ? rest[0] : (NUMBER.exec(rest)?.[0] ?? rest);
    out.push(Number(taken));
    rest = rest.slice(taken.length).trimStart();
  }
  return out;
}

/** What the next command goes on from. */
interface Pen {
  polys: Vec2[][];
  closed: Set<Vec2[]>;
  curves: Map<Vec2[], PathCurve[]>;
  /** The outline being drawn; none where one was closed. */
  poly: Vec2[] | null;
  at: Vec2;
  start: Vec2;
  /** The control point of the curve just before, which S or T reflects if it was of their kind. */
  cubic: Vec2 | null;
  quadratic: Vec2 | null;
  tol: number;
}

function lineTo(pen: Pen, p: Vec2): void {
  if (!pen.poly) pen.polys.push((pen.poly = [pen.at]));
  pen.poly.push(p);
  pen.at = p;
}

/** Of the last `n` pieces that were drawn. */
function noteCurve(pen: Pen, n: number, spans: BezierSpan[], centre?: Vec2): void {
  const to = pen.poly!.length - 1;
  addTo(pen.curves, pen.poly!, { from: to - n, to, spans, centre });
}

function cubicTo(pen: Pen, p1: Vec2, p2: Vec2, p3: Vec2): void {
  const p0 = pen.at;
  const n = steps(dist(p3, p0) / pen.tol / 4);
  for (let k = 1; k <= n; k++) lineTo(pen, bez(p0, p1, p2, p3, k / n));
  noteCurve(pen, n, [[p0, p1, p2, p3]]);
  pen.cubic = p2;
}

function quadraticTo(pen: Pen, c: Vec2, end: Vec2): void {
  const towards = (p: Vec2): Vec2 => [p[0] + ((c[0] - p[0]) * 2) / 3, p[1] + ((c[1] - p[1]) * 2) / 3];
  cubicTo(pen, towards(pen.at), towards(end), end);
  pen.quadratic = c;
}

const mirrored = ({ at }: Pen, c: Vec2 | null): Vec2 => (c ? [2 * at[0] - c[0], 2 * at[1] - c[1]] : at);

interface PathCommand {
  /** How many numbers it takes. */
  count: number;
  /** `p` gives the point that begins at one of the numbers `v`; both count from `o`. */
  run(pen: Pen, p: (i: number) => Vec2, v: number[], o: Vec2): void;
}

const COMMANDS: Record<string, PathCommand> = {
  M: {
    count: 2,
    run(pen, p) {
      pen.at = pen.start = p(0);
      pen.polys.push((pen.poly = [pen.at]));
    },
  },
  L: { count: 2, run: (pen, p) => lineTo(pen, p(0)) },
  H: { count: 1, run: (pen, _, [x], o) => lineTo(pen, [x + o[0], pen.at[1]]) },
  V: { count: 1, run: (pen, _, [y], o) => lineTo(pen, [pen.at[0], y + o[1]]) },
  C: { count: 6, run: (pen, p) => cubicTo(pen, p(0), p(2), p(4)) },
  S: { count: 4, run: (pen, p) => cubicTo(pen, mirrored(pen, pen.cubic), p(0), p(2)) },
  Q: { count: 4, run: (pen, p) => quadraticTo(pen, p(0), p(2)) },
  T: { count: 2, run: (pen, p) => quadraticTo(pen, mirrored(pen, pen.quadratic), p(0)) },
  A: {
    count: 7,
    run: (pen, p, v) => arcTo(pen, p(5), v),
  },
  Z: {
    count: 0,
    run(pen) {
      if (!pen.poly) return;
      pen.closed.add(pen.poly);
      pen.at = pen.start;
      pen.poly = null;
    },
  },
};

function draw(pen: Pen, kind: string, relative: boolean, v: number[]): void {
  const o: Vec2 = relative ? pen.at : [0, 0];
  COMMANDS[kind].run(pen, i => [v[i] + o[0], v[i + 1] + o[1]], v, o);
  if (!'CS'.includes(kind)) pen.cubic = null;
  if (!'QT'.includes(kind)) pen.quadratic = null;
}

/** Flattens path data; closed outlines come without a repeated end point. */
export const svgPathToPolys = (d: string, options: PathOptions = {}): Vec2[][] =>
  svgPathOutlines(d, options).map(outline => outline.pts);

/** A curve between two points of its outline, as it was before it was flattened. */
export interface PathCurve {
  from: number;
  to: number;
  spans: BezierSpan[];
  /** Of an arc of a circle. */
  centre?: Vec2;
}

export interface PathOutline {
  pts: Vec2[];
  /** Whether it comes back to its start. */
  closed: boolean;
  /** In path units, whatever the options. */
  curves: PathCurve[];
}

export function svgPathOutlines(d: string, options: PathOptions = {}): PathOutline[] {
  const { flipY = true, scale = 1, tol = 0.15 } = options;
  const pen: Pen = {
    polys: [],
    closed: new Set(),
    curves: new Map(),
    poly: null,
    at: [0, 0],
    start: [0, 0],
    cubic: null,
    quadratic: null,
    tol,
  };
  for (const { letter, tokens } of commands(d)) {
    const kind = letter.toUpperCase();
    const relative = letter !== kind;
    const numbers = kind === 'A' ? arcNumbers(tokens) : tokens.map(Number);
    const { count } = COMMANDS[kind];
    if (!count) draw(pen, kind, relative, []);
    else
      for (let i = 0; i + count <= numbers.length; i += count)
        draw(pen, kind === 'M' && i > 0 ? 'L' : kind, relative, numbers.slice(i, i + count));
  }
  const placed = ([x, y]: Vec2): Vec2 => [x * scale, flipY ? 0 - y * scale : y * scale];
  return pen.polys
    .filter(points => points.length > 1)
    .map(points => {
      const pts = withoutRepeat(points).map(placed);
      const closed = pen.closed.has(points) || pts.length < points.length;
      return { pts, closed, curves: pen.curves.get(points) ?? [] };
    });
}

function withoutRepeat(points: Vec2[]): Vec2[] {
  const [first, last] = [points[0], points[points.length - 1]];
  const repeats = points.length > 2 && dist(first, last) < 1e-6;
  return repeats ? points.slice(0, -1) : points;
}

interface PathArc {
  c: Vec2;
  /** Turned by `tilt`, as the numbers of its cosine and sine. */
  rx: number;
  ry: number;
  tilt: Vec2;
  from: number;
  turn: number;
}

/** An elliptical arc by its end points, as the SVG implementation notes turn it into a centre. */
function arcBetween(from: Vec2, to: Vec2, [rx0, ry0, degrees, large, sweep]: number[]): PathArc {
  let [rx, ry] = [Math.abs(rx0), Math.abs(ry0)];
  const cos = Math.cos(toRadians(degrees));
  const sin = Math.sin(toRadians(degrees));
  const hx = (from[0] - to[0]) / 2;
  const hy = (from[1] - to[1]) / 2;
  const x = cos * hx + sin * hy;
  const y = cos * hy - sin * hx;
  const stretch = Math.sqrt((x / rx) ** 2 + (y / ry) ** 2);
  if (stretch > 1) [rx, ry] = [rx * stretch, ry * stretch];
  const reach = (rx * y) ** 2 + (ry * x) ** 2;
  const away = Math.sqrt(Math.max(0, ((rx * ry) ** 2 - reach) / reach)) * (!!large === !!sweep ? -1 : 1);
  const cx = (away * rx * y) / ry;
  const cy = (-away * ry * x) / rx;
  const a0 = Math.atan2((y - cy) / ry, (x - cx) / rx);
  let turn = Math.atan2((-y - cy) / ry, (-x - cx) / rx) - a0;
  if (sweep && turn < 0) turn += TAU;
  if (!sweep && turn > 0) turn -= TAU;
  const c: Vec2 = [(from[0] + to[0]) / 2 + cos * cx - sin * cy, (from[1] + to[1]) / 2 + sin * cx + cos * cy];
  return { c, rx, ry, tilt: [cos, sin], from: a0, turn };
}

/** The point at an angle, or one moved on by `ahead` times the way that the curve takes there. */
function onArc({ c, rx, ry, tilt: [cos, sin] }: PathArc, angle: number, ahead = 0): Vec2 {
  const ex = rx * (Math.cos(angle) - ahead * Math.sin(angle));
  const ey = ry * (Math.sin(angle) + ahead * Math.cos(angle));
  return [c[0] + cos * ex - sin * ey, c[1] + sin * ex + cos * ey];
}

/** Cubics of an eighth of a turn or less, which are a few millionths of the radius off. */
function arcSpans(arc: PathArc): BezierSpan[] {
  const n = Math.ceil((8 * Math.abs(arc.turn)) / TAU - 1e-9);
  const step = arc.turn / n;
  const handle = (4 / 3) * Math.tan(step / 4);
  return Array.from({ length: n }, (_, i) => {
    const [a, b] = [arc.from + i * step, arc.from + (i + 1) * step];
    return [onArc(arc, a), onArc(arc, a, handle), onArc(arc, b, -handle), onArc(arc, b)];
  });
}

function arcTo(pen: Pen, end: Vec2, v: number[]): void {
  const start = pen.at;
  if (start[0] === end[0] && start[1] === end[1]) return;
  if (!v[0] || !v[1]) {
    lineTo(pen, end);
    return;
  }
  const arc = arcBetween(start, end, v);
  const n = steps((Math.abs(arc.turn) * Math.max(arc.rx, arc.ry)) / pen.tol / 6);
  for (let k = 1; k <= n; k++) lineTo(pen, onArc(arc, arc.from + (arc.turn * k) / n));
  const spans = arcSpans(arc);
  [spans[0][0], spans[spans.length - 1][3]] = [start, end];
  const isRound = Math.abs(arc.rx - arc.ry) < 1e-6 * arc.rx;
  noteCurve(pen, n, spans, isRound ? arc.c : undefined);
  pen.at = end;
}
