// Features of the trades beside plain solids: bent sheets laid flat and folded again, worked meshes, construction
// planes that others hang on, and what cleans up imported bodies. Told from their sizes alone.
import { toRadians } from '../../../../../base/numbers';
import {
  add,
  cross,
  dot,
  m4Move,
  m4Pt,
  m4Rot,
  norm,
  scale,
  sub,
  type Vec2,
  type Vec3,
} from '../../../../../base/vec';
import { planeFromNormal, toLocal3 } from '../../../planes';
import type { PlaneFrame } from '../../../types';
import { type Depth, joined, without } from '../../judges/depths.test-kit';
import { area, type Made, type Maker, OPS, type Op, placed, spot, WAYS } from './options.test-kit'; // biome-ignore format: one line
import { level, sketch } from '../vessels.test-kit';

/** Sheets stand beside the block. */
const ASIDE = 80;

/**
 * A flat sheet is bent along a line, then perhaps laid flat and folded again. The folded shape is
 * worked out in the cross-section, as a part that stays, an arc and a wall that moves.
 */
const bent: Maker = (kind, size, id, before) => {
  const [w, d, t, radius, k] = [size.between(20, 50), size.between(60, 100), size.between(0.6, 3), size.between(0.5, 5), size.between(0.3, 0.5)]; // biome-ignore format: sizes
  const y = size.between(25, 35);
  const angle = size.between(15, 140);
  const position = kind.pick(['outside', 'inside', 'center'] as const);
  const [flip, flipSide, staysBehind] = [kind.next() < 0.5, kind.next() < 0.5, kind.next() < 0.5];
  // The length of flat sheet that the bend uses up, taken at the layer k of the thickness out from
  // the inner radius. At 90° with radius 2, k = 0.4 and t = 2 it is 1.571 * 2.8, about 4.4.
  const BA = toRadians(angle) * (radius + k * t);
  // Where the bend begins, counted from the line toward the moving side: at the line, a whole bend
  // length before it, or half of one.
  const xc = { outside: 0, inside: -BA, center: -BA / 2 }[position];
  // What is picked to stay lies behind the line, or before it.
  const moves = staysBehind === flipSide ? 1 : -1;
  // The length of sheet from the line to the edge that moves.
  const reach = moves > 0 ? d - y : y;
  const [sin, cos] = [Math.sin(toRadians(angle)), Math.cos(toRadians(angle))];
  const width = (p: Vec3) => w / 2 - Math.abs(p[0] - ASIDE);
  const flat: Depth = p => Math.min(width(p), p[1], d - p[1], p[2], t - p[2]);
  const folded: Depth = p => {
    // s and v are measured from the centre of the bend, s toward the moving side. For a bend down,
    // v is mirrored, so in both directions the sheet lies between v = -radius and -radius - t, and
    // one set of formulas serves for all cases.
    const s = (p[1] - y) * moves - xc;
    const v = (flip ? -p[2] : p[2] - t) - radius;
    const straight = Math.min(-s, -radius - v, v + radius + t, s + xc + (moves > 0 ? y : d - y));
    const turn = Math.atan2(s, -v);
    // The angle is 0 where the bend begins and grows toward the wall, so the arc fills 0 to angle
    // between the inner and the outer radius.
    const rho = Math.hypot(s, v);
    const arc = Math.min(rho - radius, radius + t - rho, turn * rho, (toRadians(angle) - turn) * rho);
    // The same point in the axes of the folded wall: l along it from the end of the bend, far
    // outward from the centre. The wall is as long as what the bend leaves over: with reach = 40
    // and a bend length of 4.4 it is 35.6 for outside and 40 for inside.
    const [l, far] = [s * cos + v * sin, s * sin - v * cos];
    const wall = Math.min(l, reach - xc - BA - l, far - radius, radius + t - far);
    // Between the three there is no border.
    const atSeam = Math.max(Math.abs(s) < 0.3 && v < 0 ? 1 : 0, Math.abs(l) < 0.3 && far > 0 ? 1 : 0);
    // At a seam the depths of both neighbours sink to 0 in the midst of the metal. Within 0.3 of
    // one, no positive depth is claimed, but what is outside remains outside.
    const all = Math.max(straight, arc, wall);
    return Math.min(width(p), atSeam ? Math.min(0, all) : all);
  };
  const records: object[] = [
    sketch(`${id}s`, level(0), [{ t: 'rect', a: [ASIDE - w / 2, 0], b: [ASIDE + w / 2, d] }]),
    { id: `${id}p`, type: 'flange', sketch: `${id}s`, thickness: t },
    sketch(`${id}l`, level(t), [{ t: 'line', a: [ASIDE - w / 2 - 5, y], b: [ASIDE + w / 2 + 5, y] }]),
    { id, type: 'bend', curve: { sketch: `${id}l` }, stationary: { p: [ASIDE, staysBehind ? 55 : 5, t] }, angle, position, radius, flip, flipSide, ruleOverride: { k } },
  ]; // biome-ignore format: records
  const then = kind.pick(['', 'unfold', 'refold']);
  // Refolding needs an unfolding before it and must lead back to the bent shape. Only a sheet left
  // unfolded is judged as flat.
  if (then) records.push({ id: `${id}u`, type: 'unfold', all: kind.next() < 0.5, bends: [id] });
  if (then === 'refold') records.push({ id: `${id}r`, type: 'refold' });
  const name = `bend ${position}${flip ? ' down' : ''} ${then}`;
  return { name, records, solid: joined(before, then === 'unfold' ? flat : folded) };
};

/**
 * A flat sheet that leans between two parallel lines, one of width a on the ground and one of
 * width b at height h, shifted by dy.
 */
const lofted: Maker = (kind, size, id, before) => {
  const [a, b, h, dy, t] = [size.between(20, 50), size.between(20, 50), size.between(15, 50), size.between(-20, 20), size.between(0.6, 3)]; // biome-ignore format: sizes
  const flip = kind.next() < 0.5;
  // Square to both lines and to the slope from (0, 0) to (dy, h) in y and z. The thickness grows
  // to this side, and flip turns it to the other.
  const n = norm([0, flip ? h : -h, flip ? -dy : dy]);
  const solid: Depth = p => {
    const s = p[2] / h;
    // The half width goes evenly from one line to the other: a = 20 and b = 40 give 15 at mid
    // height. The slanted edges widen by at most 15 over a height of 15, which is 45°, and the 0.7
    // further down keeps the distance to them from being overstated even then.
    const half = (a + (b - a) * s) / 2;
    const up = dot(sub(p, [ASIDE, 0, 0]), n);
    return Math.min(up, t - up, p[2], h - p[2], (half - Math.abs(p[0] - ASIDE)) * 0.7);
  };
  const records = [
    sketch(`${id}s`, level(0), [{ t: 'line', a: [ASIDE - a / 2, 0], b: [ASIDE + a / 2, 0] }]),
    sketch(`${id}e`, level(h), [{ t: 'line', a: [ASIDE - b / 2, dy], b: [ASIDE + b / 2, dy] }]),
    { id, type: 'loftedflange', sketch: `${id}s`, sketch2: `${id}e`, thickness: t, flip },
  ];
  return { name: `lofted flange${flip ? ' flipped' : ''}`, records, solid: joined(before, solid) };
};

// ---------- meshes

/** What is not known to a third of a millimetre. */
const roughly =
  (a: Depth, off: number): Depth =>
  p => {
    // Depths shrink toward 0 and do not cross it. With off = 0.3, a depth of 0.5 becomes 0.2, 0.2
    // becomes 0 and -1 becomes -0.7, so points near the surface are left undecided.
    const depth = a(p);
    return Math.sign(depth) * Math.max(0, Math.abs(depth) - off);
  };

const meshed: Maker = (kind, size, id, before, block) => {
  // The body is turned into a mesh first, and the chosen step then works on that same body.
  const first = { id: `${id}t`, type: 'tessellate', body: 'a', tol: 0.03 };
  const made = (name: string, fields: object, solid: Depth): Made => ({
    name,
    records: [first, { id, body: 'a', ...fields }],
    solid,
  });
  const o = spot(size, block);
  const n = norm(kind.pick(WAYS));
  const kinds: (() => Made)[] = [
    () => made('meshreduce', { type: 'meshreduce', mode: 'proportion', proportion: size.between(50, 90, 1) }, roughly(before, 0.3)), // biome-ignore format: one line
    () => {
      const length = size.between(4, 8);
      // It is smoothed, too, which rounds the post off.
      const solid = roughly(before, length + 2);
      return made('remesh', { type: 'remesh', size: length, iterations: 1 }, solid);
    },
    () => made('meshrepair', { type: 'meshrepair', rtype: kind.pick(['close', 'rebuild', 'stitch', 'wrap']) }, roughly(before, 0.5)), // biome-ignore format: one line
    () => made('facegroups', { type: 'facegroups', angle: 20 }, before),
    () => {
      const kxyz = [size.between(0.5, 2), size.between(0.5, 2), size.between(0.5, 2)] as Vec3;
      const least = Math.min(...kxyz);
      // The point is taken back to the part before scaling and measured there. Lengths change
      // differently in each direction, so the smallest factor gives a depth that is never too
      // large: with factors 2, 1 and 0.5, a depth of 4 counts as 2.
      return made('scale unevenly', { type: 'scale', center: o, kxyz }, p => least * before(p.map((v, i) => o[i] + (v - o[i]) / kxyz[i]) as Vec3)); // biome-ignore format: one line
    },
    () => {
      const flip = kind.next() < 0.5;
      const inside: Vec3 = [size.between(-4, 4), size.between(-4, 4), size.between(2, 6)];
      const cutType = kind.pick(['trim', 'split']);
      // A split keeps both pieces and so the whole space. A trim keeps the side that n points to,
      // or the other one when flipped; n has length 1, so the product is a true distance.
      const solid: Depth = p => (cutType === 'split' ? before(p) : Math.min(before(p), dot(sub(p, inside), n) * (flip ? -1 : 1))); // biome-ignore format: one line
      return made(`planecut ${cutType}`, { type: 'planecut', plane: { o: inside, n }, cutType, flip }, solid);
    },
  ];
  return kind.pick(kinds)();
};

// ---------- construction geometry

/** A rod drawn on a plane, or a copy around an axis, that was made for it. */
const onDatum: Maker = (kind, size, id, before, block) => {
  const [offset, r, length] = [size.between(-5, 20), size.between(2, 6), size.between(5, 30)];
  const c: Vec2 = [size.between(-8, 8), size.between(-8, 8)];
  const angle = size.between(-80, 80);
  const op = kind.pick<Op>(['join', 'cut', 'new']);
  // The sketch gets only the name of the datum, while plane is the frame worked out here by hand.
  // The rod is judged against that frame, so a datum that comes out in the wrong place or turned
  // shows up as a wrong solid.
  const put = (name: string, datum: object, plane: PlaneFrame, ref = `${id}d`): Made => {
    const solid: Depth = p => {
      const [x, y, z] = toLocal3(plane, p);
      return Math.min(r - Math.hypot(x - c[0], y - c[1]), z, length - z);
    };
    const drawn = sketch(`${id}s`, ref as unknown as PlaneFrame, [{ t: 'circle', c, r }]);
    return {
      name: `${name} ${op}`,
      records: [{ id: `${id}d`, ...datum }, drawn, { id, type: 'extrude', op, sketch: `${id}s`, distance: length }],
      solid: OPS[op](before, solid),
    }; // biome-ignore format: one record
  };
  const tipped = (plane: PlaneFrame, o: Vec3, d: Vec3, degrees: number): PlaneFrame => {
    const m = m4Rot(degrees, o, d);
    // Directions must turn without being moved. Taking away where the origin goes leaves just the
    // rotation, which matters when the axis does not pass through the origin.
    const way = (v: Vec3) => sub(m4Pt(m, v), m4Pt(m, [0, 0, 0]));
    return { o: m4Pt(m, plane.o), x: way(plane.x), n: way(plane.n) };
  };
  const kinds: (() => Made)[] = [
    () => put('on an offset plane', { type: 'plane', base: 'XY', offset }, level(offset)),
    () => {
      const top = { o: [-6, -5, block[2]], n: [0, 0, 1], face: { p: [-6, -5, block[2]] } };
      return put('on a plane over a face', { type: 'plane', base: top, offset }, planeFromNormal([-6, -5, block[2] + offset], [0, 0, 1])); // biome-ignore format: one line
    },
    () => {
      const axis = kind.pick(['x', 'y']);
      const d: Vec3 = axis === 'x' ? [1, 0, 0] : [0, 1, 0];
      const now = tipped(level(0), [0, 0, 0], d, angle);
      return put('on a leaning plane', { type: 'plane', kind: 'angle', base: 'XY', axis, angle }, now);
    },
    () => {
      const way: Vec3 = [size.between(-9, 9), size.between(-9, 9), size.between(-5, 9)];
      const ucs = { type: 'ucs', angle, ox: way[0], oy: way[1], oz: way[2] };
      const flat = tipped(level(0), [0, 0, 0], [0, 0, 1], angle);
      const y = cross(flat.n, flat.x);
      // The origin is moved along the axes after they are turned, so an ox of 4 goes 4 along the
      // turned x axis and not along the world's.
      const o = add(add(scale(flat.x, way[0]), scale(y, way[1])), scale(flat.n, way[2]));
      // In yz and xz the normal is chosen so that n cross x gives the system's z. That is why xz
      // has its normal along -y.
      const [name, plane] = kind.pick<[string, PlaneFrame]>([['xy', { ...flat, o }], ['yz', { o, x: y, n: flat.x }], ['xz', { o, x: flat.x, n: scale(y, -1) }]]); // biome-ignore format: planes
      return put(`on a system's ${name}`, ucs, plane, `${id}d_${name}`);
    },
    () => {
      const [o, d] = [spot(size, block), norm(kind.pick(WAYS))];
      const n = kind.whole(2, 4);
      // The copies share out a full turn, and the first one is the part itself: n = 4 gives 0, 90,
      // 180 and 270 degrees.
      const solid = Array.from({ length: n }, (_, i) => placed(before, m4Rot((360 * i) / n, o, d))).reduce(joined); // biome-ignore format: one line
      const records = [{ id: `${id}d`, type: 'axis', o, d }, { id, type: 'cpattern', body: 'a', axis: { ref: `${id}d` }, n }]; // biome-ignore format: one line
      return { name: 'around an axis', records, solid };
    },
    () => {
      const [from, to] = [spot(size, block), [size.between(-50, 50), size.between(-50, 50), 7] as Vec3];
      const records = [
        { id: `${id}d`, type: 'point', p: from },
        { id: `${id}e`, type: 'point', p: to },
        { id, type: 'align', body: 'a', from: { ref: `${id}d` }, to: { ref: `${id}e` } },
      ];
      // The whole part moves by the difference of the two points and is not turned.
      return { name: 'align by points', records, solid: placed(before, m4Move(sub(to, from))) };
    },
  ];
  return kind.pick(kinds)();
};

// ---------- bodies without a history, and what several are made of

const tidied: Maker = (kind, size, id, before, block) => {
  const [w, d, h] = block;
  // A radius of at most 2.4 makes a hole of at most 4.8 across, below the maxd of 5 used in
  // defeature. The other hole there has radius 3, thus 6 across, and has to survive.
  const small = size.between(1, 2.4);
  // The record of a hole and its depth are made together, so both end at half the height unless it
  // goes through.
  const hole = (name: string, at: Vec3, r: number, through: boolean) => ({
    record: {
      id: name,
      type: 'hole',
      points: [at],
      diameter: 2 * r,
      through,
      depth: h / 2,
      drillpoint: 'flat',
    },
    solid: ((p: Vec3) =>
      Math.min(r - Math.hypot(p[0] - at[0], p[1] - at[1]), through ? 1e3 : p[2] - h / 2)) as Depth,
  });
  const made = (name: string, solid: Depth, ...records: object[]): Made => ({ name, records, solid });
  const rodAt = (at: Vec3, r: number, length: number): Depth => p => Math.min(r - Math.hypot(p[0] - at[0], p[1] - at[1]), p[2] - at[2], at[2] + length - p[2]); // biome-ignore format: one line
  const o = spot(size, block);
  const n = norm(kind.pick(WAYS));
  const kinds: (() => Made)[] = [
    () => {
      const [one, other] = [hole(`${id}h`, [-6, -5, h], small, kind.next() < 0.5), hole(`${id}k`, [4, -6, h], 3, kind.next() < 0.5)]; // biome-ignore format: one line
      return made('defeature', without(before, other.solid), one.record, other.record, { id, type: 'defeature', body: 'a', maxd: 5 }); // biome-ignore format: one line
    },
    () => made('mergefaces', before, { id: `${id}f`, type: 'splitface', plane: { o: [0, 0, h / 2], n } }, { id, type: 'mergefaces', body: 'a' }), // biome-ignore format: one line
    () => made('splitbody', before, { id, type: 'splitbody', body: 'a', plane: { o: [1, 1, h / 2], n } }),
    () => {
      const up = size.between(5, 12);
      // The primitive is the box around the whole part, and the added post raises that box to h +
      // up. The part may already hold something taller, which would raise it further, so the
      // heights in question are left undecided below: for up = 8, from h + 4.7 to h + 12.3.
      const tower = joined(([x, y, z]) => Math.min(w / 2 - Math.abs(x), d / 2 - Math.abs(y), z, h + up - z), () => -1e9); // biome-ignore format: one line
      const post = {
        id: `${id}q`,
        type: 'cylinder',
        op: 'join',
        radius: 2,
        height: h / 2 + up,
        at: [-6, -5, h / 2],
      };
      // Taller than the post of the block.
      const box: Depth = p => (p[2] > h + Math.min(up, 5) - 0.3 && p[2] < h + 12.3 ? 0 : tower(p));
      return made('replprim', box, post, { id, type: 'replprim', body: 'a', prim: 'box' });
    },
    () => {
      const rod = { id: `${id}q`, type: 'cylinder', op: 'new', radius: 5, height: 30, at: o };
      const keepTool = kind.next() < 0.5;
      const op = kind.pick<Op>(['join', 'cut', 'intersect']);
      const own = rodAt(o, 5, 30);
      // A tool that is kept still fills its own space next to the result. So a cut that keeps it
      // covers the same space as a join, and an intersection that keeps it covers just the rod.
      const solid = OPS[op](before, own);
      return made(`combine ${op}${keepTool ? ' and keep' : ''}`, keepTool ? joined(solid, own) : solid, rod, { id, type: 'combine', target: 'a', tool: `${id}q`, op, keepTool }); // biome-ignore format: one line
    },
    () => {
      const plane = planeFromNormal([-5, -5, size.between(3, h - 1)], kind.pick<Vec3>([[0, 0, 1], [0.2, 0.1, 1]])); // biome-ignore format: one line
      const own = area(kind, size);
      const [flip, depth] = [kind.next() < 0.3, size.between(1, 9)];
      const side = (p: Vec3) => {
        const [x, y, z] = toLocal3(plane, p);
        return { inside: own.depth([x, y], 0), up: flip ? -z : z };
      };
      // Within the outline, material is added down to depth below the plane, and everything above
      // the plane is cleared without an upper end. A flip swaps above and below for both.
      const fill: Depth = p => Math.min(side(p).inside, depth + side(p).up, -side(p).up);
      const clear: Depth = p => Math.min(side(p).inside, side(p).up);
      return made(`rest${flip ? ' flipped' : ''}`, without(joined(before, fill), clear), sketch(`${id}s`, plane, own.entities), { id, type: 'rest', sketch: `${id}s`, depth, flip }); // biome-ignore format: one line
    },
  ];
  return kind.pick(kinds)();
};

/** A round or bevel along the top, through which a hole was drilled, and that is taken away again. */
const takenBack: Maker = (kind, size, id, before, [w, , h]) => {
  const [s, share, y] = [size.between(1, 4), size.between(0.15, 0.45), size.between(-5, 0)];
  // Below half of s, while the drill is centred s / 2 in from the edge, so the hole breaks out
  // within the round or bevel and not beside it. With s = 4 and r = 1 it covers 1 to 3 of the 4.
  const r = share * s;
  const isRound = kind.next() < 0.5;
  const across = kind.next() < 0.5;
  const x = w / 2 - s / 2;
  // The inset from both faces to the middle of the new face, used to pick it. For s = 4 that is
  // about 1.17 on a round and 2 on a bevel.
  const off = isRound ? s * (1 - Math.SQRT1_2) : s / 2;
  // Upright, or level through the side.
  const drill: Depth = p => r - Math.hypot(p[1] - y, across ? p[2] - h + s / 2 : p[0] - x);
  const at: Vec3 = across ? [-60, y, h - s / 2] : [x, y, -60];
  // The face to remove is picked 4 along the edge from the hole's axis. The radius is at most 1.8,
  // so the point is on the face and not in the hole.
  const records = [
    { id: `${id}e`, type: isRound ? 'fillet' : 'chamfer', body: 'a', edges: [[w / 2, 0, h]], radius: s, distance: s },
    { id: `${id}d`, type: 'cylinder', op: 'cut', radius: r, height: 120, at, dir: across ? [1, 0, 0] : [0, 0, 1] },
    { id, type: 'removefaces', faces: [{ p: [w / 2 - off, y + 4, h - off] }] },
  ]; // biome-ignore format: records
  return { name: `${isRound ? 'round' : 'bevel'} taken back`, records, solid: without(before, drill) };
};

export const TRADES: Record<string, Maker> = { bent, lofted, meshed, onDatum, tidied, takenBack };
