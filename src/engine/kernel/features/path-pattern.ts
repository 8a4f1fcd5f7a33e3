// A body repeated along a sketch curve, beside which it keeps its distance.
import {
  add,
  cross,
  dist,
  dot,
  m4I,
  m4Move,
  m4Mul,
  m4Rot,
  norm,
  scale,
  sub,
  type Vec3,
} from '../../../base/vec';
import { existingBody } from '../bodies';
import { moved } from '../occt';
import { chainPoints, pickChain, unite } from '../profiles';
import { countOf } from './patterns';
import { feature } from './registry';
import { sketchOf } from './sketch-based';

feature('pathpattern', (f, bodies, sketches) => {
  const body = existingBody(bodies, f.body);
  const sketch = sketchOf(sketches, f.path, 'Path sketch is missing');
  const path = chainPoints(sketch, pickChain(sketch, f.pathEntity));
  const { n: normal } = sketch.plane;
  const n = countOf(f.n);
  const distance = Number(f.distance) || 0;
  const gaps = Math.max(1, n - 1);
  const spacing = f.extent === 'spacing' ? distance : (distance > 0 ? distance : lengthOf(path)) / gaps;

  const start = placeOn(path, 0);
  const places = Array.from({ length: n - 1 }, (_, i) => {
    const at = placeOn(path, (i + 1) * spacing);
    const move = m4Move(sub(at.p, start.p));
    if (f.orientation !== 'path') return move;
    return m4Mul(m4Rot(angleAbout(normal, start.d, at.d), at.p, normal), move);
  });
  // Past the end of the path copies would lie on top of each other.
  const apart = new Map([m4I(), ...places].map(m => [m.map(v => v.toFixed(6)).join(), m]));
  if (apart.size > 1) body.shape = unite([...apart.values()].map(m => moved(body.shape, m)));
});

const lengthOf = (path: Vec3[]): number => path.slice(1).reduce((sum, p, i) => sum + dist(p, path[i]), 0);

/** The point at a way from the start, and the direction of the path there. */
function placeOn(path: Vec3[], way: number): { p: Vec3; d: Vec3 } {
  let before = 0;
  for (let i = 1; i < path.length; i++) {
    const step = sub(path[i], path[i - 1]);
    const length = dist(path[i], path[i - 1]);
    if (before + length >= way || i === path.length - 1) {
      const t = length ? Math.min(1, Math.max(0, (way - before) / length)) : 0;
      return { p: add(path[i - 1], scale(step, t)), d: norm(step) };
    }
    before += length;
  }
  return { p: path[0], d: [1, 0, 0] };
}

/** The angle in degrees from one direction to another, seen from the tip of `n`. */
const angleAbout = (n: Vec3, a: Vec3, b: Vec3): number =>
  (Math.atan2(dot(cross(a, b), n), dot(a, b) - dot(a, n) * dot(b, n)) * 180) / Math.PI;
