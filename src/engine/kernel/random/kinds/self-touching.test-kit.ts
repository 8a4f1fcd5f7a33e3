// Solids whose own walls just touch, in a point or along a line: pits exactly as deep as their plate is thick, bores that
// come to a side from within, and balls, bars and cones held so that they stand on a wall. Then they are changed where
// they touch, beside it or far from it.
import type { Dice } from '../../../../base/dice.test-kit';
import {
  add,
  cross,
  dist,
  dot,
  m4Mirror,
  m4Pt,
  norm,
  scale,
  squareTo,
  sub,
  type Vec2,
  type Vec3,
} from '../../../../base/vec';
import { planeFromNormal, toLocal3, toWorld } from '../../planes';
import { trianglesOf } from '../../occt';
import { Skin } from '../../occt/meshing/membership';
import type { PlaneFrame } from '../../types';
import { type Depth, NEAR, joined, placed, shared, wallBehind, without } from '../judges/depths.test-kit';
import { depthIn, type Plan, type Step, sketch } from './vessels.test-kit';

/**
 * Places and sizes are mostly multiples of this, so that walls meet exactly and not just nearly.
 */
const GRID = 4;
const [X, Y, Z]: Vec3[] = [[1, 0, 0], [0, 1, 0], [0, 0, 1]]; // biome-ignore format: a table

interface Part {
  /**
   * The records build the body in the kernel, and solid says what should come out. Both must
   * describe the same body, or a correct result would be judged wrong.
   */
  records: object[];
  /**
   * Positive inside, zero on the wall and negative outside, in the world's units.
   */
  solid: Depth;
}
type Op = 'new' | 'join' | 'cut' | 'intersect';

/** Makers of solids by places and sizes, in units of `k`, in a frame that may stand askew in the world. */
function makersIn(frame: PlaneFrame, k: number) {
  // Places are scaled by k and then put into the world. Directions in way are only turned, so a
  // unit vector stays one.
  const world = (p: Vec3) => toWorld(frame, scale(p, k));
  const way = (d: Vec3) => sub(toWorld(frame, d), frame.o);
  // Takes a depth written in the frame's units to the world: the point is brought back and divided
  // by k, and the depth found there is multiplied by k. At k = 2.54, one unit below a wall counts
  // as 2.54.
  const by =
    (depth: Depth): Depth =>
    p =>
      k * depth(scale(toLocal3(frame, p), 1 / k));
  const drawn = (id: string, plane: PlaneFrame, pts: Vec2[]) =>
    sketch(id, plane, outlined(pts.map(([x, y]): Vec2 => [k * x, k * y])));
  // The distance of p from the line through at along d, and how far along it p lies. It holds only
  // for a d of length one.
  const along = (at: Vec3, d: Vec3, p: Vec3): Vec2 => {
    const t = dot(sub(p, at), d);
    return [dist(p, [0, 1, 2].map(i => at[i] + t * d[i]) as Vec3), t];
  };
  return {
    world,
    way,
    box: (id: string, op: Op, low: Vec3, high: Vec3): Part => {
      const [w, d, h] = sub(high, low);
      // The box record wants the middle of its base, not a corner.
      const at = world([low[0] + w / 2, low[1] + d / 2, low[2]]);
      return {
        records: [{ id, type: 'box', op, w: k * w, d: k * d, h: k * h, at, dir: frame.n }],
        solid: by(p => Math.min(...p.flatMap((v, i) => [v - low[i], high[i] - v]))),
      };
    },
    // Radius less distance from the centre is the true depth everywhere, inside and out.
    ball: (id: string, op: Op, c: Vec3, radius: number): Part => ({
      records: [{ id, type: 'sphere', op, at: world(c), radius: k * radius }],
      solid: by(p => radius - dist(p, c)),
    }),
    rod: (id: string, op: Op, at: Vec3, d: Vec3, radius: number, height: number): Part => ({
      records: [
        { id, type: 'cylinder', op, at: world(at), dir: way(d), radius: k * radius, height: k * height },
      ],
      solid: by(p => {
        const [r, t] = along(at, d, p);
        return Math.min(radius - r, t, height - t);
      }),
    }),
    ring: (id: string, op: Op, at: Vec3, d: Vec3, R: number, r: number): Part => ({
      records: [{ id, type: 'torus', op, at: world(at), dir: way(d), R: k * R, r: k * r }],
      solid: by(p => {
        // Seen in a section through the axis, the ring is a circle of radius r around the point R
        // away from the axis.
        const [q, t] = along(at, d, p);
        return r - Math.hypot(q - R, t);
      }),
    }),
    /** `tip` lies `height` along `d`, from the middle of the round base. */
    cone: (id: string, op: Op, tip: Vec3, d: Vec3, radius: number, height: number): Part => {
      // The callers give the tip, since that is what touches, but the sketch starts at the middle
      // of the base.
      const base = sub(tip, scale(d, height));
      const x = squareTo(way(d));
      // This n makes the sketch's y run along d, which is why the revolve can name its axis 'y'.
      const plane = { o: world(base), x, n: cross(x, way(d)) };
      const pts: Vec2[] = [[0, 0], [radius, 0], [0, height]]; // biome-ignore format: points
      return {
        records: [
          drawn(`${id}s`, plane, pts),
          { id, type: 'revolve', op, sketch: `${id}s`, axis: 'y', angle: 360 },
        ],
        solid: by(p => {
          // The space left to the slanted side is measured across the axis and then shortened to
          // the right angle. With radius 3 and height 4, the middle of the base is 3 * 4 / 5 = 2.4
          // from the slope. Beyond the tip the value turns negative by itself, so no upper limit
          // is needed.
          const [r, t] = along(base, d, p);
          return Math.min(t, ((radius * (1 - t / height) - r) * height) / Math.hypot(radius, height));
        }),
      };
    },
    /** A hole from the top whose tip is `deep` below it. */
    drill: (id: string, at: Vec3, r: number, deep: number): Part => {
      const slope = Math.tan((59 * Math.PI) / 180);
      // The record's depth is the straight part only, so the length of the cone is taken off to
      // bring the tip to exactly deep. For r = 2 and deep = 8 the cone is about 1.2 long and about
      // 6.8 remains.
      const depth = deep - r / slope;
      return {
        records: [
          {
            id,
            type: 'hole',
            points: [world(at)],
            n: frame.n,
            diameter: 2 * k * r,
            depth: k * depth,
            drillpoint: 'angle',
          },
        ],
        solid: by(([x, y, z]) => {
          // The cone's width grows by slope with the height above the tip. Nothing bounds the hole
          // upwards, so at must lie on the top of the solid.
          const aside = Math.hypot(x - at[0], y - at[1]);
          return Math.min(r - aside, (z - at[2] + deep) * slope - aside);
        }),
      };
    },
    /** An outline across the frame's y, `length` deep from `y` on. */
    bar: (id: string, op: Op, pts: Vec2[], y: number, length: number): Part => ({
      records: [
        drawn(`${id}s`, { o: world([0, y + length, 0]), x: way(X), n: way([0, -1, 0]) }, pts),
        { id, type: 'extrude', op, sketch: `${id}s`, distance: k * length },
      ],
      solid: by(([px, py, pz]) => Math.min(depthIn(pts, [px, pz]), py - y, y + length - py)),
    }),
  };
}
type Makers = ReturnType<typeof makersIn>;

const outlined = (pts: Vec2[]) => pts.map((a, i) => ({ t: 'line', a, b: pts[(i + 1) % pts.length] }));

/** A change that leaves the solid touching itself in `at`. */
interface Touch {
  name: string;
  /**
   * Applied in this order, each with its own op, to both the records and the wanted depth.
   */
  parts: [Op, Part][];
  /**
   * In the frame's own units, before k. The later changes aim at this place.
   */
  at: Vec3;
}

/**
 * Half the width of the square plate, or the radius of the round one.
 */
const HALF = 4 * GRID;

function touchIn(d: Dice, id: string, make: Makers, h: number): Touch {
  // The touching place lies on the grid near the middle of the plate, one step to either side at
  // most.
  const [x, y] = [GRID * d.whole(-1, 1), GRID * d.whole(-1, 1)];
  // A ball of radius r with its centre at height r just reaches z = 0, whatever r is. With r = h /
  // 2 it stays within the plate and touches the top as well.
  const r = d.pick([h / 2, h, h, 1.5 * h]);
  const top = h + GRID;
  // Begins 1 below the plate's top, so it is firmly joined. It holds the balls, rods and cones
  // that touch the plate itself only in a point or a line.
  const post = make.box(`${id}p`, 'join', [x + 6, -6, h - 1], [x + 14, 6, h + 14]);
  // Functions, so that only the chosen entry rolls its dice. The numbers are set to meet exactly:
  // the two bores have their middles 4 to the left and 2 to the right of x and radii of 4 and 2,
  // so both walls pass through x.
  const touches: (() => Touch)[] = [
    () => ({ name: 'ball pit', parts: [['cut', make.ball(id, 'cut', [x, y, r], r)]], at: [x, y, 0] }),
    () => ({
      name: 'cone pit',
      parts: [['cut', make.cone(id, 'cut', [x, y, 0], [0, 0, -1], d.pick([4, 8]), d.pick([h, top]))]],
      at: [x, y, 0],
    }),
    () => ({
      name: 'groove',
      parts: [['cut', make.bar(id, 'cut', [[x, 0], [x + 4, top], [x - 4, top]], y - 4, 8)]],
      at: [x, y, 0],
    }),
    () => {
      // The middle of the bore lies one radius above the bottom, so its wall meets z = 0 along a
      // line. At h / 2 it meets the top too.
      const radius = d.pick([h / 4, h / 2, h]);
      return {
        name: 'lying bore',
        parts: [['cut', make.rod(id, 'cut', [x, d.pick([-20, -8]), radius], Y, radius, d.pick([16, 40]))]],
        at: [x, y, 0],
      };
    },
    () => {
      // The bore's middle is 4 inside the flat side and its radius is 4, so it comes to the side
      // without opening it. From -1 it goes right through, from h / 2 it has a floor. The place at
      // h - 1 lies on the touching line in both cases.
      const z = d.pick([-1, h / 2]);
      return { name: 'bore at the side', parts: [['cut', make.rod(id, 'cut', [HALF - 4, y, z], Z, 4, 40)]], at: [HALF, y, h - 1] };
    },
    () => ({
      name: 'two bores',
      parts: [
        ['cut', make.rod(`${id}a`, 'cut', [x - 4, y, -1], Z, 4, 40)],
        ['cut', make.rod(id, 'cut', [x + 2, y, d.pick([-1, h / 2])], Z, 2, 40)],
      ],
      at: [x, y, h - 1],
    }),
    () => ({
      name: 'bore at a pocket',
      parts: [
        ['cut', make.box(`${id}a`, 'cut', [x - 8, y - 4, h / 2], [x, y + 4, 40])],
        ['cut', make.rod(id, 'cut', [x + 4, y, d.pick([-1, h / 4, h / 2])], Z, 4, 40)],
      ],
      at: [x, y, h - 1],
    }),
    () => {
      // The two pockets share nothing but the upright line at [x, y].
      const z = d.pick([-1, h / 2]);
      return {
        name: 'pockets corner to corner',
        parts: [
          ['cut', make.box(`${id}a`, 'cut', [x - 6, y - 6, h / 2], [x, y, 40])],
          ['cut', make.box(id, 'cut', [x, y, z], [x + 4, y + 4, 40])],
        ],
        at: [x, y, d.pick([h / 2, h - 1])],
      };
    },
    () => ({ name: 'drilled hole', parts: [['cut', make.drill(id, [x, y, h], d.pick([2, 3]), h)]], at: [x, y, 0] }),
    () => ({ name: 'lying ring', parts: [['cut', make.ring(id, 'cut', [0, 0, h / 2], Z, 8, h / 2)]], at: [8, 0, 0] }),
    () => ({ name: 'standing ring', parts: [['cut', make.ring(id, 'cut', [x, y, 10], Y, 8, 2)]], at: [x, y, 0] }),
    () => ({
      name: 'two pits',
      parts: [
        ['cut', make.ball(`${id}a`, 'cut', [x, y, h], h / 2)],
        ['cut', d.pick([() => make.ball(id, 'cut', [x, y, 0], h / 2), () => make.cone(id, 'cut', [x, y, h / 2], Z, 4, h / 2)])()],
      ],
      at: [x, y, h / 2],
    }),
    () => ({
      name: 'held ball',
      parts: [['join', post], ['join', make.ball(id, 'join', [x + 4, 0, h + 4], 4)]],
      at: [x + 4, 0, h],
    }),
    () => ({
      name: 'held rod',
      parts: [['join', post], ['join', make.rod(id, 'join', [x - 8, 0, h + 3], X, 3, 16)]],
      at: [x, 0, h],
    }),
    () => ({
      name: 'held cone',
      parts: [['join', post], ['join', make.cone(id, 'join', [x, 0, h], [0, 0, -1], 8, 8)]],
      at: [x, 0, h],
    }),
    () => ({
      name: 'held edge',
      parts: [['join', post], ['join', make.bar(id, 'join', [[x, h], [x + 8, h + 8], [x, h + 8]], -4, 8)]],
      at: [x, 0, h],
    }),
  ]; // biome-ignore format: a table
  return d.pick(touches)();
}

/**
 * The depths answer to the same ops as the records. A new body counts as joined to what is there.
 */
const OPS = { new: joined, join: joined, cut: without, intersect: shared };

/** A solid whose wall, edge or corner runs through a place, or passes beside it. */
function lateTool(d: Dice, id: string, op: Op, make: Makers, touch: Vec3): { name: string; part: Part } {
  // Three times in five the tool meets the touching place exactly, otherwise it is shifted by 1 or
  // 4 along one axis.
  const off = d.pick([0, 0, 0, 1, GRID]);
  const side = d.below(3);
  const at = touch.map((v, i) => (i === side ? v + off : v)) as Vec3;
  const size = d.pick([3, 6, 20]);
  const axis = d.pick([X, Y, Z, scale(Z, -1)]);
  const before = (t: number) => sub(at, scale(axis, t));
  const kinds: Record<string, () => Part> = {
    block: () => {
      // A span that starts or ends at 0 puts a wall through the place. Two such spans make it an
      // edge and three a corner, while [-size, size] keeps the place inside.
      const sides = [0, 1, 2].map(() => d.pick([[-size, 0], [0, size], [-size, size], [-size, size], [-1, 30]])); // biome-ignore format: one line
      return make.box(
        id,
        op,
        at.map((v, i) => v + sides[i][0]) as Vec3,
        at.map((v, i) => v + sides[i][1]) as Vec3,
      );
    },
    rod: () => make.rod(id, op, before(d.pick([0, 10])), axis, d.pick([1, 3, 6]), d.pick([10, 20])),
    'rod beside': () => {
      const r = d.pick([1, 3, 6]);
      // Moved sideways by its own radius, so that the rod's wall and not its axis runs through the
      // place.
      const aside = scale(squareTo(axis), r);
      return make.rod(id, op, sub(before(d.pick([0, 10])), aside), axis, r, d.pick([10, 20]));
    },
    ball: () => make.ball(id, op, at, d.pick([2, 4, 7])),
    'ball beside': () => {
      const r = d.pick([2, 4, 7]);
      // The centre lies one radius back along the axis, which puts the place on the ball's
      // surface.
      return make.ball(id, op, before(r), r);
    },
    cone: () => make.cone(id, op, at, axis, d.pick([3, 6]), d.pick([4, 12])),
    wedge: () => make.bar(id, op, [[at[0], at[2]], [at[0] + size, at[2] + size], [at[0] - size, at[2] + size]], at[1] - d.pick([0, 3, 30]), 30), // biome-ignore format: one line
  };
  const name = d.pick(Object.keys(kinds));
  return { name: `${name} ${op}${off ? ' aside' : ''}`, part: kinds[name]() };
}

/** Around inner edges the wall may be up to half as thick again. */
const hollowed = (id: string, thickness: number): Step => ({
  name: 'shell',
  records: [{ id, type: 'shell', thickness, faces: [] }],
  // This one needs the shape as well, because the wall is laid out from its triangles. Sharing it
  // with the solid before keeps the wanted wall from reaching outside.
  wanted: (before, shape) =>
    shared(before, wallBehind(new Skin(trianglesOf(shape, NEAR / 4, 0.15)), thickness, 1.5 * thickness)),
});

/**
 * Not all have length one ([1, 2, 2] is 3 long), so they serve only as normals for
 * planeFromNormal.
 */
const ASKEW: Vec3[] = [[1, 2, 2], [0.3, -0.2, 0.8], [1, 1, 0], [0.5, Math.sqrt(0.75), 0]]; // biome-ignore format: ways

function lateChange(d: Dice, id: string, make: Makers, touch: Vec3, isOne: boolean): Step {
  const normal = make.way(d.pick([X, Y, Z, norm([1, 1, 0]), norm([1, 0, 1])]));
  const o = make.world(touch);
  const plane: PlaneFrame = planeFromNormal(o, normal);
  // With several bodies kind is 0, so only a join or a cut can follow. The bounds below are tested
  // from the highest down, and each case relies on those above it having returned.
  const kind = isOne ? d.next() : 0;
  if (kind > 0.96) {
    const factor = d.pick([0.5, 2, 25.4]);
    // The wanted solid is asked at a point of the new one, so the point has to be brought back.
    // With factor 2, a point 6 away from o is looked up 3 away.
    const back = (p: Vec3) => add(o, scale(sub(p, o), 1 / factor));
    return {
      name: 'scale',
      records: [{ id, type: 'scale', factor, center: o }],
      wanted: before => placed(before, back),
    };
  }
  if (kind > 0.9)
    return { name: 'splitbody', records: [{ id, type: 'splitbody', plane }], wanted: before => before };
  if (kind > 0.82) {
    // A mirroring undoes itself, so the same matrix brings points back.
    const back = m4Mirror(o, normal);
    return {
      name: 'mirror',
      records: [{ id, type: 'mirror', plane, join: true }],
      // The copy is joined to the part, so the wanted solid is both together.
      wanted: before =>
        joined(
          before,
          placed(before, p => m4Pt(back, p)),
        ),
    };
  }
  if (kind > 0.81) return hollowed(id, d.pick([0.5, 1]));
  const op = d.pick<Op>(isOne ? ['join', 'cut', 'cut', 'intersect'] : ['join', 'cut']);
  // The askew tool gets its own frame with its origin at the touching place, so the place is [0,
  // 0, 0] there and sizes are not scaled by k.
  const isAskew = d.next() < 0.3;
  const { name, part } = isAskew
    ? lateTool(d, id, op, makersIn(planeFromNormal(o, d.pick(ASKEW)), 1), [0, 0, 0])
    : lateTool(d, id, op, make, touch);
  return { name, records: part.records, wanted: before => OPS[op](before, part.solid) };
}

/**
 * The plate lies flat in three of seven cases, and otherwise stands on its side or askew.
 */
const WAYS: Vec3[] = [Z, Z, Z, X, Y, [1, 2, 2], [0.3, -0.2, 0.8]];

/**
 * Builds a plate, gives it one touch and offers four changes at the same place. All share one
 * frame and one k, so exact contact in the frame's units carries over to the world, up to
 * rounding.
 */
export function touchingItself(d: Dice): Plan {
  const frame = planeFromNormal([0, 1, 2].map(() => GRID * d.whole(-2, 2)) as Vec3, d.pick(WAYS));
  const make = makersIn(frame, d.pick([1, 1, 0.7, 2.54]));
  const h = d.pick([4, 8]);
  const plate =
    d.next() < 0.7
      ? make.box('base', 'new', [-HALF, -HALF, 0], [HALF, HALF, h])
      : make.rod('base', 'new', [0, 0, 0], Z, HALF, h);
  const { name, parts, at } = touchIn(d, 't', make, h);
  const records = [...plate.records, ...parts.flatMap(([, part]) => part.records)];
  // Folds the ops over the plate's depth in the same order as the records are listed.
  const wanted = () => parts.reduce((before, [op, { solid }]) => OPS[op](before, solid), plate.solid);
  // Each change is rolled only when it is called, since it depends on the number of bodies at that
  // time. The ids c0 to c3 keep their records apart from the base and from one another.
  const next = Array.from({ length: 4 }, (_, n) => (_before: Depth, _shape: unknown, bodies: number) =>
    lateChange(d, `c${n}`, make, at, bodies === 1),
  ); // biome-ignore format: a list
  return { base: { name, records, wanted }, next };
}
