// How something was moved of which some points are known by name.
import {
  cross,
  dist,
  len,
  m4Inverse,
  m4Mul,
  m4Pt,
  type Mat4,
  norm,
  sub,
  type Vec3,
} from '../../../../base/vec';
import { frameMatrix } from '../../planes';

type Marks = Record<string, Vec3>;

const SAME = 1e-4;

/** The move that brings all marks from where they were to where they are; none when the form is another one now. */
export function moveBetween(was?: Marks, now?: Marks): Mat4 | undefined {
  const both = Object.keys(was ?? {}).flatMap(name => (now?.[name] ? [[was![name], now[name]]] : []));
  if (both.length < 3) return undefined;
  const farthest = (off: (p: Vec3) => number) =>
    both.reduce((best, one) => (off(one[0]) > off(best[0]) ? one : best));
  const [a] = both;
  const b = farthest(p => dist(p, a[0]));
  const aside = (p: Vec3) => len(cross(sub(p, a[0]), sub(b[0], a[0])));
  const c = farthest(aside);
  if (aside(c[0]) < SAME) return undefined;
  const [from, to] = [0, 1].map(i => {
    const x = norm(sub(b[i], a[i]));
    return frameMatrix({ o: a[i], x, n: norm(cross(x, sub(c[i], a[i]))) });
  });
  const move = m4Mul(to, m4Inverse(from));
  return both.every(([p, q]) => dist(m4Pt(move, p), q) < SAME) ? move : undefined;
}
