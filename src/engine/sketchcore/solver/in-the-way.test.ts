import { expect, test } from 'vitest';
import { inTheWay, type LineEntity, resize, type SketchConstraint, type Vec2 } from '..';
import { polyArea } from '../../../base/polygon';

const L: Vec2[] = [[0, 0], [104.6, 0], [104.6, 8.5], [8.5, 8.5], [8.5, 55], [0, 55]]; // biome-ignore format: corners
const TEE: Vec2[] = [[0, 0], [80, 0], [80, 10], [46, 10], [46, 60], [34, 60], [34, 10], [0, 10]]; // biome-ignore format: corners
const CHANNEL: Vec2[] = [[0, 0], [90, 0], [90, 40], [82, 40], [82, 8], [8, 8], [8, 40], [0, 40]]; // biome-ignore format: corners

/** The corners in their order or the other way round, upright or not. */
const WAYS: [string, (corners: Vec2[]) => Vec2[]][] = [
  ['as drawn', corners => corners],
  ['the other way round', ([first, ...rest]) => [first, ...rest.reverse()]],
  ['askew', corners => corners.map(([x, y]) => [13 + 0.8 * x - 0.6 * y, 7 + 0.6 * x + 0.8 * y])],
];

/** Square corners, and the lengths of some sides. */
function sized(corners: Vec2[], lengths: number[]) {
  const ents = corners.map(
    (a, i): LineEntity => ({ id: `${i}`, t: 'line', a: [...a], b: [...corners[(i + 1) % corners.length]] }),
  );
  const cons = ents.flatMap(({ id, a, b }, i): SketchConstraint[] => {
    const next = ents[(i + 1) % ents.length].id;
    const length = Math.hypot(b[0] - a[0], b[1] - a[1]);
    return [
      { id: `joint ${id}`, t: 'coincident', refs: [{ e: id, k: 'b' }, { e: next, k: 'a' }] }, // biome-ignore format: short
      { id: `corner ${id}`, t: 'perpendicular', refs: [{ e: id }, { e: next }] },
      ...(lengths.some(v => Math.abs(v - length) < 1e-6)
        ? [{ id: `len ${id}`, t: 'len' as const, refs: [{ e: id }], v: length }]
        : []),
    ];
  });
  return { ents, cons };
}

/** Sizes on the sides, one of them and what it shall be, and what stands in its way. */
const CASES: [string, Vec2[], number[], number, number, number[]][] = [
  ['a shorter L', L, [104.6, 8.5, 96.1, 55], 104.6, 90, [96.1]],
  ['a longer L', L, [104.6, 8.5, 96.1, 55], 104.6, 120, [96.1]],
  ['a tee narrower than its shoulders', TEE, [80, 10, 34], 80, 24, [34, 34]],
  ['a leg lower than its channel is deep', CHANNEL, [90, 40, 8, 32], 40, 20, [32]],
  ['a thicker wall', CHANNEL, [90, 8, 74, 40], 8, 16, [74]],
];

test.each(
  WAYS.flatMap(([way, turn]) => CASES.map(([name, ...rest]) => [`${name}, ${way}`, turn, ...rest] as const)),
)('%s can be without what is named', (_, turn, corners, lengths, from, to, named) => {
  const { ents, cons } = sized(turn(corners), lengths);
  const dim = cons.find(c => c.v !== undefined && Math.abs(c.v - from) < 1e-6)!;
  const make = (all: SketchConstraint[]) => {
    const [made, left] = structuredClone([ents, all] as const);
    const { ok } = resize(made, left, new Map([[left[all.indexOf(dim)], to]]));
    return ok && Math.sign(polyArea(made.map(({ a }) => a)));
  };
  expect(make(cons)).toBe(false);
  const found = inTheWay(ents, cons, dim, to);
  expect(found.map(c => c.v)).toEqual(named.map(v => expect.closeTo(v, 6)));
  expect(make(cons.filter(c => !found.includes(c)))).toBe(Math.sign(polyArea(ents.map(({ a }) => a))));
});
