// Round faces of a STEP file. A sphere's face is cut out of a map of the sphere, with two poles and a line at which it
// closes. A program that draws the face's outline across them easily takes the rest of the sphere for the face, or
// loses it. Where they lie is free: the sphere stays the same. So each face gets a sphere whose poles and line its
// outline avoids. Around half a ball there is no such sphere; there, and wherever it leaves more room, the
// poles lie on the axis of the largest circle in the outline, which every program knows.
import { add, cross, dist, dot, norm, scale, sub, type Vec3 } from '../../base/vec';
import { kind, type Look, lastOf, recordsOf, refs } from './step-records';

interface Frame {
  o: Vec3;
  x: Vec3;
  z: Vec3;
}
interface Loop {
  edges: string[];
  /** Whether the outline of the face runs the way of the loop. */
  forward: boolean;
}

/** The same file with better placed spheres. A file without spheres comes back at once. */
export function withOpenSpheres(text: string): string {
  if (!text.includes('SPHERICAL_SURFACE')) return text;
  const records = recordsOf(text);
  let last = 0;
  for (const id of records.keys()) last = Math.max(last, Number(id.slice(1)));
  const of: Look = ref => records.get(ref) ?? '';
  return text.replace(/(#\d+)\s*=\s*ADVANCED_FACE\s*\([^';]*(?:'[^']*'[^';]*)*;/g, (whole, id) => {
    const face = of(id);
    const surface = of(refs(face).at(-1)!);
    if (kind(surface) !== 'SPHERICAL_SURFACE') return whole;
    const loops = loopsOf(of, refs(face).slice(0, -1));
    const { o, z } = frameOf(of, refs(surface)[0]);
    if (isLevel(of, loops, z) && closes(of, face)) return whole;
    if (!loops.length) return whole;
    const outlines = loops.map(loop => outlineOf(of, loop, o));
    const level = levelFrame(of, loops, o);
    const least = level ? 3 * roomAtPoles(of, loops, { ...level, o }) : 0;
    const open =
      openFrame(outlines, Math.max(LEAST_ROOM, least)) ??
      (level && openFrame(outlines, LEAST_ROOM, aroundPole(level.z)));
    const frame = open ?? level;
    if (!frame) return whole;
    const made: string[] = [];
    const put = (record: string) => {
      made.push(`#${++last}=${record};`);
      return `#${last}`;
    };
    const sphere = put(`SPHERICAL_SURFACE('',${placed(put, { ...frame, o })},${lastOf(surface)})`);
    const bound = (edges: string[], forward: boolean) =>
      put(`FACE_BOUND('',${put(`EDGE_LOOP('',(${edges.join()}))`)},${forward ? '.T.' : '.F.'})`);
    const bounds = loops.map(loop => bound(loop.edges, loop.forward));
    const sense = lastOf(face);
    if (open && outlines.reduce((sum, points) => sum + turnOf(points, frame), 0) > 0 !== (sense === '.T.'))
      bounds.unshift(bound(closing(put, { ...frame, o }, Number(lastOf(surface))), true));
    return `${id}=ADVANCED_FACE('',(${bounds.join()}),${sphere},${sense});\n${made.join('\n')}`;
  });
}

/** ISO 10303-21 wants a point in every real number. */
const real = (n: number): string =>
  /^-?\d+(e|$)/.test(String(n))
    ? String(n)
        .replace(/^-?\d+/, '$&.')
        .replace('e', 'E')
    : String(n).replace('e', 'E');
const listed = (v: Vec3): string => `(${v.map(real).join()})`;

type Put = (record: string) => string;
const point = (put: Put, p: Vec3) => put(`CARTESIAN_POINT('',${listed(p)})`);
const placed = (put: Put, { o, x, z }: Frame): string =>
  put(
    `AXIS2_PLACEMENT_3D('',${point(put, o)},${put(`DIRECTION('',${listed(z)})`)},${put(`DIRECTION('',${listed(x)})`)})`,
  );

/** The line at which a sphere closes, there and back. */
function closing(put: Put, { o, x, z }: Frame, radius: number): string[] {
  const [south, north] = [-radius, radius].map(r =>
    put(`VERTEX_POINT('',${point(put, add(o, scale(z, r)))})`),
  );
  const circle = put(`CIRCLE('',${placed(put, { o, x, z: cross(x, z) })},${real(radius)})`);
  const edge = put(`EDGE_CURVE('',${south},${north},${circle},.T.)`);
  return ['.T.', '.F.'].map(way => put(`ORIENTED_EDGE('',*,*,${edge},${way})`));
}

function numbers(text: string): Vec3 {
  const [x = 0, y = 0, z = 0] = (/\(([^()]*)\)\s*\)\s*$/.exec(text)?.[1] ?? '').split(',').map(Number);
  return [x, y, z];
}

function frameOf(of: Look, ref: string): Frame {
  const [o, z, x] = refs(of(ref)).map(part => numbers(of(part)));
  const axis = norm(z ?? [0, 0, 1]);
  const side = x ?? (Math.abs(axis[0]) < 0.9 ? [1, 0, 0] : [0, 1, 0]);
  return { o, z: axis, x: norm(sub(side, scale(axis, dot(side, axis)))) };
}

/** The outlines of a face without the lines at which it closed. None if it has no other. */
const loopsOf = (of: Look, bounds: readonly string[]): Loop[] =>
  bounds.flatMap(bound => {
    const loop = of(refs(of(bound))[0]);
    if (kind(loop) !== 'EDGE_LOOP') return [];
    const forward = lastOf(of(bound)) === '.T.';
    return parted(refs(loop), edge => refs(of(edge)).at(-1)!).map(edges => ({ edges, forward }));
  });

/** Whether the outline of a face also runs along the line at which it closes. */
function closes(of: Look, face: string): boolean {
  const curves = refs(face)
    .slice(0, -1)
    .flatMap(bound => refs(of(refs(of(bound))[0])))
    .map(edge => refs(of(edge)).at(-1)!);
  return new Set(curves).size < curves.length;
}

/** What is left of a ring of edges without those that it runs along and back. */
function parted(ring: string[], of: (edge: string) => string): string[][] {
  const curves = ring.map(of);
  const to = curves.findIndex((curve, i) => curves.indexOf(curve) < i);
  if (to < 0) return ring.length ? [ring] : [];
  const from = curves.indexOf(curves[to]);
  return [ring.slice(from + 1, to), [...ring.slice(0, from), ...ring.slice(to + 1)]].flatMap(part =>
    parted(part, of),
  );
}

/** Where an outline lies, seen from the centre, the way that it runs around the face. */
function outlineOf(of: Look, { edges, forward }: Loop, centre: Vec3): Vec3[] {
  const points = edges.flatMap(edge => {
    const along = pointsOn(of, of(refs(of(edge)).at(-1)!));
    return lastOf(of(edge)) === '.T.' ? along : along.toReversed();
  });
  return (forward ? points : points.toReversed()).map(p => norm(sub(p, centre)));
}

const CURVE_ON = new Set(['SURFACE_CURVE', 'SEAM_CURVE', 'INTERSECTION_CURVE', 'TRIMMED_CURVE']);
const STEPS = 24;

function bareCurve(of: Look, curve: string): string {
  let line = of(curve);
  while (CURVE_ON.has(kind(line))) line = of(refs(line)[0]);
  return line;
}

/** Whether all outlines are circles around the poles: every program knows such a face, and measures it best. */
const isLevel = (of: Look, loops: readonly Loop[], pole: Vec3): boolean =>
  loops
    .flatMap(loop => loop.edges)
    .every(edge => {
      const line = bareCurve(of, refs(of(refs(of(edge)).at(-1)!)).at(-1)!);
      return kind(line) === 'CIRCLE' && Math.abs(dot(frameOf(of, refs(line)[0]).z, pole)) > 1 - 1e-12;
    });

/** With the poles on the axis of the largest circle, and the line between them through its beginning. */
function levelFrame(of: Look, loops: readonly Loop[], o: Vec3): Frame | undefined {
  const circles = loops
    .flatMap(loop => loop.edges)
    .flatMap(edge => {
      const [from, , curve] = refs(of(refs(of(edge)).at(-1)!));
      const line = bareCurve(of, curve);
      if (kind(line) !== 'CIRCLE') return [];
      return {
        from: numbers(of(refs(of(from))[0])),
        z: frameOf(of, refs(line)[0]).z,
        r: Number(lastOf(line)),
      };
    });
  if (!circles.length) return undefined;
  const { from, z } = circles.reduce((most, circle) => (circle.r > most.r ? circle : most));
  const side = sub(from, o);
  return { o, z, x: norm(sub(side, scale(z, dot(side, z)))) };
}

/** From the beginning of an edge to its end. */
function pointsOn(of: Look, edge: string): Vec3[] {
  const [from, to, curve] = refs(edge);
  const [a, b] = [from, to].map(vertex => numbers(of(refs(of(vertex))[0])));
  const forward = lastOf(edge) === '.T.';
  const line = bareCurve(of, curve);
  if (kind(line) !== 'CIRCLE') {
    const poles = refs(line).flatMap(ref => (kind(of(ref)) === 'CARTESIAN_POINT' ? [numbers(of(ref))] : []));
    return [a, ...between(forward ? poles : poles.toReversed(), a, b), b];
  }
  const { o, x, z } = frameOf(of, refs(line)[0]);
  const y = cross(z, x);
  const radius = Number(lastOf(line));
  const [first, second] = [a, b].map(p => Math.atan2(dot(sub(p, o), y), dot(sub(p, o), x)));
  let turn = forward ? second - first : first - second;
  if (turn < 1e-9) turn += 2 * Math.PI;
  return Array.from({ length: STEPS + 1 }, (_, i) => {
    const angle = first + ((forward ? turn : -turn) * i) / STEPS;
    return add(o, add(scale(x, radius * Math.cos(angle)), scale(y, radius * Math.sin(angle))));
  });
}

/** The poles of a spline from one place on it to another: an edge may be a small part of its curve. */
function between(poles: readonly Vec3[], a: Vec3, b: Vec3): Vec3[] {
  const nearest = (p: Vec3) =>
    poles.reduce((best, pole, i) => (dist(pole, p) < dist(poles[best], p) ? i : best), 0);
  const [from, to] = [nearest(a), nearest(b)];
  return to < from || dist(a, b) < 1e-6
    ? [...poles.slice(from + 1), ...poles.slice(0, to)]
    : poles.slice(from + 1, to);
}

/** Twice the area that an outline has on the map of a sphere: negative where it runs clockwise. */
function turnOf(points: readonly Vec3[], { x, z }: Frame): number {
  const y = cross(z, x);
  const map = points.map(p => {
    const east = Math.atan2(dot(p, y), dot(p, x));
    return [east < 0 ? east + 2 * Math.PI : east, Math.asin(Math.max(-1, Math.min(1, dot(p, z))))];
  });
  return map.reduce((sum, [u, v], i) => {
    const [s, t] = map[(i + 1) % map.length];
    return sum + u * t - s * v;
  }, 0);
}

/** Places for the poles, and for the line from one to the other. */
const FRAMES: Frame[] = Array.from({ length: 40 }, (_, i) => {
  const up = 1 - (i + 0.5) / 40;
  const out = Math.sqrt(1 - up * up);
  return aroundPole([out * Math.cos(i * 2.399963), out * Math.sin(i * 2.399963), up]);
}).flat();

function aroundPole(z: Vec3): Frame[] {
  const x = norm(cross(z, Math.abs(z[0]) < 0.7 ? [1, 0, 0] : [0, 1, 0]));
  const y = cross(z, x);
  return Array.from({ length: 12 }, (_, j): Frame => {
    const angle = (j * Math.PI) / 6;
    return { o: [0, 0, 0], z, x: add(scale(x, Math.cos(angle)), scale(y, Math.sin(angle))) };
  });
}

/** Less room leaves the sphere as it is. */
const LEAST_ROOM = 0.01;

/** How far the outlines stay from the poles of a sphere, but for circles around these. */
const roomAtPoles = (of: Look, loops: readonly Loop[], { o, z }: Frame): number =>
  loops
    .flatMap(({ edges }) => edges.map(edge => ({ edges: [edge], forward: true })))
    .filter(edge => !isLevel(of, [edge], z))
    .flatMap(edge => outlineOf(of, edge, o))
    .reduce((room, p) => Math.min(room, Math.sqrt(Math.max(0, 1 - dot(p, z) ** 2))), 2);

/** The one that stays farthest from the outlines, with more room than `least`: near them, the kernel reads them roughly. */
function openFrame(outlines: readonly Vec3[][], least: number, frames = FRAMES): Frame | undefined {
  let best: Frame | undefined;
  let room = least;
  for (const frame of frames) {
    const free = Math.min(...outlines.map(points => roomOf(frame, points, room)));
    if (free > room) [best, room] = [frame, free];
  }
  return best;
}

/** How far an outline stays from the poles and the line between them. Not sought further once it is below `least`. */
function roomOf({ x, z }: Frame, points: readonly Vec3[], least: number): number {
  const y = cross(z, x);
  let room = 2;
  let before = points.at(-1)!;
  let from = dot(before, y);
  for (const p of points) {
    const to = dot(p, y);
    if (from < 0 !== to < 0 && dot(before, x) * Math.abs(to) + dot(p, x) * Math.abs(from) > 0) return 0;
    const off = dot(p, x) > 0 ? Math.abs(to) : Math.sqrt(Math.max(0, 1 - dot(p, z) ** 2));
    room = Math.min(room, off);
    if (room <= least) return room;
    [before, from] = [p, to];
  }
  return room;
}
