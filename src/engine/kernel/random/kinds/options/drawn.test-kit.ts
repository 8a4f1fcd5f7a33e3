// What is drawn along lines: bars of every profile, sweeps and thin walls with corners; and threaded holes, boards that
// follow a face, and cuts that are kept to one body. Beside corners nothing is said.
import { toRadians } from '../../../../../base/numbers';
import { add, cross, dist, dot, norm, scale, sub, type Vec2, type Vec3 } from '../../../../../base/vec';
import { sectionOf } from '../../../../weldments';
import { planeFromNormal, toLocal3, toWorld } from '../../../planes';
import type { PlaneFrame } from '../../../types';
import { type Depth, joined, without } from '../../judges/depths.test-kit';
import { area, type Maker, spot, WAYS } from './options.test-kit';
import { depthIn, level, sketch } from '../vessels.test-kit';

/**
 * Joins each point to the next, so three points give two lines and the path stays open. A caller
 * that wants a ring must repeat the first point at the end, as `walls` does.
 */
const chain = (pts: readonly Vec2[]) => pts.slice(1).map((b, i) => ({ t: 'line', a: pts[i], b }));

const bars: Maker = (kind, size, id, before) => {
  const [profile, label] = kind.pick([['angle', '40 x 40 x 4'], ['channel', '50 x 25 x 5'], ['ibeam', 'IPE 80'], ['angle', '20 x 20 x 3']]); // biome-ignore format: sizes
  const { outer, width, height } = sectionOf(profile, label);
  const flip = kind.next() < 0.5;
  const rotate = kind.pick([0, 90, 45, -30]);
  const [offsetX, offsetY] = kind.next() < 0.5 ? [0, 0] : [size.between(-20, 20), size.between(-20, 20)];
  // A flipped profile is mirrored in its own x. The sideways offset has to change sign with it,
  // which happens where the corners are looked up below.
  const corners = ('corners' in outer ? outer.corners : []).map(([x, y]): Vec2 => [flip ? -x : x, y]);
  const plane = planeFromNormal([0, 0, 90], kind.pick(WAYS));
  // The second stretch may turn by up to 100 degrees either way, so it can run slightly back
  // beside the first: 250 * cos(100°) is about -43.
  const bend = toRadians(size.between(-100, 100));
  const pts: Vec2[] = [[0, 0], [size.between(200, 300), 0]]; // biome-ignore format: points
  if (kind.next() < 0.6) pts.push([pts[1][0] + 250 * Math.cos(bend), 250 * Math.sin(bend)]);
  // Twice this distance around the bend is left unsaid. A profile 20 wide and high without offset
  // gives 3 * 20 * 2 = 120, so a good part of both stretches, at least 200 and 250 long, can still
  // be judged.
  const room = 3 * Math.max(width, height) + Math.hypot(offsetX, offsetY);
  const solid: Depth = p => {
    const depths = pts.slice(1).map((end, i) => {
      const [a, b] = [toWorld(plane, pts[i]), toWorld(plane, end)];
      const d = norm(sub(b, a));
      // With `d` along x and the normal along z, `across` is y and `up` comes out as z. A turn of
      // 90 moves `side` to z and `up` to -y, so the profile turns about the line itself.
      const across = norm(cross(plane.n, d));
      const turn = toRadians(rotate);
      const side = add(scale(across, Math.cos(turn)), scale(cross(d, across), Math.sin(turn)));
      const up = cross(d, side);
      const v = sub(p, a);
      const s = dot(v, d);
      // Measures along the stretch from both ends and, in its cross section, from the outline
      // moved by the offsets. The smallest of them is the depth, so each bar ends square at its
      // points.
      return Math.min(s, dist(a, b) - s, depthIn(corners, [dot(v, side) - (flip ? -offsetX : offsetX), dot(v, up) - offsetY])); // biome-ignore format: one line
    });
    // Only a path of three points has a bend. Elsewhere the deepest stretch wins, since a point is
    // in the material as soon as one bar holds it.
    return pts.length > 2 && dist(p, toWorld(plane, pts[1])) < room * 2 ? 0 : Math.max(...depths);
  };
  // The three corners differ only near the bend, where the depth is 0, so one `solid` serves them
  // all.
  const corner = kind.pick(['miter', 'butt', 'none']);
  const records = [
    sketch(`${id}s`, plane, chain(pts)),
    { id, type: 'weldment', members: [{ s: `${id}s` }], profile, size: label, corner, rotate, flip, offsetX, offsetY },
  ]; // biome-ignore format: records
  return { name: `${profile} ${corner}`, records, solid: joined(before, solid) };
};

const led: Maker = (kind, size, id, before) => {
  const own = area(kind, size);
  const [first, second] = [size.between(30, 50), size.between(30, 50)];
  const parallel = kind.next() < 0.5;
  // A parallel section may start off at a slant, while a perpendicular one has to leave its sketch
  // straight up, hence a lean of 0. `bend` is also measured from upright, not from the first
  // stretch.
  const [lean, bend] = [parallel ? size.between(-40, 40) : 0, size.between(10, 60) * kind.pick([1, -1])];
  const way = (degrees: number): Vec2 => [Math.sin(toRadians(degrees)), Math.cos(toRadians(degrees))];
  const pts: Vec2[] = [[0, 0], [first * way(lean)[0], first * way(lean)[1]]]; // biome-ignore format: points
  if (kind.next() < 0.7) pts.push([pts[1][0] + second * way(bend)[0], pts[1][1] + second * way(bend)[1]]);
  // With this x and normal, the second sketch coordinate of the path is world z, so `way(0)`,
  // which is [0, 1], points straight up.
  const path: PlaneFrame = { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] };
  const from = 60; // above the block
  const solid: Depth = ([x, y, z]) => {
    const depths = pts.slice(1).map((b, i) => {
      const a = pts[i];
      const l = Math.hypot(b[0] - a[0], b[1] - a[1]);
      const [dx, dz] = [(b[0] - a[0]) / l, (b[1] - a[1]) / l];
      const [u, v] = [x - a[0], z - from - a[1]];
      // The section stays level and only slides sideways with height: at a lean of 30 degrees and
      // 20 up, it has moved 20 * tan(30°), about 11.5. No direction leans more than 60 degrees, so
      // `dz` is never 0. The factor 0.7 tones down a level depth that overstates the distance to a
      // slanted side, and keeps its sign.
      if (parallel) return Math.min(v, b[1] - a[1] - v, own.depth([u - (v * dx) / dz, y], 0)) * 0.7;
      // A perpendicular section turns with the path, so the point is split into a part along the
      // stretch and a part across it before the area is asked.
      const s = u * dx + v * dz;
      return Math.min(s, l - s, own.depth([u * dz - v * dx, y], 0));
    });
    const toCorner = Math.hypot(x - pts[1][0], z - from - pts[1][1]);
    // The area can reach 22 sideways, from a corner at 6 and a width of 16, so the two stretches
    // overlap or gape around the bend, and `transition` shows only there.
    return pts.length > 2 && toCorner < 24 ? 0 : Math.max(...depths);
  };
  const transition = kind.pick(['right', 'round']);
  const orientation = parallel ? 'parallel' : 'perpendicular';
  const records = [
    sketch(`${id}s`, level(from), own.entities),
    sketch(`${id}l`, { ...path, o: [0, 0, from] }, chain(pts)),
    { id, type: 'sweep', op: kind.pick(['join', 'new']), sketch: `${id}s`, path: `${id}l`, orientation, transition, frenet: kind.next() < 0.3 },
  ]; // biome-ignore format: records
  return { name: `sweep ${orientation} ${pts.length > 2 ? transition : 'straight'}`, records, solid: joined(before, solid) }; // biome-ignore format: one line
};

const walls: Maker = (kind, size, id, before, block) => {
  const plane = planeFromNormal(spot(size, block), kind.pick(WAYS));
  const [t, distance] = [size.between(0.8, 3), size.between(5, 25) * kind.pick([1, -1])];
  const loc = kind.pick(['side1', 'side2', 'center']);
  // How much of the wall lies left and right of the line. With `t` of 2, `side1` fills 0 to 2 on
  // the left, `side2` the same on the right, and `center` 1 on each.
  const [left, right] = { side1: [t, 0], side2: [0, t], center: [t / 2, t / 2] }[loc] as Vec2;
  const isClosed = kind.next() < 0.4;
  // Lifts the middle point of a ring to at least 18, so that the triangle stays open inside rather
  // than being filled by its own walls.
  const high = isClosed ? 15 : 0;
  const pts: Vec2[] = [[-15, 0], [size.between(-5, 5), high + size.between(3, 10)], [16, size.between(-9, 2)]]; // biome-ignore format: points
  const ends = isClosed ? [...pts, pts[0]] : pts;
  const solid: Depth = p => {
    const [x, y, z] = toLocal3(plane, p);
    // Covers free ends as well as corners, and grows with the wall: a `t` of 3 leaves 10 around
    // each point unsaid.
    if (ends.some(end => Math.hypot(x - end[0], y - end[1]) < 3 * t + 1)) return 0;
    const depths = ends.slice(1).map((b, i) => {
      const a = ends[i];
      const l = Math.hypot(b[0] - a[0], b[1] - a[1]);
      const [dx, dy] = [(b[0] - a[0]) / l, (b[1] - a[1]) / l];
      const [u, v] = [x - a[0], y - a[1]];
      // The outline runs clockwise, so its left is outside.
      return Math.min(left - (u * -dy + v * dx), u * -dy + v * dx + right, u * dx + v * dy, l - u * dx - v * dy); // biome-ignore format: one line
    });
    // Multiplying by the sign makes z count along the extrusion: for a distance of -10, a point at
    // z = -4 is 4 from the start and 6 from the end.
    return Math.min(Math.max(...depths), z * Math.sign(distance), Math.abs(distance) - z * Math.sign(distance)); // biome-ignore format: one line
  };
  const op = kind.pick(['join', 'cut']);
  const records = [
    sketch(`${id}s`, plane, chain(ends)),
    { id, type: 'extrude', op, sketch: `${id}s`, distance, thin: { t, loc } },
  ];
  return { name: `thin ${isClosed ? 'ring' : 'line'} ${loc} ${op}`, records, solid: (op === 'join' ? joined : without)(before, solid) }; // biome-ignore format: one line
};

const tapped: Maker = (kind, size, id, before, block) => {
  const [diameter, pitch, minor] = kind.pick([[4, 0.7, 3.24], [6, 1, 4.92], [5, 0.8, 4.13]]); // biome-ignore format: sizes
  const [through, depth] = [kind.next() < 0.4, size.between(4, 7)];
  // The smallest block reaches from -12 to 12 and from -10 to 10, so this place is on its top, on
  // the far side of the middle from the post.
  const at: Vec3 = [-6, -5, block[2]];
  const threadLength = kind.pick([0, 3]);
  const solid: Depth = p => {
    const r = Math.hypot(p[0] - at[0], p[1] - at[1]);
    const z = block[2] - p[2];
    // The thread itself is not modelled. For M6 the wall may be anywhere between 2.46 and 3, so
    // radii from 2.36 to 3.3 stay open, and `threadLength` needs no term of its own.
    if (r > minor / 2 - 0.1 && r < diameter / 2 + 0.3) return 0;
    return Math.min(diameter / 2 - r, through ? 1e3 : depth - z);
  };
  const record = { id, type: 'hole', points: [at], n: [0, 0, 1], diameter, through, depth, tapped: true, modeled: true, thread: `M${diameter}`, pitch, minor, threadLength }; // biome-ignore format: one line
  return {
    name: `threaded hole${through ? ' through' : ''}`,
    records: [record],
    solid: without(before, solid),
  };
};

const boardOn: Maker = (kind, size, id, before, [w, d, h]) => {
  const [clearance, thickness, offset] = [size.between(0, 2), size.between(0.8, 2), size.between(0.5, 6)];
  const holes = kind.next() < 0.5;
  const solid: Depth = p => {
    const [x, y] = [Math.abs(p[0]), Math.abs(p[1])];
    const out = Math.min(w / 2 - clearance - x, d / 2 - clearance - y);
    // Around the post there is a hole, as wide as that and its clearance.
    const toPost = Math.hypot(p[0] - w / 4, p[1] - d / 4);
    // The post is at most 4 thick in radius and the clearance at most 2, which makes 6, so this
    // covers the hole whether or not `holes` is set.
    if (toPost < 6.5) return 0;
    return Math.min(out, p[2] - h - offset, h + offset + thickness - p[2]);
  };
  const record = { id, type: 'pcbderive', face: { o: [-6, -5, h] }, clearance, thickness, offset, holes };
  return {
    name: `board on a face${holes ? ' with holes' : ''}`,
    records: [record],
    solid: joined(before, solid),
  };
};

const kept: Maker = (kind, size, id, before, block) => {
  const [r, x] = [size.between(3, 8), block[0] / 2];
  // The same box as the first record: centred at x + 12 and 20 wide, it begins 2 beyond the block,
  // so the two bodies never touch.
  const other: Depth = p => Math.min(p[0] - x - 2, x + 22 - p[0], 12 - Math.abs(p[1]), p[2], 10 - p[2]);
  // The rod runs from -60 to 60, while the second box ends at 22 + 22 = 44 at most, so it passes
  // right through both bodies. Only `targets` decides which one it changes.
  const rod: Depth = p => Math.min(r - Math.hypot(p[1] - 1, p[2] - 5), p[0] + 60, 60 - p[0]);
  const isFirst = kind.next() < 0.5;
  const op = kind.pick(['cut', 'join']);
  const records = [
    { id: `${id}b`, type: 'box', op: 'new', w: 20, d: 24, h: 10, at: [x + 12, 0, 0] },
    { id, type: 'cylinder', op, radius: r, height: 120, at: [-60, 1, 5], dir: [1, 0, 0], targets: [isFirst ? 'a' : `${id}b`] },
  ]; // biome-ignore format: records
  const apart = isFirst ? joined(without(before, rod), other) : joined(before, without(other, rod));
  return {
    name: `${op} kept to one`,
    records,
    solid: op === 'cut' ? apart : joined(joined(before, other), rod),
  };
};

export const DRAWN: Record<string, Maker> = { bars, led, walls, tapped, boardOn, kept };
