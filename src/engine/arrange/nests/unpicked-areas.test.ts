// Plates with holes of which nothing was picked. At other sizes the holes cross edges and each other, or lie beside
// their plate: what is solid is what lies in a plate and in no hole.
import { expect, test } from 'vitest';
import { type Dice, dice } from '../../../base/dice.test-kit';
import { inPoly } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { polar, segDist, TAU } from '../../../base/vec2';
import { polylinesOf, setTextOutliner, type SketchEntity } from '../../sketchcore';
import type { ProfilePick } from '../../sketchcore/types';
import { areasUsed, hasLost, profileRegions, regionHas } from '..';
import { rebuildsOf, sketchOf, withBlockLetters } from '../random/random-areas.test-kit';

/** `SKETCHES=500 npm test -- unpicked-areas` for a longer run, `FROM=500` for others. */
const SKETCHES = Number(process.env.SKETCHES) || 60;
/**
 * Unset or not a number, it falls back to 0, so that the seeds start at 1.
 */
const FROM = Number(process.env.FROM) || 0;

/**
 * What the random sketches are made of. Every form takes `r` as its reach along its main axis;
 * `circle` and `rect` ignore `rot`.
 */
interface Shape {
  id: string;
  form: string;
  c: Vec2;
  r: number;
  rot: number;
}

/**
 * All forms are convex, on which `isIn` relies. `sides` is the only one made of several entities,
 * so its outline has to be found by joining ends.
 */
const FORMS: Record<string, (shape: Shape) => SketchEntity[]> = {
  circle: ({ id, c, r }) => [{ id, t: 'circle', c, r }],
  // The half height is 0.7 of `r`, so a corner reaches about 1.22 `r` from the centre.
  rect: ({ id, c: [x, y], r }) => [{ id, t: 'rect', a: [x - r, y - 0.7 * r], b: [x + r, y + 0.7 * r] }],
  sides: ({ id, c, r, rot }) => {
    // Five points for four sides: the last is a full turn on from the first, which closes the
    // outline up to rounding.
    const corners = [0, 1, 2, 3, 4].map(i => polar(c, r, rot + (i * TAU) / 4));
    return corners.slice(1).map((b, i) => ({ id: `${id}.${i}`, t: 'line', a: corners[i], b }));
  },
  polygon: ({ id, c, r, rot }) => [{ id, t: 'polygon', c, r, n: 6, rot }],
  ellipse: ({ id, c, r, rot }) => [{ id, t: 'ellipse', c, rx: r, ry: 0.6 * r, rot }],
};
const drawn = (shapes: Shape[]) => shapes.flatMap(shape => FORMS[shape.form](shape));
const outline = (shape: Shape): Vec2[] => FORMS[shape.form](shape).flatMap(e => polylinesOf(e).flat());
const has = (shape: Shape, p: Vec2) => inPoly(p, outline(shape));
/**
 * Checks just the points of the inner outline, which is enough as long as the outer one is convex.
 */
const isIn = (inner: Shape, outer: Shape) => outline(inner).every(p => has(outer, p));

const disc = (r: number) => Math.PI * r * r;
const rect = (id: string, a: Vec2, b: Vec2): SketchEntity => ({ id, t: 'rect', a, b });
const circle = (id: string, x: number, r: number): SketchEntity => ({ id, t: 'circle', c: [x, 20], r });
const plate = rect('plate', [0, 0], [60, 40]);
/**
 * With a gap of 15 no bar touches another: 2 * 250 + 2 * 215 = 930. With 0 they cross in four
 * places of 5 by 4, which counts 80 twice, and the space they enclose in the middle must stay
 * empty.
 */
const bars = (gap: number) => [
  rect('below', [0, 0], [50, 5]),
  rect('above', [0, 40], [50, 45]),
  rect('left', [3 - gap, 1], [8 - gap, 44]),
  rect('right', [42 + gap, 1], [47 + gap, 44]),
];
const text = (x: number): SketchEntity => ({ id: 't', t: 'text', p: [x, 10], text: 'a', size: 10, angle: 0 });

// The first size of each row settles what is a hole, and later sizes must keep to it. An area of
// `null` means that the outline is lost. At 55, the hole along the edge has only 5 of its 10
// inside, so it takes 50 from 2400; the one beside its plate at 90 takes nothing, while its island
// still adds its own area.
test.each<[string, (size: number) => SketchEntity[], [size: number, area: number | null][]]>([
  ['a hole that just touches an edge', x => [plate, circle('hole', x, 5)], [[30, 2400 - disc(5)], [55, 2400 - disc(5)]]], // biome-ignore format: a table
  ['a hole along an edge', x => [plate, rect('hole', [x, 10], [x + 10, 20])], [[20, 2300], [50, 2300], [55, 2350]]], // biome-ignore format: a table
  ['a hole in another', x => [plate, circle('hole', 20, 8), circle('other', x, 3)], [[40, 2400 - disc(8) - disc(3)], [20, 2400 - disc(8)]]], // biome-ignore format: a table
  ['a hole that outgrows its plate', r => [plate, circle('hole', 30, r)], [[5, 2400 - disc(5)], [45, null]]], // biome-ignore format: a table
  ['a hole as large as its plate', r => [circle('plate', 30, 9), circle('hole', 30, r)], [[4, disc(9) - disc(4)], [9, null]]], // biome-ignore format: a table
  ['an island as large as its hole', r => [plate, circle('hole', 30, 9), circle('island', 30, r)], [[4, 2400 - disc(9) + disc(4)], [9, 2400]]], // biome-ignore format: a table
  ['a hole with an island beside its plate', x => [plate, circle('hole', x, 9), circle('island', x, 4)], [[30, 2400 - disc(9) + disc(4)], [90, 2400 + disc(4)]]], // biome-ignore format: a table
  ['bars that come to enclose something', bars, [[15, 930], [0, 930 - 80]]], // biome-ignore format: a table
  ['letters that run over an edge', x => [plate, text(x)], [[10, 2330], [56, 2360]]], // biome-ignore format: a table
])('%s', (_, drawn, sizes) => {
  withBlockLetters();
  const pick: ProfilePick = { profiles: null };
  // The first size comes again at the end: whatever happened in between, it has to give the area
  // it gave at first.
  for (const [size, area] of [...sizes, sizes[0]]) {
    const now = sketchOf(drawn(size));
    // Nothing is recorded before the first build, so that one can't be lost.
    const isLost = !!pick.areas && hasLost(pick.areas[0], now, pick);
    expect(isLost).toBe(area === null);
    if (isLost) expect(() => profileRegions(now, pick)).toThrow('open or gone');
    else expect(profileRegions(now, pick).reduce((sum, one) => sum + one.area!, 0)).toBeCloseTo(area!, 6);
    // A lost build leaves the record alone, so the next size is compared with the last one that
    // worked.
    if (!isLost) pick.areas = [areasUsed(now, pick)];
  }
});

test('an older record, with a line across a hole and its island, keeps them', () => {
  const before = [plate, circle('hole', 30, 15), circle('island', 30, 5)];
  const pick: ProfilePick = { profiles: null };
  // Takes the nests out of the record and keeps the rest, so the first build below has to do
  // without them.
  const { nests: _, ...older } = areasUsed(sketchOf(before), pick);
  pick.areas = [older];
  // Runs from 10 to 50, past the hole (15 to 45) at both ends, so it splits the hole and the
  // island but ends within the plate.
  const now = sketchOf([...before, { id: 'l', t: 'line', a: [10, 20], b: [50, 20] }]);
  // The first build reads the record without nests, the second the one that the first wrote.
  for (let build = 0; build < 2; build++) {
    const area = profileRegions(now, pick).reduce((sum, one) => sum + one.area!, 0);
    expect(area).toBeCloseTo(2400 - disc(15) + disc(5), 6);
    pick.areas = [areasUsed(now, pick)];
  }
});

/** Builds one feature again and again, as its sketch changes: the area that it takes. */
function builds() {
  // Shared by all calls of one builder, so their order matters: each starts from what the one
  // before recorded.
  const pick: ProfilePick = { profiles: null };
  return (...entities: SketchEntity[]) => {
    const now = sketchOf(entities);
    const area = profileRegions(now, pick).reduce((sum, one) => sum + one.area!, 0);
    pick.areas = [areasUsed(now, pick)];
    return area;
  };
}

test('what is drawn around others makes holes of what was solid, and the other way round, wherever they move then', () => {
  const build = builds();
  expect(build(circle('c', 20, 3))).toBeCloseTo(disc(3), 6);
  // At 60 the centre lies on the plate's right edge, so only half of the circle is cut out.
  for (const [x, share] of [[20, 1], [60, 0.5], [20, 1]]) // biome-ignore format: a list
    expect(build(circle('c', x, 3), plate)).toBeCloseTo(2400 - share * disc(3), 6);
  // Now `d` is the hole and `c` an island in it. At 60 half of `d` is cut out, but `c` counts in
  // full, including the half beyond the plate.
  for (const [x, share] of [[20, 1], [60, 0.5], [20, 1]]) // biome-ignore format: a list
    expect(build(circle('c', x, 3), plate, circle('d', x, 8)) - 2400).toBeCloseTo(
      disc(3) - share * disc(8),
      6,
    );
});

test('a hole that is drawn where a line runs across stays one; what the line only cuts off outside is not taken', () => {
  // Enters the plate at a height of about 8.2 and leaves it at about 30.1. It misses the notch but
  // passes through the hole at 30, where it is about 19.1 high.
  const line: SketchEntity = { id: 'l', t: 'line', a: [-50, -10], b: [90, 41] };
  const notch = circle('notch', 0, 9);
  const build = builds();
  const left = 2400 - disc(9) / 2;
  // Builds the notch wholly inside first, so that it is known as a hole before it moves onto the
  // edge.
  build(plate, circle('notch', 20, 9));
  expect(build(plate, notch)).toBeCloseTo(left, 6);
  expect(build(plate, notch, line)).toBeCloseTo(left, 6);
  expect(build(plate, notch, line, circle('hole', 30, 5))).toBeCloseTo(left - disc(5), 6);
  expect(build(plate, notch, line, circle('hole', 60, 5))).toBeCloseTo(left - disc(5) / 2, 6);
});

test('a notch whose corner is rounded stays one', () => {
  const line = (id: string, a: Vec2, b: Vec2): SketchEntity => ({ id, t: 'line', a, b });
  // With `r` at 0 the lines `left` and `below` meet in a corner; otherwise the arc runs from the
  // end of one to the start of the other, under a name that no earlier build knew.
  const notch = (x: number, r: number) => [
    line('below', [x + r, 10], [x + 12, 10]),
    line('right', [x + 12, 10], [x + 12, 22]),
    line('above', [x + 12, 22], [x, 22]),
    line('left', [x, 22], [x, 10 + r]),
    ...(r
      ? [{ id: 'round', t: 'arc', c: [x + r, 10 + r], r, a0: Math.PI, a1: 1.5 * Math.PI } as SketchEntity]
      : []),
  ];
  const pick: ProfilePick = { profiles: null };
  // What rounding leaves of the corner: a square of 3 by 3 less a quarter disc. The cut is smaller
  // by that much.
  const corner = 9 - disc(3) / 4;
  // At 54 only 6 of the 12 lie in the plate, hence 72 instead of 144. The repeated row builds the
  // same sketch from a record that already has the arc.
  for (const [x, r, cut] of [
    [20, 0, 144],
    [54, 0, 72],
    [54, 3, 72 - corner],
    [54, 3, 72 - corner],
    [20, 3, 144 - corner],
  ]) {
    // biome-ignore format: a list
    const now = sketchOf([plate, ...notch(x, r)]);
    const area = profileRegions(now, pick).reduce((sum, one) => sum + one.area!, 0);
    expect(area).toBeCloseTo(2400 - cut, 6);
    pick.areas = [areasUsed(now, pick)];
  }
});

test('a letter with two holes, of which an edge cuts one, is built again as it was', () => {
  const ring = ([x, y]: Vec2, [u, v]: Vec2): Vec2[] => [[x, y], [u, y], [u, v], [x, v]]; // biome-ignore format: points
  setTextOutliner(() => [ring([0, 0], [10, 20]), ring([1, 5], [4, 15]), ring([6, 5], [9, 15])]);
  // Outlines are kept by the text: another test has its own for "a".
  const now = sketchOf([plate, { ...text(57), text: 'B' } as SketchEntity]);
  const pick: ProfilePick = { profiles: null };
  for (let build = 0; build < 3; build++) {
    const area = profileRegions(now, pick).reduce((sum, one) => sum + one.area!, 0);
    // The letter reaches 7 of its 10 beyond the edge, which adds 7 * 20 = 140. The hole wholly
    // outside takes 30 from that; the one that the edge cuts is filled.
    expect(area).toBeCloseTo(2400 + 140 - 30, 6);
    pick.areas = [areasUsed(now, pick)];
  }
});

const someForm = (d: Dice) => d.pick(Object.keys(FORMS));

test('holes of a sketch of which nothing was picked stay holes, wherever sizes carry them', () => {
  const wrong: string[] = [];
  for (let seed = FROM + 1; seed <= FROM + SKETCHES; seed++) {
    const d = dice(seed + 21000);
    const plates = Array.from({ length: d.whole(1, 2) }, (_, i): Shape => {
      // Centres are 100 apart and no plate reaches further than 45 sideways, so plates start out
      // apart.
      return { id: `plate${i}`, form: someForm(d), c: [100 * i, 0], r: d.between(35, 45), rot: d.next() };
    });
    const holes = Array.from({ length: d.whole(1, 3) }, (_, i): Shape => {
      const [x] = d.pick(plates).c;
      // Directions a third of a turn apart put centres about 22.5 from each other, while no hole
      // reaches 10, so holes start out apart too.
      const c: Vec2 = polar([x, 0], 13, (i * TAU) / 3);
      return { id: `hole${i}`, form: someForm(d), c, r: d.between(4, 8), rot: d.next() };
    });
    const first = [...plates, ...holes];
    // A narrow plate, such as an ellipse, may not hold a hole entirely. Such a seed is skipped and
    // not replaced.
    if (holes.some(hole => !plates.some(plate => isIn(hole, plate)))) continue;
    const pick: ProfilePick = { profiles: null };
    pick.areas = [areasUsed(sketchOf(drawn(first)), pick)];
    const build = rebuildsOf(pick);
    for (let step = 0; step < 5; step++) {
      // One distance and one scale for all shapes that move in this step; each has its own
      // direction.
      const [far, size] = [d.between(5, 70), d.between(0.4, 1.6)];
      const moved = (one: Shape): Shape =>
        d.next() < 0.5 ? one : { ...one, c: polar(one.c, far, d.between(0, TAU)), r: size * one.r };
      // Each change starts from the first sketch, not from the previous change, and the last one
      // returns to it.
      const now = step === 4 ? first : first.map(moved);
      // Relies on `first` listing the plates before the holes.
      const [own, cut] = [now.slice(0, plates.length), now.slice(plates.length)];
      // What lies wholly in another outline is a hole there, or an island in a hole.
      if (own.some(one => now.some(other => other !== one && isIn(one, other)))) continue;
      const sketch = sketchOf(drawn(now));
      const regions = profileRegions(sketch, pick);
      const { isLost, isSteady } = build(drawn(now));
      const where = `sketch ${seed}, change ${step}`;
      if (isLost || !isSteady) wrong.push(`${where}: ${isLost ? 'lost' : 'others when it is built again'}`);
      const lines = drawn(now).flatMap(e => polylinesOf(e));
      // Leaves out spots within 0.05 of a line, as curves are compared here by their polylines and
      // could differ there.
      const isClear = (p: Vec2) => lines.every(line => line.every((b, i) => !i || segDist(p, line[i - 1], b) > 0.05)); // biome-ignore format: one line
      const spots = Array.from({ length: 150 }, (): Vec2 => [d.between(-60, 160), d.between(-60, 60)]);
      // The expected answer, worked out from the shapes alone: a hole within a hole adds nothing
      // back.
      const isSolid = (p: Vec2) => own.some(one => has(one, p)) && !cut.some(one => has(one, p));
      const strange = spots.find(p => isClear(p) && regions.some(one => regionHas(one, p)) !== isSolid(p));
      if (strange) wrong.push(`${where}`);
    }
  }
  // Failures are gathered instead of stopping at the first, so one run names each seed and change
  // that went wrong.
  expect(wrong).toEqual([]);
});
