/*
 * Checks that a picked area keeps its outline while lines are drawn across it or end on it, and
 * are taken away again. A pick is carried from one build of a sketch to the next by `through`,
 * which stores the areas used, and the outlines of the builds are then compared. Two of the tests
 * draw their sketches by seeded dice, so a round that fails can be repeated; the other counts the
 * curves of fixed outlines.
 */
import { expect, test } from 'vitest';
import { dice } from '../../../base/dice.test-kit';
import type { BuiltSketch } from '../../kernel/types';
import type { ProfilePick, SketchEntity, SketchLoop, Vec2 } from '../../sketchcore';
import { areasUsed, arrange, profileRegions, type ProfileRegion } from '..';

const sketch = (...entities: SketchEntity[]) => ({ feature: { entities } }) as unknown as BuiltSketch;
const line = (id: string, a: Vec2, b: Vec2): SketchEntity => ({ id, t: 'line', a, b });
const plate: SketchEntity = { id: 'r', t: 'rect', a: [-27, -25], b: [27, 25] };

/** Its curves in order, with their ends. */
const outline = (loop: SketchLoop) =>
  loop.kind === 'path'
    ? loop.segs.map(({ t, id, side, p0, p1 }) => [
        t,
        id,
        side,
        ...[...p0, ...p1].map(v => Math.round(v * 1e4) / 1e4 + 0),
      ])
    : [loop.kind, loop.id];
/**
 * Sorting makes the order of the holes irrelevant, but the order of curves within a loop still
 * counts, and so does the curve it starts with.
 */
const outlines = (regions: ProfileRegion[]) =>
  regions.map(({ outer, holes }) => [outer, ...holes].map(outline).toSorted());

/** Keeps a pick through some sketches as features do, and gives its outlines in each. */
function through(pick: ProfilePick, sketches: BuiltSketch[]) {
  // The regions are read before `areas` is replaced, so each sketch is resolved with what the one
  // before it left. The pick itself is changed.
  return sketches.map(now => {
    const regions = profileRegions(now, pick);
    pick.areas = [areasUsed(now, pick)];
    return outlines(regions);
  });
}

test('what is drawn across an area leaves its outlines as they were, also at later builds', () => {
  const { between, pick, whole } = dice(Number(process.env.SEED) || 3);
  const point = (r: number): Vec2 => [between(-r, r), between(-r, r)];
  const outer: SketchEntity[] = [
    plate,
    { id: 'c', t: 'circle', c: [1, 2], r: 27 },
    { id: 'e', t: 'ellipse', c: [0, 0], rx: 40, ry: 27, rot: 0.3 },
    { id: 'p', t: 'polygon', c: [0, 0], r: 33, n: 6 } as unknown as SketchEntity,
    { id: 's', t: 'spline', closed: true, pts: [[30, 0], [4, 31], [-33, 2], [1, -30]] } as unknown as SketchEntity, // biome-ignore format: a list
  ];
  for (let round = 0; round < (Number(process.env.AREAS) || 60); round++) {
    // The first hole lies around x = -9 and a second around x = 9; with a radius of at most 7 they
    // stay apart.
    const holes = Array.from({ length: whole(0, 2) }, (_, i): SketchEntity => {
      const c: Vec2 = [i ? 9 : -9, between(-5, 5)];
      return pick<SketchEntity>([
        { id: `h${i}`, t: 'circle', c, r: between(2, 7) },
        { id: `h${i}`, t: 'rect', a: [c[0] - 4, c[1] - 5], b: [c[0] + 5, c[1] + 3] },
        { id: `h${i}`, t: 'ellipse', c, rx: between(2, 7), ry: 5 } as SketchEntity,
      ]);
    });
    const drawn = [pick(outer), ...holes];
    const across = Array.from({ length: whole(1, 3) }, (_, i) => {
      const [a, b] = [point(10), point(10)];
      // Puts both ends 90 away from `a`, beyond every outline: for points 5 apart `far` is 18. The
      // lower limit avoids dividing by zero when the points coincide.
      const far = 90 / Math.max(1e-3, Math.hypot(b[0] - a[0], b[1] - a[1]));
      const at = (k: number): Vec2 => [a[0] + k * (b[0] - a[0]), a[1] + k * (b[1] - a[1])];
      return line(`l${i}`, at(-far), at(far));
    });
    const before = sketch(...drawn);
    // The first region that lies in no other; its index and its inner point make up the pick.
    const i = arrange(drawn).regions.findIndex(({ depth }) => !depth);
    const { pt } = arrange(drawn).regions[i];
    const after = (count: number) => sketch(...drawn, ...across.slice(0, count));
    // Lines that meet outside enclose more, which is taken too where nothing was picked.
    for (const [chosen, count] of [
      [{ profiles: [i], profilePts: [pt], profileV: 2 }, 3],
      [{ profiles: null }, 1],
    ] as const) {
      // A copy, because `through` writes to the pick. The lines come, stay for a second build and
      // go again, and the outline has to be the same throughout.
      const [first, ...later] = through({ ...chosen } as ProfilePick, [
        before,
        after(count),
        after(count),
        sketch(...drawn),
      ]);
      for (const one of later)
        expect(one, `round ${round}: ${JSON.stringify([drawn, across])}`).toEqual(first);
    }
  }
});

test('corners stay where areas were picked one by one, and where a curve ends from outside', () => {
  // Number of curves in the first outline of the first region, for each build.
  const sides = (pick: ProfilePick, ...sketches: BuiltSketch[]) =>
    through(pick, sketches).map(([[only]]) => only.length);
  // Runs past the plate on both sides and so cuts its left and right side at y = 3. With both
  // halves taken, four sides and two cuts make 6 curves.
  const across = line('l', [-40, 3], [40, 3]);
  const halves: ProfilePick = { profiles: [0, 1], profilePts: [[0, 10], [0, -10]], profileV: 2 }; // biome-ignore format: a list
  expect(sides(halves, sketch(plate, across), sketch(plate, across))).toEqual([6, 6]);
  expect(sides({}, sketch(plate, across), sketch(plate, across))).toEqual([6, 6]);
  // A tab beside the plate, and a line from its corner.
  const tab = [line('a', [27, 3], [40, 3]), line('b', [40, 3], [40, -25]), line('c', [40, -25], [27, -25])];
  const one: ProfilePick = { profilePts: [[0, 0]] };
  const parted = line('d', [27, 3], [-27, 3]);
  // The tab's upper line ends on the right side and splits it, which makes 5 curves; its lower one
  // meets a corner and adds none. The left end of `d` must not add a sixth.
  expect(sides(one, sketch(plate, ...tab), sketch(plate, ...tab, parted))).toEqual([5, 5]);
});

test('a seamless pick has the outline that it would have alone, whatever ends on it', () => {
  const { between, pick, whole } = dice(Number(process.env.SEED) || 5);
  const outer: SketchEntity[] = [plate, { id: 'c', t: 'circle', c: [1, 2], r: 27 }];
  for (let round = 0; round < 60; round++) {
    const drawn = [pick(outer), { id: 'h', t: 'circle', c: [5, 5], r: 6 } as SketchEntity];
    const beside = Array.from({ length: whole(1, 4) }, (_, i) => {
      const angle = between(0, 6.28);
      const far: Vec2 = [60 * Math.cos(angle), 60 * Math.sin(angle)];
      // Arranged with a helper line from the picked point, so that the outline gets a vertex
      // exactly where that line leaves it.
      const [{ outer: around }] = arrange([...drawn, line('l', [-15, -15], far)]).regions.filter(
        r => !r.depth,
      );
      // Finds that vertex by its direction as seen from [-15, -15]. A line from there to `far`
      // stays outside and only ends on the outline.
      const on = around.pts.find(
        p => Math.abs(Math.atan2(p[1] + 15, p[0] + 15) - Math.atan2(far[1] + 15, far[0] + 15)) < 1e-6,
      );
      return line(`l${i}`, on ?? [27, 3], far);
    });
    // Made anew in each round, so no stored areas come over from another sketch.
    const one: ProfilePick = { profilePts: [[-15, -15]], seamless: true };
    const [alone, ended] = through(one, [sketch(...drawn), sketch(...drawn, ...beside)]);
    expect(ended).toEqual(alone);
  }
});
