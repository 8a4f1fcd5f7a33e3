// SVG path data as polylines. Glyph outlines come this way too.
import type { Vec2 } from '../../base/vec';
import { TAU } from '../../base/vec2';

export interface PathOptions {
  /** Negates y. */
  flipY?: boolean;
  scale?: number;
  /** How finely curves are flattened, in path units. */
  tol?: number;
}

/** No single curve gets more points than this, whatever numbers a file holds. */
const MOST_STEPS = 10_000;

const steps = (wanted: number) => Math.min(MOST_STEPS, Math.max(4, Math.ceil(wanted)));

const ARGUMENTS: Record<string, number> = { M: 2, L: 2, H: 1, V: 1, C: 6, S: 4, Q: 4, T: 2, A: 7, Z: 0 };
const NUMBER = /^-?(?:\d+\.?\d*|\.\d+)(?:[eE][-+]?\d+)?/;

/** Commands with their numbers. An unknown letter takes the token after it and all its numbers along. */
function commands(d: string): { letter: string; tokens: string[] }[] {
  const found: { letter: string; tokens: string[] }[] = [];
  let current: string[] | null = null;
  const all = d.match(/-?(?:\d+\.?\d*|\.\d+)(?:[eE][-+]?\d+)?|[a-zA-Z]/g) ?? [];
  for (let i = 0; i < all.length; i++) {
    const token = all[i];
    if (!/[a-zA-Z]/.test(token[0])) current?.push(token);
    else if (Object.hasOwn(ARGUMENTS, token.toUpperCase()))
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

/** Flattens path data; closed outlines come without a repeated end point. */
export function svgPathToPolys(d: string, options: PathOptions = {}): Vec2[][] {
  const { flipY = true, scale = 1, tol = 0.15 } = options;
  const polys: Vec2[][] = [];
  let poly: Vec2[] | null = null;
  let at: Vec2 = [0, 0];
  let start: Vec2 = [0, 0];
  // The control point that S or T reflects: only that of a curve of its own kind just before.
  let cubic: Vec2 | null = null;
  let quadratic: Vec2 | null = null;

  const draw = (p: Vec2) => {
    if (!poly) polys.push((poly = [at]));
    poly.push(p);
  };
  const curve = (p1: Vec2, p2: Vec2, p3: Vec2) => {
    const p0 = at;
    const n = steps(Math.hypot(p3[0] - p0[0], p3[1] - p0[1]) / tol / 4);
    for (let k = 1; k <= n; k++) {
      const t = k / n;
      const u = 1 - t;
      const [a, b, c, e] = [u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t];
      draw([a * p0[0] + b * p1[0] + c * p2[0] + e * p3[0], a * p0[1] + b * p1[1] + c * p2[1] + e * p3[1]]);
    }
    at = p3;
  };
  const quad = (c: Vec2, end: Vec2) => {
    const towards = (p: Vec2): Vec2 => [p[0] + ((c[0] - p[0]) * 2) / 3, p[1] + ((c[1] - p[1]) * 2) / 3];
    curve(towards(at), towards(end), end);
    quadratic = c;
  };
  const mirrored = (c: Vec2 | null): Vec2 => (c ? [2 * at[0] - c[0], 2 * at[1] - c[1]] : at);

  const run = (letter: string, relative: boolean, v: number[]) => {
    const [ox, oy] = relative ? at : [0, 0];
    const p = (i: number): Vec2 => [v[i] + ox, v[i + 1] + oy];
    const [lastCubic, lastQuadratic] = [cubic, quadratic];
    cubic = quadratic = null;
    switch (letter) {
      case 'M':
        at = start = p(0);
        polys.push((poly = [at]));
        break;
      case 'L':
        draw(p(0));
        at = p(0);
        break;
      case 'H':
      case 'V': {
        const end: Vec2 = letter === 'H' ? [v[0] + ox, at[1]] : [at[0], v[0] + oy];
        draw(end);
        at = end;
        break;
      }
      case 'C':
        curve(p(0), p(2), p(4));
        cubic = p(2);
        break;
      case 'S':
        curve(mirrored(lastCubic), p(0), p(2));
        cubic = p(0);
        break;
      case 'Q':
        quad(p(0), p(2));
        break;
      case 'T':
        quad(mirrored(lastQuadratic), p(0));
        break;
      case 'A': {
        const end = p(5);
        for (const q of arcPoints(at, end, v, tol)) draw(q);
        at = end;
        break;
      }
      case 'Z':
        if (poly) at = start;
        poly = null;
        break;
    }
  };

  for (const { letter, tokens } of commands(d)) {
    const kind = letter.toUpperCase();
    const numbers = kind === 'A' ? arcNumbers(tokens) : tokens.map(Number);
    const count = ARGUMENTS[kind];
    if (!count) run(kind, false, []);
    else
      for (let i = 0; i + count <= numbers.length; i += count)
        run(kind === 'M' && i > 0 ? 'L' : kind, letter !== kind, numbers.slice(i, i + count));
  }

  return polys
    .filter(points => points.length > 1)
    .map(points => {
      const [first, last] = [points[0], points[points.length - 1]];
      const closed = points.length > 2 && Math.hypot(first[0] - last[0], first[1] - last[1]) < 1e-6;
      return (closed ? points.slice(0, -1) : points).map(
        ([x, y]): Vec2 => [x * scale, flipY ? 0 - y * scale : y * scale],
      );
    });
}

/** An elliptical arc by its end points, as the SVG implementation notes turn it into a centre. */
function arcPoints(from: Vec2, to: Vec2, [rx0, ry0, degrees, large, sweep]: number[], tol: number): Vec2[] {
  if (from[0] === to[0] && from[1] === to[1]) return [];
  if (!rx0 || !ry0) return [to];
  let [rx, ry] = [Math.abs(rx0), Math.abs(ry0)];
  const cos = Math.cos((degrees * Math.PI) / 180);
  const sin = Math.sin((degrees * Math.PI) / 180);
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
