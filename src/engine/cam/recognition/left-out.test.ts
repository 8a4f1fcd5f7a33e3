import { beforeAll, expect, test } from 'vitest';
import { block, built } from '../../kernel/features/built.test-kit';
import { loadKernel } from '../../kernel/occt/node';
import { generate } from '../generate';
import { contextOf } from '../parts.test-kit';
import type { CamOperation, LeftOutHole } from '../types';
import { drillingOps, holeGroups } from './hole-groups';
import { keepPlaces } from './left-out';

beforeAll(loadKernel);

const hole = (x: number, y: number, diameter: number, more: object = {}) => ({
  ...{ id: `h${x}`, type: 'hole', points: [[x, y, 30]], n: [0, 0, 1], copies: ['a'], diameter, depth: 12 },
  ...more,
});

const contextWith = (holes: object[], width = 60) =>
  contextOf(...built(block('b', [0, 0], [width, 30], 30), ...holes).shapes);

type Tick = { dia: number; depth: number };

/** The operations for the part, with the groups unticked that the test names. */
function made(holes: object[], isUnticked: (group: Tick) => boolean) {
  const ctx = contextWith(holes);
  const groups = holeGroups(ctx);
  const skip = groups.flatMap((group, i) => (isUnticked(group) ? [i] : []));
  return drillingOps(groups, ctx.tools, true, skip);
}

/** Where each operation works on the changed part. */
function worked({ made: ops, added }: ReturnType<typeof made>, ctx: ReturnType<typeof contextWith>) {
  ctx.tools.push(...added);
  ctx.setup.ops = structuredClone(ops);
  return ctx.setup.ops.map(op => [
    ...(generate(op, ctx).toolpath?.cycle ?? []).map(({ x }) => x).sort((a, b) => a - b),
  ]);
}

const [ticked, unticked] = [hole(10, 10, 6, { depth: 20 }), hole(40, 10, 6)];
const isShort = ({ depth }: Tick) => depth < 15;

test.each<[string, object[], number?]>([
  ['deeper', [ticked, hole(40, 10, 6, { depth: 15 })]],
  ['as deep as the others', [ticked, hole(40, 10, 6, { depth: 20 })]],
  ['wider', [ticked, hole(40, 10, 6.2)]],
  ['through', [ticked, hole(40, 10, 6, { through: true })]],
  ['counterbored', [ticked, hole(40, 10, 6, { cbore: { d: 11, depth: 5 } })]],
  ['wider and counterbored', [ticked, hole(40, 10, 6.2, { cbore: { d: 11, depth: 5 } })]],
  ['elsewhere', [ticked, { ...hole(45, 20, 6, { depth: 20 }), id: 'h40' }]],
])('a hole that was unticked stays undrilled when it is %s', (_, after) => {
  expect(worked(made([ticked, unticked], isShort), contextWith(after))).toEqual([[10], [10]]);
});

test('an unticked hole that is all cone stays undrilled elsewhere', () => {
  const cone = (x: number) => hole(x, 10, 1, { id: 'c', through: true, csink: { d: 12, angle: 20 } });
  const ops = made([ticked, cone(40)], ({ dia }) => dia < 2);
  expect(worked(ops, contextWith([ticked, cone(45)]))).toEqual([[10], [10]]);
});

test('of two holes in one only the one stays undrilled that was unticked', () => {
  const stepped = (depth: number, deep: number) => [hole(10, 10, 6, { depth, cbore: { d: 8, depth: deep } })];
  const ops = made(stepped(20, 5), ({ dia }) => dia === 8);
  expect(worked(ops, contextWith(stepped(25, 7)))).toEqual([[10], [10]]);
});

test('holes of nearly one size are each drilled once, also after their depths or sizes have changed', () => {
  const pair = (dia: number, depth: number) => [hole(10, 15, 15.3, { depth }), hole(40, 15, dia, { depth })];
  const ops = made(pair(15.5, 21), () => false);
  const drilled = (dia: number, depth: number) => worked(ops, contextWith(pair(dia, depth))).slice(1);
  expect([drilled(15.5, 24), drilled(15.2, 21)]).toEqual([
    [[10], [40]],
    [[10, 40], []],
  ]);
});

test('a hole that came later is drilled once, by the drill that is nearest to its size', () => {
  const pair = [hole(10, 15, 15.3), hole(40, 15, 15.6)];
  const drilled = (dia: number) =>
    worked(
      made(pair, () => false),
      contextWith([...pair, hole(60, 15, dia)], 80),
    ).slice(1);
  const alike = [hole(10, 15, 8), hole(40, 15, 8.2)];
  const both = contextWith([...alike, hole(60, 15, 8)], 80);
  expect(
    worked(
      made(alike, () => false),
      both,
    ).slice(1),
  ).toEqual([[10, 60], [40]]);
  expect([drilled(15.4), drilled(15.45), drilled(15.55)]).toEqual([
    [[10, 60], [40]],
    [[10, 60], [40]],
    [[10], [40, 60]],
  ]);
});

test('a hole that no drill fits any more, and one that came later, are told', () => {
  const ops = made([ticked, unticked], isShort);
  const warned = (...holes: object[]) => {
    const ctx = contextWith(holes);
    worked(ops, ctx);
    return ctx.setup.ops.flatMap(op => generate(op, ctx).toolpath?.warning ?? []);
  };
  expect([warned(ticked, unticked), warned(hole(10, 10, 7), hole(25, 10, 9), unticked)]).toEqual([
    [],
    [expect.stringContaining('No operation makes the holes of Ø7, Ø9 mm')],
  ]);
});

test('what is like a lost hole is told; operations of older designs go on by sizes until they know the places', () => {
  const ctx = contextWith([ticked, unticked]);
  const op = made([ticked, unticked], () => false).made[1];
  ctx.setup.ops = [{ ...op, skipHoles: ['Ø6.00 12.0', 'Ø9.00 4.0'] }];
  const xs = (one: CamOperation, on = ctx) => generate(one, on).toolpath!.cycle!.map(({ x }) => x);
  expect(xs(ctx.setup.ops[0])).toEqual([10]);
  keepPlaces(ctx);
  const [{ skipHoles }] = ctx.setup.ops;
  expect(skipHoles).toEqual([expect.objectContaining({ x: 40, y: 10 }), 'Ø9.00 4.0']);
  const deeper = contextWith([ticked, hole(40, 10, 6, { depth: 20 })]);
  expect(xs(ctx.setup.ops[0], deeper)).toEqual([10]);
  const lost = [{ ...(skipHoles![0] as LeftOutHole), names: [], x: 50 }];
  const { toolpath } = generate({ ...op, skipHoles: lost }, ctx);
  expect([toolpath!.cycle!.length, toolpath!.warning]).toEqual([2, expect.stringMatching(/Ø6 mm.*left out/)]);
});
