// SVG path data as polylines. Glyph outlines come this way too.
import { clamp, toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { dist, TAU } from '../../base/vec2';
import { bez } from '../sketchcore/curves';

export interface PathOptions {
  /** Negates y. */
  flipY?: boolean;
  scale?: number;
  /** How finely curves are flattened, in path units. */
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

function cubicTo(pen: Pen, p1: Vec2, p2: Vec2, p3: Vec2): void {
  const p0 = pen.at;
  const chord = dist(p3, p0);
  const around = dist(p0, p1) + dist(p1, p2) + dist(p2, p3);
  // A drop has its ends in one place and is long all the same.
  const n = steps((around > 2 * chord ? around : chord) / pen.tol / 4);
  for (let k = 1; k <= n; k++) lineTo(pen, bez(p0, p1, p2, p3, k / n));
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
    run(pen, p, v) {
      for (const q of arcPoints(pen.at, p(5), v, pen.tol)) lineTo(pen, q);
      pen.at = p(5);
    },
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

/** The same, each with whether it comes back to its start. */
export function svgPathOutlines(d: string, options: PathOptions = {}): { pts: Vec2[]; closed: boolean }[] {
  const { flipY = true, scale = 1, tol = 0.15 } = options;
  const pen: Pen = {
    polys: [],
    closed: new Set(),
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
      return { pts, closed: pen.closed.has(points) || pts.length < points.length };
    });
}

function withoutRepeat(points: Vec2[]): Vec2[] {
  const [first, last] = [points[0], points[points.length - 1]];
  const repeats = points.length > 2 && dist(first, last) < 1e-6;
  return repeats ? points.slice(0, -1) : points;
}

/** An elliptical arc by its end points, as the SVG implementation notes turn it into a centre. */
function arcPoints(from: Vec2, to: Vec2, [rx0, ry0, degrees, large, sweep]: number[], tol: number): Vec2[] {
  if (from[0] === to[0] && from[1] === to[1]) return [];
  if (!rx0 || !ry0) return [to];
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
  const mx = (from[0] + to[0]) / 2 + cos * cx - sin * cy;
  const my = (from[1] + to[1]) / 2 + sin * cx + cos * cy;
  const n = steps((Math.abs(turn) * Math.max(rx, ry)) / tol / 6);
  return Array.from({ length: n }, (_, k) => {
    const angle = a0 + (turn * (k + 1)) / n;
    const ex = rx * Math.cos(angle);
    const ey = ry * Math.sin(angle);
    return [mx + cos * ex - sin * ey, my + sin * ex + cos * ey];
  });
}
