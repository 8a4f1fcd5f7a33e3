// Solids on a grid, where all that is special happens at once: faces coincide, cylinders are tangent to planes and to
// each other, equal radii cross, balls sit on corners, edges lie on edges, and cuts go exactly through them.
import type { Dice } from '../../../../base/dice.test-kit';
import { dist, norm, sub, type Vec2, type Vec3 } from '../../../../base/vec';
import { planeFromNormal, toLocal3 } from '../../planes';
import type { KernelShape, PlaneFrame } from '../../types';
import { type Depth, joined, mirroredIn, placed, shared, turned, without } from '../judges/depths.test-kit';
import { depthIn, type Plan, type Step, sketch } from './vessels.test-kit';

/**
 * Every place and size below is a multiple of this or of its half, which makes faces, axes and
 * radii meet exactly.
 */
const GRID = 4;
const AXES: Vec3[] = [[1, 0, 0], [0, 1, 0], [0, 0, 1], [-1, 0, 0], [0, -1, 0], [0, 0, -1]]; // biome-ignore format: a table
const WORLD: [string, Vec3][] = [['YZ', [1, 0, 0]], ['XZ', [0, 1, 0]], ['XY', [0, 0, 1]]]; // biome-ignore format: a table

const outlined = (pts: Vec2[]) => pts.map((a, i) => ({ t: 'line', a, b: pts[(i + 1) % pts.length] }));

interface Part {
  name: string;
  records: object[];
  /**
   * Positive within the part, 0 on its faces and negative outside.
   */
  solid: Depth;
}

/** Outlines of which the sides lie on the grid or slant at 45 degrees across it. */
const OUTLINES: Vec2[][] = [
  [[0, 0], [2, 0], [0, 2]],
  [[1, 0], [2, 1], [1, 2], [0, 1]],
  [[0, 0], [2, 0], [2, 1], [1, 1], [1, 2], [0, 2]],
  [[0, 0], [3, 0], [2, 1], [1, 1]],
  [[1, 0], [2, 0], [2, 2], [1, 2]],
]; // biome-ignore format: points

export function partOnGrid(d: Dice, id: string, op: string): Part {
  // Each coordinate is one of -8, -4, 0, 4 and 8, so separate parts often share planes and axes.
  const at = [0, 1, 2].map(() => GRID * d.whole(-2, 2)) as Vec3;
  const size = (most = 4) => GRID * d.whole(1, most);
  const dir = d.pick(AXES);
  const plane = planeFromNormal(at, dir);
  // Record and depth are built from the same numbers, one for the kernel and one for the check. A
  // change to one has to be made in the other as well. Sketches in `before` come first, as the
  // feature refers to them.
  const made = (type: string, fields: object, depth: (p: Vec3) => number, ...before: object[]): Part => ({
    name: `${type} ${op}`,
    records: [...before, { id, type, op, ...fields }],
    solid: depth,
  });
  // Functions, so that only the kind picked draws its sizes.
  const kinds: (() => Part)[] = [
    () => {
      const [w, e, h] = [size(), size(), size()];
      // A quarter of the boxes stand along the diagonal between X and Y and so meet the others at
      // 45 degrees.
      const isAskew = d.next() < 0.25;
      const base = isAskew ? planeFromNormal(at, norm([1, 1, 0])) : plane;
      return made('box', { w, d: e, h, at, dir: base.n }, p => {
        const [x, y, z] = toLocal3(base, p);
        // The least distance to the six faces, with `at` in the middle of the bottom one. In a
        // cube of 8, the middle (0, 0, 4) gives 4 and (6, 0, 4) gives -2. Past an edge the value
        // is less than the true distance, but its sign holds.
        return Math.min(w / 2 - Math.abs(x), e / 2 - Math.abs(y), z, h - z);
      });
    },
    () => {
      const [radius, height] = [size(2), size()];
      return made('cylinder', { radius, height, at, dir }, p => {
        const [x, y, z] = toLocal3(plane, p);
        return Math.min(radius - Math.hypot(x, y), z, height - z);
      });
    },
    () => {
      const radius = size(3);
      return made('sphere', { radius, at }, p => radius - dist(p, at));
    },
    () => {
      const r = (GRID * d.whole(1, 2)) / 2;
      // Always at least 2 more than `r`, so the ring keeps its hole and never meets its own axis.
      const R = r + (GRID * d.whole(1, 3)) / 2;
      return made('torus', { R, r, at, dir }, p => {
        const [x, y, z] = toLocal3(plane, p);
        // The tube's radius less the distance to the circle in its middle. With R 4 and r 2, a
        // point on that circle gives 2 and the centre of the ring -2.
        return r - Math.hypot(Math.hypot(x, y) - R, z);
      });
    },
    () => {
      const pts = d.pick(OUTLINES).map(([x, y]): Vec2 => [GRID * x, GRID * y]);
      const distance = size();
      const drawn = sketch(`${id}s`, plane, outlined(pts));
      return made('extrude', { sketch: `${id}s`, distance }, p => {
        const [x, y, z] = toLocal3(plane, p);
        return Math.min(depthIn(pts, [x, y]), z, distance - z);
      }, drawn);
    },
    () => {
      const pts = d.pick(OUTLINES).map(([x, y]): Vec2 => [GRID * x, GRID * y]);
      const angle = d.pick([90, 180, 270, 360, 360, 360]);
      // Sketch x is the distance from the upright axis through `at`, and sketch y is the height.
      // No outline goes below x = 0, so a profile may touch the axis but does not cross it.
      const upright: PlaneFrame = { o: at, x: [1, 0, 0], n: [0, -1, 0] };
      const drawn = sketch(`${id}s`, upright, outlined(pts));
      return made('revolve', { sketch: `${id}s`, axis: 'y', angle }, p => {
        const [x, y, z] = sub(p, at);
        // Turning leaves radius and height as they are, so the point is laid back into the flat
        // outline and measured there.
        const inside = depthIn(pts, [Math.hypot(x, y), z]);
        if (angle === 360) return inside;
        const beside = [Math.abs(y), Math.abs(x)];
        const turn = ((Math.atan2(y, x) * 180) / Math.PI + 360) % 360;
        // The angles are multiples of 90, so the cut faces lie on the planes x = 0 and y = 0, and
        // the smaller coordinate is never more than the distance to them. For an angle of 90, (2,
        // 3) stands at 56 degrees and gives 2; (-1, 3) stands at 108 and gives -1.
        const wedge = Math.min(...beside) * (turn < angle ? 1 : -1);
        return Math.min(inside, wedge);
      }, drawn);
    },
  ]; // biome-ignore format: a table
  return d.pick(kinds)();
}

/**
 * The keys are the `op` names that go into the records, so each one finds its counterpart on
 * depths.
 */
const OPS = { join: joined, cut: without, intersect: shared };

/**
 * Intersecting is offered only while there is a single body; joins are the most frequent, so that
 * material remains for the cuts.
 */
const added = (d: Dice, id: string, isOne: boolean): Step => {
  const op = d.pick([
    'join',
    'join',
    'join',
    'cut',
    'cut',
    ...(isOne ? ['intersect' as const] : []),
  ] as const);
  // The part's depth is held back from the step and used only to work out the depth after it.
  const { solid, ...part } = partOnGrid(d, id, op);
  return { ...part, wanted: before => OPS[op](before, solid) };
};

/** What is done to the one body that there is. */
const changed = (d: Dice, id: string): Step => {
  const [plane, normal] = d.pick(WORLD);
  // Two of the three products are 0, so the plane moves only along its own normal, by -8 to 8.
  const o = normal.map(v => v * GRID * d.whole(-2, 2)) as Vec3;
  const across: PlaneFrame = { ...planeFromNormal(o, normal), o };
  const steps: (() => Step)[] = [
    () => ({
      name: 'mirror',
      records: [{ id, type: 'mirror', plane, join: true }],
      wanted: before => joined(before, mirroredIn(before, normal)),
    }),
    () => {
      const [nx, dx] = [d.whole(2, 3), GRID * d.whole(1, 4)];
      // A copy is asked by moving the point back, not the solid forward: with dx 8, the second
      // copy answers for x = 10 what the original says at x = 2.
      const copies = (before: Depth) =>
        Array.from({ length: nx }, (_, i) => placed(before, ([x, y, z]) => [x - i * dx, y, z]));
      return {
        name: 'pattern',
        records: [{ id, type: 'pattern', nx, dx, ny: 1, dy: 0 }],
        wanted: before => copies(before).reduce(joined),
      };
    },
    () => {
      const n = d.pick([2, 3, 4, 6]);
      return {
        name: 'cpattern',
        records: [{ id, type: 'cpattern', n, axis: 'z' }],
        // The first turn is 0 and stands for the original; with n 4 the others are 90, 180 and 270
        // degrees.
        wanted: before => Array.from({ length: n }, (_, i) => turned(before, (i * 360) / n)).reduce(joined),
      };
    },
    () => {
      // The line is (n - 1) steps long, so copies spread evenly from end to end land on the grid.
      // Three copies with a step of 8 need a line of 16 and lie at 0, 8 and 16.
      const [n, way] = [d.whole(2, 4), GRID * d.whole(1, 3)];
      const path = sketch(`${id}s`, planeFromNormal([0, 0, 0], [0, 0, 1]), [{ t: 'line', a: [0, 0], b: [0, (n - 1) * way] }]); // biome-ignore format: one line
      return {
        name: 'pathpattern',
        records: [path, { id, type: 'pathpattern', path: `${id}s`, n }],
        wanted: before => Array.from({ length: n }, (_, i) => placed(before, ([x, y, z]) => [x, y - i * way, z])).reduce(joined), // biome-ignore format: one line
      };
    },
    () => {
      const t = [0, 1, 2].map(() => GRID * d.whole(-2, 2)) as Vec3;
      return {
        name: 'copy',
        records: [{ id, type: 'move', t, copy: true }],
        wanted: before =>
          joined(
            before,
            placed(before, p => sub(p, t)),
          ),
      };
    },
    () => ({
      name: 'splitface',
      records: [{ id, type: 'splitface', plane: across }],
      // Only faces are divided, so the space filled stays the same.
      wanted: before => before,
    }),
    () => ({
      name: 'boundaryfill',
      records: [
        {
          id,
          type: 'boundaryfill',
          tools: [{ body: 'base' }, { p: o, n: normal }],
          cells: Array.from({ length: 50 }, (_, i) => i),
          removeTools: true,
        },
      ],
      // What it encloses with the plane is filled.
      wanted: before => p => Math.max(0, before(p)),
    }),
    () => ({
      name: 'splitbody',
      records: [{ id, type: 'splitbody', plane: across }],
      // The halves together fill what the one body did, but there may now be two bodies, which
      // `touching` heeds in its next step.
      wanted: before => before,
    }),
  ];
  return d.pick(steps)();
};

/**
 * The first part must be called `base`, as the boundary fill names it as its tool.
 */
export function touching(d: Dice): Plan {
  const first = partOnGrid(d, 'base', 'new');
  // What a step does is drawn only when it is called, since it depends on how many bodies there
  // are by then: changes to the whole need exactly one. The same dice therefore give the same plan
  // only if the steps run in the same order with the same counts.
  const next = Array.from({ length: 7 }, (_, n) => (_before: Depth, _shape: KernelShape, bodies: number) =>
    bodies === 1 && d.next() < 0.25 ? changed(d, `c${n}`) : added(d, `c${n}`, bodies === 1),
  ); // biome-ignore format: a list
  return { base: { name: first.name, records: first.records, wanted: () => first.solid }, next };
}
