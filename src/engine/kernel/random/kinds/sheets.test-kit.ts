// For tests: random surfaces of every kind, and where the wall on them has to be, told by their triangles alone.
import type { Dice } from '../../../../base/dice.test-kit';
import { add, cross, dist, dot, len, scale, segDist, sub, type Vec2, type Vec3 } from '../../../../base/vec';
import { Skin } from '../../occt/meshing/membership';
import { distanceTo, roughBounds, trianglesOf } from '../../occt';
import type { KernelShape, PlaneFrame } from '../../types';

interface Sheet {
  name: string;
  records: object[];
}

/**
 * Sketch coordinates on this plane are world x and y as they stand; only the height changes.
 */
const level = (z: number): PlaneFrame => ({ o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] });
/**
 * With the normal along -Y the sketch's y runs up world Z, so a profile drawn here can be turned
 * about Z, or can serve as a path that rises from the level sketches.
 */
const UPRIGHT: PlaneFrame = { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] };
/**
 * The spread comes last, so an entity that brings its own id keeps it; the others are numbered
 * from the sketch's id, and the first entity of sketch `k` is `k0`.
 */
const sketch = (id: string, plane: PlaneFrame, entities: object[]) => ({
  id,
  type: 'sketch',
  plane,
  constraints: [],
  entities: entities.map((e, i) => ({ id: `${id}${i}`, ...e })),
});
const line = (a: Vec2, b: Vec2) => ({ t: 'line', a, b });
/**
 * Dropping the first point shifts the index by one, so `pts[i]` is the point before `b`. Four
 * points give three lines; the chain closes only if the caller repeats the first point at the end.
 */
const chain = (pts: Vec2[]) => pts.slice(1).map((b, i) => line(pts[i], b));

/** A line that wanders to the right: straight with corners, smooth, or a line that goes over into an arc. */
function openCurve(d: Dice, from: Vec2): [string, object[]] {
  const pts: Vec2[] = [from];
  for (let n = d.whole(1, 3); n > 0; n--) {
    const [x, y] = pts.at(-1)!;
    // Each step goes at least 6 to the right, so a chain of lines cannot cross itself or turn back
    // towards the start.
    pts.push([x + d.between(6, 25), y + d.between(-15, 15)]);
  }
  // A spline with only two points would be a straight line, so that case falls through to the line
  // with an arc.
  const kind = d.pick(['corners', 'spline', 'arc'] as const);
  if (kind === 'corners') return [`${pts.length - 1} lines`, chain(pts)];
  if (kind === 'spline' && pts.length > 2) return ['a spline', [{ t: 'spline', pts }]];
  // The arc's centre lies `r` straight above the line's end and its first angle is -90 degrees, so
  // it starts exactly there and goes on in the line's direction. From [0, 0] with length 5 and r
  // 10, the centre is [5, 10] and the arc starts at [5, 0].
  const [r, length, turn] = [d.between(3, 20), d.between(5, 20), d.between(0.4, 2.6)];
  const [x, y] = [from[0] + length, from[1]];
  const arc = { t: 'arc', c: [x, y + r], r, a0: -Math.PI / 2, a1: turn - Math.PI / 2 };
  return ['a line and an arc', [line(from, [x, y]), arc]];
}

/**
 * Every outline goes round the origin. The patch below relies on this when it puts its hole there.
 */
function closedCurve(d: Dice): [string, object[]] {
  const [w, e] = [d.between(4, 25), d.between(4, 25)];
  const pts: Vec2[] = [[-w, -e], [w, -d.between(1, 25)], [d.between(2, 20), e], [-d.between(2, 20), e]]; // biome-ignore format: points
  return d.pick<[string, object[]]>([
    ['a circle', [{ t: 'circle', c: [0, 0], r: w }]],
    ['a rectangle', [{ t: 'rect', a: [-w, -e], b: [w, e] }]],
    ['an ellipse', [{ t: 'ellipse', c: [0, 0], rx: w, ry: e }]],
    ['four lines', chain([...pts, pts[0]])],
    ['a closed spline', [{ t: 'spline', pts, closed: true }]],
  ]);
}

/** A plain solid, some with a notch or rounded edges. */
export function randomPart(d: Dice): Sheet {
  const [w, e, h] = [d.between(8, 40), d.between(8, 40), d.between(5, 40)];
  const taper = d.pick([0, d.between(-20, 20)]);
  // The whole table is built before one row is picked, so the same number of dice is used up
  // whichever shape wins.
  const base = d.pick<[string, object[]]>([
      ['box', [{ type: 'box', w, d: e, h }]],
      ['cylinder', [{ type: 'cylinder', radius: w / 2, height: h }]],
      ['ball', [{ type: 'sphere', radius: w / 2 }]],
      ['ring', [{ type: 'torus', R: w, r: d.between(0.1, 0.8) * w }]],
      ['cone', [sketch('k', level(0), [{ t: 'circle', c: [0, 0], r: w / 2 }]), { type: 'extrude', sketch: 'k', distance: h, taper }]],
      ['wedge', [sketch('k', level(0), chain([[0, 0], [w, 0], [d.between(0, w), e], [0, 0]])), { type: 'extrude', sketch: 'k', distance: h, taper }]],
    ]); // biome-ignore format: a table
  const cut = { type: 'box', w: w / 2, d: 2 * e, h: d.between(3, h), at: [w / 2, 0, h / 2], op: 'cut' };
  // The smallest side is at least 5, so the upper limit is at least 1.5 and stays above the lower
  // one of 0.5. At 0.3 of the smallest side, two rounds on opposite edges still leave room between
  // them.
  const round = {
    type: 'fillet',
    radius: d.between(0.5, 0.3 * Math.min(w, e, h)),
    edges: { select: d.pick(['vertical', 'all', 'top']) },
  };
  // The notch comes before the rounding, so the edges that it makes are there to be selected too.
  const more = [...(d.next() < 0.25 ? [cut] : []), ...(d.next() < 0.4 ? [round] : [])];
  // Sketches keep their own id because the extrusion refers to it; only records without one are
  // numbered by their place.
  const records = [...base[1], ...more].map((f, i) => ({ id: `f${i}`, ...f }));
  return { name: `${base[0]} ${more.map(f => f.type)}`, records };
}

const KINDS: ((d: Dice) => Sheet)[] = [
  d => {
    const [name, entities] = d.next() < 0.5 ? closedCurve(d) : openCurve(d, [0, 0]);
    // The sign sends the surface to either side of the sketch plane.
    const distance = d.between(3, 40) * d.pick([1, -1]);
    return {
      name: `${name} drawn out`,
      records: [sketch('k', level(0), entities), { type: 'extrude', surface: true, sketch: 'k', distance }],
    };
  },
  d => {
    // One profile in five starts on the axis itself and so gives a pole; the others keep at least
    // 3 away. As the curve's points go only to the right, they do not step over the axis.
    const [name, entities] = openCurve(d, [d.next() < 0.2 ? 0 : d.between(3, 30), 0]);
    const angle = d.next() < 0.6 ? 360 : d.between(20, 340);
    return {
      name: `${name} turned by ${angle}`,
      records: [
        sketch('k', UPRIGHT, entities),
        { type: 'revolve', surface: true, sketch: 'k', axis: 'z', angle, profileChain: 'k0' },
      ],
    };
  },
  d => {
    // One draw settles open or closed, and one the kind, for all levels of a loft; only the sizes
    // differ from level to level.
    const closed = d.next() < 0.6;
    const kind = d.below(3);
    // This is a function so that each level draws its own sizes. The order 0 circle, 1 ellipse, 2
    // rectangle has to match the list of names below.
    const entities = () => {
      const [w, e] = [d.between(6, 25), d.between(6, 25)];
      if (!closed) return [{ t: 'spline', pts: [[-w, 0], [0, d.between(-8, 8)], [w, e / 3]] }]; // biome-ignore format: points
      return kind ? (kind > 1 ? [{ t: 'rect', a: [-w, -e], b: [w, e] }] : [{ t: 'ellipse', c: [0, 0], rx: w, ry: e }]) : [{ t: 'circle', c: [0, 0], r: w }]; // biome-ignore format: a choice
    };
    // The factor is drawn anew for each level: the first lies at 0, the second at 12 to 25, the
    // third at 24 to 50, the fourth at 36 to 75.
    const heights = Array.from({ length: d.whole(2, 4) }, (_, i) => i * d.between(12, 25));
    const ruled = d.next() < 0.3;
    return {
      name: `${ruled ? 'ruled ' : ''}loft of ${heights.length} ${closed ? ['circles', 'ellipses', 'rectangles'][kind] : 'splines'}`,
      records: [
        ...heights.map((z, i) => sketch(`k${i}`, level(z), entities())),
        { type: 'loft', surface: true, ruled, sketches: heights.map((_, i) => `k${i}`) },
      ],
    };
  },
  d => {
    // The path climbs from the origin to [0, length]. The arc's centre lies `r` to the left of
    // that point and its first angle is 0, so it goes on upwards without a kink.
    const [r, length, turn] = [d.between(8, 40), d.between(5, 30), d.between(0.3, 2.5)];
    const arc = { t: 'arc', c: [-r, length], r, a0: 0, a1: turn };
    // The outline reaches `size` towards the centre of the bend, and at 0.7 of the radius it stops
    // short of it. With r 10 the inner side still runs at a radius of 3 or more.
    const size = d.between(1, 0.7 * r);
    const [name, outline] = d.pick<[string, object[]]>([
      ['circle', [{ t: 'circle', c: [0, 0], r: size }]],
      ['ellipse', [{ t: 'ellipse', c: [0, 0], rx: size, ry: d.between(1, 12) }]],
      ['rectangle', [{ t: 'rect', a: [-size, -size], b: [size, d.between(1, 12)] }]],
      ['arc', [{ t: 'arc', c: [0, 0], r: size, a0: 0.2, a1: 2.5 }]],
    ]);
    return {
      name: `${name} led round a bend`,
      records: [
        sketch('p', UPRIGHT, [line([0, 0], [0, length]), arc]),
        sketch('k', level(0), outline),
        { type: 'sweep', surface: true, sketch: 'k', path: 'p' },
      ],
    };
  },
  d => {
    const { name, records } = randomPart(d);
    // The part's records are already numbered, and this one gets the next number in `randomSheet`:
    // after f0 and f1 it becomes f2.
    return { name: `${name} taken apart`, records: [...records, { type: 'unstitch' }] };
  },
  d => {
    // The first curve lies at height 0, whatever the dice say, and the second 8 to 30 above it.
    const ends = [0, 1].map(i =>
      sketch(`k${i}`, level(i * d.between(8, 30)), openCurve(d, [d.between(-9, 9), 0])[1]),
    );
    return { name: 'a ruled surface', records: [...ends, { type: 'ruled', sketch: 'k0', sketch2: 'k1' }] };
  },
  d => {
    // A straight strip through y = 0 and a curved one at a distance of about `e`, each drawn from
    // its own sketch. The second may start higher, so the two need not stand side by side.
    const [w, e] = [d.between(5, 25), d.between(5, 25)];
    const rims = [
      [{ t: 'line', a: [-w, 0], b: [w, 0] }],
      [{ t: 'spline', pts: [[-w, e], [0, e + d.between(-5, 5)], [w, e]] }],
    ]; // biome-ignore format: curves
    const strips = rims.flatMap((entities, i) => [
      sketch(`k${i}`, level(i * d.between(0, 30)), entities),
      { id: `r${i}`, type: 'extrude', surface: true, sketch: `k${i}`, distance: d.between(3, 9) },
    ]);
    return { name: 'two strips', records: strips };
  },
  d => {
    const [name, entities] = closedCurve(d);
    const hole = d.next() < 0.5 ? [{ t: 'circle', c: [0, 0], r: d.between(0.5, 2) }] : [];
    return {
      name: `${name} filled`,
      records: [sketch('k', level(0), [...entities, ...hole]), { type: 'patch', sketch: 'k' }],
    };
  },
];

/**
 * Ids already present win over the numbers given here, which keeps the references between sketches
 * and features intact.
 */
export function randomSheet(d: Dice): Sheet {
  const { name, records } = d.pick(KINDS)(d);
  return { name, records: records.map((f, i) => ({ id: `f${i}`, ...f })) };
}

// ---------- where its wall has to be

interface Foot {
  /**
   * Infinity as long as no triangle has been measured.
   */
  gap: number;
  /** How far in front of the surface, where the point stands square to it. */
  height?: number;
}

/**
 * The expected side of the comparison: triangles with unit normals, and their sides sorted into
 * rims and corners. It never asks the kernel about offsets or walls.
 */
class Surface {
  private readonly faces: { a: Vec3; b: Vec3; c: Vec3; n: Vec3 }[] = [];
  readonly skin: Skin;
  /** Where it ends, and where it has a corner. */
  private readonly rims: [Vec3, Vec3][] = [];
  private readonly corners: [Vec3, Vec3][] = [];

  constructor(shapes: readonly KernelShape[], fine: number) {
    const sides = new Map<string, { edge: [Vec3, Vec3]; n: Vec3 }[]>();
    // Faces and shapes are meshed apart, so shared points may differ in the last digits. Rounding
    // to 1e-4 makes them one key; a negative zero prints as 0 and does no harm.
    const key = (p: Vec3) => p.map(v => Math.round(v * 1e4)).join();
    const meshes = shapes.map(shape => trianglesOf(shape, fine, 0.1));
    const pos = meshes.flatMap(mesh => [...mesh.pos]);
    // Each mesh counts its points from 0, so its indices are moved on by the points before it.
    // After a mesh of 4 points (12 numbers), index 0 of the next becomes 4.
    let from = 0;
    const idx = meshes.flatMap(mesh => {
      const own = [...mesh.idx].map(i => i + from);
      from += mesh.pos.length / 3;
      return own;
    });
    this.skin = new Skin({ pos: Float64Array.from(pos), idx: Uint32Array.from(idx) });
    for (let i = 0; i < idx.length; i += 3) {
      const corners = [0, 1, 2].map(k => pos.slice(3 * idx[i + k], 3 * idx[i + k] + 3) as Vec3);
      const [a, b, c] = corners;
      const normal = cross(sub(b, a), sub(c, a));
      // A triangle without area has no direction to measure along, so it adds neither a face nor
      // sides.
      if (len(normal) < 1e-9) continue;
      const n = scale(normal, 1 / len(normal));
      this.faces.push({ a, b, c, n });
      corners.forEach((p, k) => {
        const q = corners[(k + 1) % 3];
        // Neighbours run along their common side in opposite directions; sorting the two keys lets
        // both find the same entry.
        const id = [key(p), key(q)].sort().join('|');
        sides.set(id, [...(sides.get(id) ?? []), { edge: [p, q], n }]);
      });
    }
    // A side with a single triangle is a rim. With two it is a corner if the normals are more than
    // about 26 degrees apart (cosine 0.9); a third triangle on the same side is not looked at.
    for (const [{ edge, n }, other] of sides.values())
      if (!other) this.rims.push(edge);
      else if (dot(n, other.n) < 0.9) this.corners.push(edge);
  }

  hasCorners(): boolean {
    return this.corners.length > 0;
  }

  isBeside(p: Vec3, kind: 'rims' | 'corners', reach: number): boolean {
    return this[kind].some(([a, b]) => segDist(p, a, b) < reach);
  }

  /** The nearest triangle, and whether the point is before any one within reach. */
  look(p: Vec3, low: number, high: number): { nearest: Foot; isBefore: boolean } {
    let nearest: Foot = { gap: Infinity };
    let isBefore = false;
    for (const { a, b, c, n } of this.faces) {
      const height = dot(sub(p, a), n);
      // The distance to a triangle's plane is never more than that to the triangle. A plane
      // farther off than the nearest gap so far, and outside the band, can change neither answer.
      if (Math.abs(height) > Math.max(nearest.gap, -low, high)) continue;
      const foot = sub(p, scale(n, height));
      // The foot lies over the triangle if it is on the inner side of all three sides; the small
      // tolerance counts a foot on a side as inside.
      const isOver = [[a, b], [b, c], [c, a]].every(([q, r]) => dot(cross(sub(r, q), sub(foot, q)), n) >= -1e-9); // biome-ignore format: sides
      if (isOver && height > low && height < high) isBefore = true;
      // Over the triangle the gap is the height itself, otherwise the way to the closest side. In
      // a tie, the branch below prefers the triangle that can give a height.
      const gap = isOver ? Math.abs(height) : Math.min(segDist(p, a, b), segDist(p, b, c), segDist(p, c, a));
      if (gap < nearest.gap - 1e-9) nearest = { gap, ...(isOver && { height }) };
      // Between triangles of a bent face a point may stand over neither.
      else if (isOver && gap < nearest.gap + 1e-9) nearest = { gap, height };
    }
    return { nearest, isBefore };
  }
}

/** Points that a wall should hold and does not, and the other way round. */
export interface Faults {
  missing: Vec3[];
  surplus: Vec3[];
}

/**
 * `low` and `high` are signed distances along the normals, between which the wall should fill the
 * space. Points are taken from the surface and moved off it, and only those with a clear answer
 * are judged, so an empty result means no contradiction among the samples, not a proof.
 */
export function faultsOf(
  d: Dice,
  sheets: readonly KernelShape[],
  [low, high]: [number, number],
  walls: readonly KernelShape[],
): Faults {
  const thick = high - low;
  // Two percent of the thickness, but not finer than 1/2000 of the size, or a thin wall on a large
  // sheet would need far too many triangles. Thickness 2 on size 100 gives 0.05 rather than 0.04.
  const fine = Math.max(0.02 * thick, 0.0005 * sizeOf(sheets));
  const surface = new Surface(sheets, fine);
  const made = walls.map(wall => new Skin(trianglesOf(wall, fine, 0.1)));
  const has = (p: Vec3) => made.some(skin => skin.has(p));
  const isUnsure = (p: Vec3) => made.some(skin => skin.isNear(p, 3 * fine));
  const faults: Faults = { missing: [], surplus: [] };
  const judge = (p: Vec3, wanted: boolean) => {
    // The triangles sort out nearly every point cheaply; only a contradiction well away from the
    // wall's skin goes on to the slower question to the kernel.
    if (has(p) === wanted || isUnsure(p)) return;
    // The triangles of a thin wall may lie a little off.
    if (walls.some(wall => distanceTo(wall, p) < 1e-9) !== wanted)
      faults[wanted ? 'missing' : 'surplus'].push(p);
  };
  const edge = 0.1 * thick;
  for (const { p: foot, n } of surface.skin.points(250)) {
    // Fractions of the thickness, with one point below the wall, three within and one above. For a
    // wall from 0 to 2 the heights are -1, 0.4, 1, 1.7 and 3.
    for (const t of [-0.5, 0.2, 0.5, 0.85, 1.5]) {
      const p = add(foot, scale(n, low + t * thick));
      const { nearest, isBefore } = surface.look(p, low - 3 * edge, high + 3 * edge);
      // Without a height the nearest spot is a triangle's border, which says nothing about the
      // wall. A foot close to a rim is left out too, as the wall ends there.
      if (nearest.height === undefined || surface.isBeside(sub(p, scale(n, nearest.height)), 'rims', edge))
        continue;
      // From corner to corner the rim of a wall leans a little.
      if (surface.hasCorners() && surface.isBeside(p, 'rims', 1.3 * thick)) continue;
      // The measured height decides, not `t`: where the surface folds back, another part of it may
      // be nearer than the one the point came from. Between the two clear cases, and near corners,
      // nothing is claimed.
      if (nearest.height > low + edge && nearest.height < high - edge) judge(p, true);
      else if (!isBefore && !surface.isBeside(p, 'corners', 5 * thick)) judge(p, false);
    }
    // Beside its rims there is nothing.
    const way = scale([d.between(-1, 1), d.between(-1, 1), d.between(-1, 1)], 2 * thick);
    const beside = add(foot, way);
    const { nearest, isBefore } = surface.look(beside, low - 3 * edge, high + 3 * edge);
    // The point is beyond the end of the surface only if its nearest spot is on a rim, that is, if
    // the gap and the distance to the rim agree. At thickness 2 the gap must also exceed 0.6.
    const isOut = !isBefore && nearest.gap > 3 * edge && surface.isBeside(beside, 'rims', nearest.gap + 1e-6);
    if (isOut && !surface.isBeside(beside, 'corners', 5 * thick)) judge(beside, false);
  }
  return faults;
}

/**
 * The longest diagonal among the boxes. For an empty list this is -Infinity, and the thickness
 * alone then sets the fineness.
 */
const sizeOf = (shapes: readonly KernelShape[]): number =>
  Math.max(...shapes.map(shape => dist(...roughBounds(shape))));
