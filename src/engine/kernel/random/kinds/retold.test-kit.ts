// For tests: ordinary parts, step by step, and the records of the same part elsewhere, turned, mirrored or in another size.
import type { Dice } from '../../../../base/dice.test-kit';
import { add, cross, m4Dir, m4Pt, type Mat4, norm, scale, type Vec2, type Vec3 } from '../../../../base/vec';
import { axisOfFace, edgesOf, facesOf, isFlatFace, lengthOf, normalAt, planeOfFace, pointOnEdge, roughBounds, surfacePoint, surfaceType } from '../../occt'; // biome-ignore format: one line
import { pointsWithin as nearlyWithin } from '../../occt/meshing/within';
import { planeFromNormal } from '../../planes';
import type { KernelShape, PlaneFrame } from '../../types';

/**
 * Where and how big the same part is told again. The matrix m holds the move, the turn and the
 * mirroring, and size is applied before it.
 */
export interface Telling {
  name: string;
  /** Without its size. */
  m: Mat4;
  /**
   * Multiplies every length, and every point before m is applied. With size 2 and an m that moves
   * by [5, 0, 0], the point [1, 0, 0] lands at [7, 0, 0].
   */
  size: number;
  /**
   * Must be true exactly when m mirrors. It is not worked out from m, and sketches, arcs and
   * revolve axes are put right by this flag alone.
   */
  isMirrored: boolean;
  isTurned: boolean;
}

/**
 * Keys whose plain numbers grow with size, whatever the type of the record. A number under another
 * key, such as an angle or the count n of a pattern, stays as it is, so a new kind of length has
 * to be listed here.
 */
const LENGTHS = new Set(['w', 'd', 'h', 'radius', 'height', 'R', 'r', 'distance', 'distance2', 'startOffset', 'diameter', 'depth', 'thickness', 'od', 'hd', 'fillet', 'pitch', 'length', 'width', 'clearance', 'minor', 'offset', 'gap']); // biome-ignore format: a list
const POINTS = new Set(['at', 'o', 'p', 'a', 'b', 'points', 'edges', 'faces', 'pivot']);
/**
 * Directions are turned by m but neither moved nor scaled. Here n means a vector; where n is a
 * count, it has been handled as a plain number before this set is asked.
 */
const WAYS = new Set(['dir', 'n', 'x', 'y']);
type Json = any;

/** Not off by the rounding of triangles. */
const pointsWithin = (face: KernelShape): Vec3[] => nearlyWithin(face).map(p => surfacePoint(face, p));

/**
 * Rewrites each record by the names of its keys, going down through nested objects and lists. The
 * given records are not changed, since every object is built anew.
 */
export function retold({ m, size, isMirrored }: Telling, records: object[]): object[] {
  const point = (p: Vec3): Vec3 => m4Pt(m, scale(p, size));
  // Sketch entities are flat, so m does not reach them; their plane carries it. A mirrored n and x
  // span a sketch whose y points the other way (a cross product changes sign in a mirror), so y is
  // negated here to bring the outline back to its place.
  const inSketch = (e: Json): Json => {
    const flat = (p: Vec2): Vec2 => [size * p[0], size * p[1] * (isMirrored ? -1 : 1)];
    const all = { ...e };
    for (const key of ['a', 'b', 'c', 'p']) if (e[key]) all[key] = flat(e[key]);
    if (e.pts) all.pts = e.pts.map(flat);
    if (e.r) all.r = size * e.r;
    // Flipping y turns an angle into its negative, and swapping the two ends keeps the arc running
    // from the smaller to the larger. A quarter from 0 to π/2 becomes one from -π/2 to 0.
    if (e.t === 'arc' && isMirrored) Object.assign(all, { a0: -e.a1, a1: -e.a0 });
    return all;
  };
  const value = (key: string, v: Json): Json => {
    // Has to come first: inside entities the keys a, b and p hold flat points, which the rules for
    // points in space would miss.
    if (key === 'entities') return v.map(inSketch);
    if (typeof v === 'number') return LENGTHS.has(key) ? v * size : v;
    // Three numbers are taken for one vector. Lists of vectors, such as points or edges, fail this
    // test and go on below, where each member is looked at again under the same key.
    if (Array.isArray(v) && typeof v[0] === 'number' && v.length === 3) {
      if (POINTS.has(key)) return point(v as Vec3);
      if (WAYS.has(key)) return m4Dir(m, v as Vec3);
      return v;
    }
    // The key is handed on to the members, so that edges: [[x, y, z], ...] is still known to hold
    // points.
    if (Array.isArray(v)) return v.map(one => value(key, one));
    // The check for v itself lets null through unchanged, as in a hole with cbore: null.
    if (v && typeof v === 'object') return record(v);
    return v;
  };
  const record = (f: Json): Json => {
    const all: Json = Object.fromEntries(Object.entries(f).map(([key, v]) => [key, value(key, v)]));
    // A mirror reverses the sense of a rotation, so the axis is turned round by swapping its ends.
    // For a full turn it makes no difference, but a 120 degree groove would otherwise sweep to the
    // wrong side. The axis must be given by two points, not by a name.
    if (isMirrored && f.type === 'revolve') all.axis = { a: all.axis.b, b: all.axis.a };
    return all;
  };
  return records.map(record);
}

/** Ways to say the same. Those that need the world's own directions come last. */
export interface Step {
  name: string;
  /**
   * Each way is a full list of records, and all ways of one step should leave the same solid.
   * Their order matters to whoever takes only the first.
   */
  ways: object[][];
  /** Boxes and rods joined or cut, which may come in any order among their like. */
  op?: 'join' | 'cut';
  /** A hole begins a hundredth above its face, and may cut so much off a wall that stands there. */
  slack?: number;
}

/**
 * Entities get the sketch's id and their index as their own id, unless they bring one along.
 */
const sketch = (id: string, plane: PlaneFrame, entities: object[]) => ({
  id,
  type: 'sketch',
  plane,
  constraints: [],
  entities: entities.map((e, i) => ({ id: `${id}${i}`, ...e })),
});
/**
 * The last point is joined to the first by the modulo, so the outline is closed and the first
 * point must not be repeated at the end.
 */
const lines = (pts: Vec2[]) => pts.map((a, i) => ({ t: 'line', a, b: pts[(i + 1) % pts.length] }));
const rectangle = (w: number, d: number): Vec2[] => [[-w / 2, -d / 2], [w / 2, -d / 2], [w / 2, d / 2], [-w / 2, d / 2]]; // biome-ignore format: points

type Op = 'join' | 'cut' | 'new';
/**
 * Makes the solid as a body of its own and then combines it with body 'a', which is why every
 * first step names its body 'a'. A first step has nothing to combine with and gets no such way.
 */
const apart = (id: string, op: Op, make: (op: Op) => object[]): object[][] =>
  op === 'new' ? [] : [[...make('new'), { id: `${id}c`, type: 'combine', target: 'a', tool: id, op }]];

/**
 * One block told in up to five ways. The origin of the plane is the middle of the base, w runs
 * along its x, d across it and h along n. The box record comes last because it carries no x: its
 * turn about n is left to the kernel.
 */
function block(id: string, op: Op, plane: PlaneFrame, [w, d, h]: Vec3): object[][] {
  const drawn = (o: Op) => [
    sketch(`${id}s`, plane, lines(rectangle(w, d))),
    { id, type: 'extrude', op: o, sketch: `${id}s`, distance: h },
  ];
  // The same block drawn on its far end and extruded backwards by -h, with a rect entity in place
  // of four lines.
  const top = { ...plane, o: add(plane.o, scale(plane.n, h)) };
  const down = [
    sketch(`${id}s`, top, [{ t: 'rect', a: [-w / 2, -d / 2], b: [w / 2, d / 2] }]),
    { id, type: 'extrude', op, sketch: `${id}s`, distance: -h },
  ];
  // A section through the middle of the height, with the block's n as its x. So the rectangle is h
  // by d, and the symmetric extrusion by w reaches w / 2 to both sides. The sketch's y may point
  // either way, because the rectangle is centred.
  const side: PlaneFrame = { o: add(plane.o, scale(plane.n, h / 2)), x: plane.n, n: plane.x };
  const across = [
    sketch(`${id}s`, side, lines(rectangle(h, d))),
    { id, type: 'extrude', op, sketch: `${id}s`, distance: w, symmetric: true },
  ];
  return [drawn(op), down, across, ...apart(id, op, drawn), [{ id, type: 'box', op, w, d, h, at: plane.o, dir: plane.n }]]; // biome-ignore format: one line
}

/**
 * The same cylinder as a primitive, as an extruded circle, as a revolved rectangle and, unless it
 * is the first solid, as a separate body combined afterwards.
 */
function rod(id: string, op: Op, plane: PlaneFrame, radius: number, height: number): object[][] {
  const made = (o: Op) => [{ id, type: 'cylinder', op: o, radius, height, at: plane.o, dir: plane.n }];
  const drawn = [
    sketch(`${id}s`, plane, [{ t: 'circle', c: [0, 0], r: radius }]),
    { id, type: 'extrude', op, sketch: `${id}s`, distance: height },
  ];
  // In the plane through the axis.
  const side: PlaneFrame = { o: plane.o, x: plane.x, n: scale(cross(plane.n, plane.x), -1) };
  // The n of the side plane is chosen so that the sketch's y runs along the rod's axis. The
  // rectangle from [0, 0] to [radius, height] therefore has one edge on the axis and sweeps out
  // the full rod.
  const turned = [
    sketch(`${id}s`, side, lines([[0, 0], [radius, 0], [radius, height], [0, height]])), // biome-ignore format: points
    { id, type: 'revolve', op, sketch: `${id}s`, axis: { a: plane.o, b: add(plane.o, scale(plane.n, 10)) }, angle: 360 }, // biome-ignore format: one line
  ];
  return [made(op), drawn, turned, ...apart(id, op, made)];
}

const UPRIGHT: Vec3[] = [[0, 0, 1], [0, 0, -1], [1, 0, 0], [-1, 0, 0], [0, 1, 0], [0, -1, 0]]; // biome-ignore format: directions

export function firstStep(d: Dice): Step {
  const plane = planeFromNormal([0, 0, 0], [0, 0, 1]);
  const [w, e, h] = [d.between(20, 50), d.between(20, 50), d.between(8, 30)];
  const kind = d.pick(['block', 'block', 'rod', 'L', 'turned', 'loft', 'rounded']);
  if (kind === 'block') return { name: kind, ways: block('a', 'new', plane, [w, e, h]) };
  if (kind === 'rod') return { name: kind, ways: rod('a', 'new', plane, w / 2, h) };
  const t = d.between(3, 9);
  const extruded = (entities: object[]) => [
    sketch('as', plane, entities),
    { id: 'a', type: 'extrude', op: 'new', sketch: 'as', distance: h },
  ];
  if (kind === 'L') {
    // With n along -y and x along x, the sketch's y is the world's z. The extrusion by -e then
    // runs from y = 0 to y = e, just where the two blocks of the second way stand.
    const side: PlaneFrame = { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] };
    const pts: Vec2[] = [[0, 0], [w, 0], [w, t], [t, t], [t, h], [0, h]]; // biome-ignore format: points
    return {
      name: kind,
      ways: [
        [sketch('as', side, lines(pts)), { id: 'a', type: 'extrude', op: 'new', sketch: 'as', distance: -e }],
        [
          ...block('a', 'new', planeFromNormal([w / 2, e / 2, 0], [0, 0, 1]), [w, e, t])[0],
          ...block('a2', 'join', planeFromNormal([t / 2, e / 2, 0], [0, 0, 1]), [t, e, h])[0],
        ],
      ],
    };
  }
  if (kind === 'turned') {
    // The bore r0 is at most 4 and both outer radii are at least 5, so the profile cannot cross
    // itself.
    const [r0, r1, r2] = [d.between(0, 4), d.between(8, 20), d.between(5, 16)];
    const pts: Vec2[] = [[r0, 0], [r1, 0], [r1, h / 2], [r2, h / 2], [r2, h], [r0, h]]; // biome-ignore format: points
    const side: PlaneFrame = { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] };
    // Two nearly equal radii would leave a step too thin to be a sound test, so everything is
    // rolled again.
    if (Math.abs(r1 - r2) < 0.01) return firstStep(d);
    const way = (x: Vec3, n: Vec3) => [
      sketch('as', { ...side, x, n }, lines(pts)),
      {
        id: 'a',
        type: 'revolve',
        op: 'new',
        sketch: 'as',
        axis: { a: [0, 0, 0], b: [0, 0, 10] },
        angle: 360,
      },
    ];
    const up = planeFromNormal([0, 0, 0], [0, 0, 1]);
    // The same solid from rods. With r0 2, r1 10, r2 6 and h 20 it is a disc of radius 10 up to z
    // = 10, one of radius 6 from there to 20, and a bore of radius 2 through both. With r0 zero
    // there is no bore to cut.
    const piled = [
      ...rod('a', 'new', up, r1, h / 2)[0],
      ...rod('a2', 'join', { ...up, o: [0, 0, h / 2] }, r2, h / 2)[0],
      ...(r0 ? rod('a3', 'cut', up, r0, h)[0] : []),
    ];
    return { name: kind, ways: [way([1, 0, 0], [0, -1, 0]), piled] };
  }
  if (kind === 'loft') {
    const top = d.between(0.4, 1.2);
    const isRound = d.next() < 0.5;
    // Level n lies at height n * h, and s scales its outline: level 0 has full size, level 1
    // between 0.4 and 1.2 of it.
    const level = (n: number, s: number) =>
      sketch(`as${n}`, { ...plane, o: [0, 0, n * h] }, isRound ? [{ t: 'circle', c: [0, 0], r: (s * w) / 2 }] : lines(rectangle(s * w, s * e))); // biome-ignore format: one line
    const levels = [level(0, 1), level(1, top)];
    // Between only two similar outlines a smooth loft and a ruled one are the same, so they can be
    // held against each other.
    const ways = [[...levels, { id: 'a', type: 'loft', op: 'new', sketches: ['as0', 'as1'] }], [...levels, { id: 'a', type: 'loft', op: 'new', sketches: ['as0', 'as1'], ruled: true }]]; // biome-ignore format: one line
    return { name: isRound ? 'round loft' : 'loft', ways };
  }
  const r = d.between(1, 8);
  // The upright edges are named by their middles, the four corners of the rectangle at half
  // height. The radius stays below 8 and half the shorter side is at least 10, so neighbouring
  // roundings never meet.
  const rounded = [
    ...block('a', 'new', plane, [w, e, h])[0],
    { id: 'ar', type: 'fillet', edges: rectangle(w, e).map(([x, y]) => [x, y, h / 2]), radius: r },
  ];
  const [x, y] = [w / 2, e / 2];
  // The start is counted in quarter turns: 3 gives the arc from 3π/2 to 2π, which rounds the
  // corner at +x and -y.
  const arc = (cx: number, cy: number, a0: number) => ({ t: 'arc', c: [cx, cy], r, a0: (a0 * Math.PI) / 2, a1: ((a0 + 1) * Math.PI) / 2 }); // biome-ignore format: one line
  const line = (a: Vec2, b: Vec2) => ({ t: 'line', a, b });
  const outline = [
    line([-x + r, -y], [x - r, -y]), arc(x - r, -y + r, 3), line([x, -y + r], [x, y - r]), arc(x - r, y - r, 0),
    line([x - r, y], [-x + r, y]), arc(-x + r, y - r, 1), line([-x, y - r], [-x, -y + r]), arc(-x + r, -y + r, 2),
  ]; // biome-ignore format: an outline
  return { name: kind, ways: [rounded, extruded(outline)] };
}

/** Without what the kernel adds for its tolerance. */
const boxOf = (shape: KernelShape) =>
  roughBounds(shape).map(p => p.map(v => Math.round(v * 1e5) / 1e5) as Vec3);

/** A place on the part: often where others begin and end. */
function placeOn(d: Dice, shape: KernelShape): Vec3 {
  const [low, high] = boxOf(shape);
  // Each coordinate is chosen by itself: three of the five choices are the low end, the high end
  // or the middle of the bounds, so walls often fall together. The place lies within the bounds,
  // but not necessarily in the solid.
  return low.map((v, i) => d.pick([v, high[i], (v + high[i]) / 2, d.between(v, high[i]), d.between(v, high[i])])) as Vec3; // biome-ignore format: one line
}

/**
 * Adds one step to the given shape. Undefined means that the shape or the dice offered no fitting
 * place, and the caller has to cope with it. The id must be new among the records, also as a
 * beginning for ids such as id + 's'.
 */
type Maker = (d: Dice, shape: KernelShape, id: string) => Step | undefined;

/**
 * A point within a random flat face, with the normal of that face. With isUp only faces looking up
 * count; 0.99 allows a tilt of about 8 degrees. It gives undefined if there is no such face or no
 * point was found in it.
 */
const flatSpot = (d: Dice, shape: KernelShape, isUp?: boolean) => {
  const face = d.pick(facesOf(shape).filter(f => isFlatFace(f) && (!isUp || planeOfFace(f).n[2] > 0.99)));
  const [p] = face ? pointsWithin(face) : [];
  return p && { p, n: planeOfFace(face).n, face };
};

/**
 * Blocks and rods along the world's axes. Only this maker sets op, which marks steps that may
 * change places with their like.
 */
const solids: Maker = (d, shape, id) => {
  const op = d.pick<'join' | 'cut'>(['join', 'cut']);
  const plane = planeFromNormal(placeOn(d, shape), d.pick(UPRIGHT));
  const [w, e, h] = [d.between(3, 20), d.between(3, 20), d.between(3, 30)];
  if (d.next() < 0.5) return { name: `block ${op}`, op, ways: block(id, op, plane, [w, e, h]) };
  return { name: `rod ${op}`, op, ways: rod(id, op, plane, w / 2, h) };
};

const hole: Maker = (d, shape, id) => {
  const spot = flatSpot(d, shape);
  if (!spot) return undefined;
  const { p, n } = spot;
  const diameter = d.between(1.5, 8);
  const depth = d.between(2, 20);
  const kind = d.pick(['plain', 'plain', 'cbore', 'csink', 'angle']);
  const record = {
    id,
    type: 'hole',
    points: [p],
    n,
    diameter,
    depth,
    drillpoint: kind === 'angle' ? 'angle' : 'flat',
    cbore: kind === 'cbore' ? { d: diameter + 2, depth: depth / 3 } : null,
    csink: kind === 'csink' ? { d: diameter + 2, angle: 90 } : null,
  };
  // The normal of the face points out of the solid, so a rod that is to stand for the hole has to
  // grow the opposite way.
  const into = planeFromNormal(p, scale(n, -1));
  const ways: object[][] = [[record]];
  // Only the plain and the cbore hole can be retold by rods. The two with a conical part keep the
  // hole record as their single way.
  if (kind === 'plain') ways.push(rod(id, 'cut', into, diameter / 2, depth)[0]);
  if (kind === 'cbore') ways.push([...rod(id, 'cut', into, diameter / 2, depth)[0], ...rod(`${id}b`, 'cut', into, diameter / 2 + 1, depth / 3)[0]]); // biome-ignore format: one line
  return { name: `${kind} hole`, ways, slack: 0.011 * Math.PI * (diameter / 2 + 1) ** 2 };
};

const holes: Maker = (d, shape, id) => {
  const spot = flatSpot(d, shape, true);
  if (!spot) return undefined;
  const [low, high] = boxOf(shape);
  const o: Vec3 = [(low[0] + high[0]) / 2, (low[1] + high[1]) / 2, 0];
  const n = d.whole(2, 6);
  const axis = { a: o, b: add(o, [0, 0, 10]) };
  const one = { id, type: 'hole', points: [spot.p], n: spot.n, diameter: d.between(1, 4), depth: d.between(2, 30), drillpoint: 'flat' }; // biome-ignore format: one line
  const points = Array.from({ length: n }, (_, i) => {
    // Turns the first spot about the middle of the bounds by i parts of a full circle. With n = 4
    // and i = 1, an offset of [3, 1] becomes [-1, 3]. For i = 0 the spot itself comes out, as the
    // pattern also keeps its first hole.
    const [c, s] = [Math.cos((2 * Math.PI * i) / n), Math.sin((2 * Math.PI * i) / n)];
    const [x, y] = [spot.p[0] - o[0], spot.p[1] - o[1]];
    return [o[0] + c * x - s * y, o[1] + s * x + c * y, spot.p[2]];
  });
  return {
    name: 'ring of holes',
    slack: (0.011 * n * Math.PI * one.diameter ** 2) / 4,
    ways: [
      [one, { id: `${id}p`, type: 'cpattern', feature: id, axis, n, angle: 360 }],
      points.flatMap((p, i) => rod(`${id}${i}`, 'cut', planeFromNormal(p as Vec3, [0, 0, -1]), one.diameter / 2, one.depth)[0]), // biome-ignore format: one line
    ],
  };
};

const boss: Maker = (d, shape, id) => {
  const spot = flatSpot(d, shape);
  if (!spot) return undefined;
  // The inner diameter hd is a share of od between 0.3 and 0.7, so some wall is always left.
  const [od, height] = [d.between(3, 9), d.between(2, 14)];
  return {
    name: 'boss',
    ways: [[{ id, type: 'boss', p: spot.p, n: spot.n, height, od, hd: d.between(0.3, 0.7) * od }]],
  };
};

const rib: Maker = (d, shape, id) => {
  const [a, b] = [placeOn(d, shape), placeOn(d, shape)];
  // Only the distance seen from above counts, because the sketch is level and drops the height of
  // b. Two places closer than 3 would make hardly any rib.
  if (Math.hypot(a[0] - b[0], a[1] - b[1]) < 3) return undefined;
  const plane = planeFromNormal([0, 0, a[2]], [0, 0, 1]);
  const [thickness, depth] = [d.between(1, 4), d.between(3, 14)];
  return {
    name: 'rib',
    ways: [
      [
        sketch(`${id}s`, plane, [{ t: 'line', a: [a[0], a[1]], b: [b[0], b[1]] }]),
        { id, type: 'rib', sketch: `${id}s`, thickness, depth },
      ],
    ],
  };
};

const edges: Maker = (d, shape, id) => {
  // Very short edges are left out of the single picks, but may still come in when a whole face is
  // taken.
  const own = [...edgesOf(shape)].filter(edge => lengthOf(edge) > 0.5);
  const size = d.between(0.3, 3);
  const face = d.pick(facesOf(shape));
  const picked =
    d.next() < 0.4 ? [...edgesOf(face)] : Array.from({ length: d.whole(1, 3) }, () => d.pick(own));
  // The same edge can be picked more than once, so doubles are dropped before each edge is named
  // by its middle point.
  const points = [...new Set(picked)].map(edge => pointOnEdge(edge, 0.5));
  if (d.next() < 0.6)
    return { name: `fillet ${size}`, ways: [[{ id, type: 'fillet', edges: points, radius: size }]] };
  return { name: `chamfer ${size}`, ways: [[{ id, type: 'chamfer', edges: points, distance: size }]] };
};

const shell: Maker = (d, shape, id) => {
  const spot = flatSpot(d, shape);
  if (!spot) return undefined;
  const direction = d.pick(['inside', 'inside', 'inside', 'outside']);
  return { name: `shell ${direction}`, ways: [[{ id, type: 'shell', thickness: d.between(0.6, 3), faces: [spot.p], direction }]] }; // biome-ignore format: one line
};

const draft: Maker = (d, shape, id) => {
  // Only upright flat faces can lean against the level plane at the bottom of the part.
  const sides = facesOf(shape).filter(f => isFlatFace(f) && Math.abs(planeOfFace(f).n[2]) < 1e-6);
  // Both picks may hit the same face, which the set then keeps once, and a part without upright
  // flat sides ends in an empty list.
  const faces = [...new Set([d.pick(sides), d.pick(sides)])].flatMap(f => (f ? pointsWithin(f) : []));
  if (!faces.length) return undefined;
  const [low] = boxOf(shape);
  const plane = { o: [0, 0, low[2]], x: [1, 0, 0], n: [0, 0, 1] };
  return { name: 'draft', ways: [[{ id, type: 'draft', faces, angle: d.between(1, 8), plane }]] };
};

const mirror: Maker = (d, shape, id) => {
  const [low, high] = boxOf(shape);
  const n = d.pick<Vec3>([[1, 0, 0], [0, 1, 0], [0, 0, 1], [1, 1, 0]]); // biome-ignore format: directions
  const o = d.pick([low, high, placeOn(d, shape)]);
  return {
    name: 'mirror',
    ways: [[{ id, type: 'mirror', body: 'a', plane: { o, n: norm(n) }, join: true }]],
  };
};

const push: Maker = (d, shape, id) => {
  // Faces other than flat ones and cylinders are not offered for moving.
  const face = d.pick(facesOf(shape).filter(f => isFlatFace(f) || surfaceType(f) === 'CYLINDRE'));
  const [p] = face ? pointsWithin(face) : [];
  if (!p) return undefined;
  return { name: 'offset face', ways: [[{ id, type: 'offsetface', faces: [p], distance: d.between(0.5, 4) * d.pick([1, -1]) }]] }; // biome-ignore format: one line
};

const groove: Maker = (d, shape, id) => {
  const face = d.pick(facesOf(shape).filter(f => surfaceType(f) === 'CYLINDRE'));
  const [p] = face ? pointsWithin(face) : [];
  if (!p) return undefined;
  const { o, d: axis, r } = axisOfFace(face)!;
  const out = normalAt(face, p);
  // How far along the axis the point lies. Going that far from o gives foot, the point of the axis
  // nearest to p.
  const along = (p[0] - o[0]) * axis[0] + (p[1] - o[1]) * axis[1] + (p[2] - o[2]) * axis[2];
  const foot = add(o, scale(axis, along));
  const x = norm([p[0] - foot[0], p[1] - foot[1], p[2] - foot[2]]);
  // On a true cylinder the normal runs along the radius. The absolute value lets both shafts and
  // bores pass, whose normals point out from the axis or in towards it.
  if (Math.abs(out[0] * x[0] + out[1] * x[1] + out[2] * x[2]) < 0.99) return undefined;
  // This n makes the sketch's y run along the axis and its x outwards, so [r, 0] is a point on the
  // cylinder's wall and the section is centred on it.
  const plane: PlaneFrame = { o: foot, x, n: cross(x, axis) };
  const t = d.between(0.3, 2);
  const isRound = d.next() < 0.5;
  const entities = isRound ? [{ t: 'circle', c: [r, 0], r: t }] : lines([[r - t, -t], [r + t, -t], [r + t, t], [r - t, t]]); // biome-ignore format: points
  if (r <= t) return undefined;
  // One groove in three goes only part of the way round, where the sense of the axis shows.
  const angle = d.pick([360, 360, 120]);
  return {
    name: `${isRound ? 'round' : 'square'} groove ${angle}`,
    ways: [[sketch(`${id}s`, plane, entities), { id, type: 'revolve', op: d.pick(['cut', 'cut', 'join']), sketch: `${id}s`, axis: { a: foot, b: add(foot, scale(axis, 10)) }, angle }]], // biome-ignore format: one line
  };
};

/**
 * Repeated entries are weights: 4 of the 16 are blocks and rods, 3 are fillets or chamfers.
 */
const MAKERS: Maker[] = [solids, solids, solids, solids, hole, holes, boss, rib, edges, edges, edges, shell, draft, mirror, push, groove]; // biome-ignore format: a list
export const nextStep: Maker = (d, shape, id) => d.pick(MAKERS)(d, shape, id);
