// Random solids, built step by step: bottles, ducts and cups with necks, threads, holes and handles, and parts whose
// faces are moved, tilted, hollowed and rounded. Each step leaves what it should, or says why it cannot.
import { runInNewContext } from 'node:vm';
import { beforeAll, expect, test } from 'vitest';
import { type Dice, dice } from '../../../base/dice.test-kit';
import { add, dist, scale, type Vec3 } from '../../../base/vec';
import { meshVolume } from '../../meshops';
import { area, closedMesh, kernelLost, readStep, replaceKernel, roughBounds, trianglesOf, volume, writeStep } from '../occt'; // biome-ignore format: one line
import { type ClosedMesh, usualTolerance } from '../occt/meshing/closed-mesh';
import { Skin } from '../occt/membership';
import { loadKernel } from '../occt/node';
import { regenerate } from '../regenerate';
import type { FeatureRecord, KernelShape } from '../types';
import './index';
import { changedPart } from './random-changes.test-kit';
import { NEAR, type Solid, solidOfShape } from './random-solids.test-kit';
import { type Plan, vessel } from './random-vessels.test-kit';
import { wound } from './random-wound.test-kit';

/** `STEPS=500 npm test -- random-steps` for a longer run, from the solid `FIRST` on. */
const SOLIDS = Number(process.env.STEPS) || 2;
const FIRST = Number(process.env.FIRST) || 1;
const LIMIT_MS = 120_000;

beforeAll(loadKernel);

/** Beside the skins, where a wall may be missing or too much, and some from all around. */
function points(d: Dice, shapes: readonly KernelShape[]): Vec3[] {
  return shapes.flatMap(shape => {
    const [low, high] = roughBounds(shape);
    const beside = new Skin(trianglesOf(shape, 0.1, 0.3))
      .points(300)
      .flatMap(({ p, n }) => [3, -3, -8].map(t => add(p, scale(n, t * NEAR))));
    const around = Array.from({ length: 300 }, () => low.map((v, i) => d.between(v, high[i], 1e-4)) as Vec3);
    return [...beside, ...around];
  });
}

const together = (solids: readonly Solid[]): Solid => ({
  has: p => solids.some(one => one.has(p)),
  isNear: (p, reach) => solids.some(one => one.isNear(p, reach)),
});

function build(records: object[]) {
  const run = () => regenerate(records as FeatureRecord[]);
  return runInNewContext('run()', { run }, { timeout: LIMIT_MS }) as ReturnType<typeof run>;
}

/** What is wrong with a solid in the files that other programs get. */
function fileFault(shape: KernelShape): string | undefined {
  const exact = volume(shape);
  const size = dist(...roughBounds(shape));
  let mesh: ClosedMesh;
  try {
    mesh = closedMesh(shape);
  } catch (error) {
    return `no triangles: ${error}`;
  }
  const filled = meshVolume(mesh);
  if (!(Math.abs(filled - exact) < 1.5 * area(shape) * usualTolerance(size)))
    return `triangles around ${filled} of ${exact}`;
  const read = volume(readStep(writeStep([shape])));
  if (!(Math.abs(read - exact) < 1e-3 * exact)) return `${read} of ${exact} in STEP`;
}

const tally = { right: 0, refused: 0, crashed: 0 };

/** Builds one solid as far as it goes, and tells of the first step that went wrong without a word. */
async function fault(d: Dice, { base, next }: Plan): Promise<string | undefined> {
  let records: object[] = [];
  let shapes: KernelShape[] = [];
  let solid = together([]);
  for (const make of [() => base, ...next]) {
    const step = make(solid, shapes[0]);
    if (!step) continue;
    let result: ReturnType<typeof build>;
    try {
      result = build([...records, ...step.records]);
    } catch {
      await replaceKernel();
      return `${base.name}: ${step.name}: no end`;
    }
    if (kernelLost()) {
      tally.crashed++;
      await replaceKernel();
      return undefined;
    }
    if (Object.keys(result.errors).length) {
      tally.refused++;
      if (shapes.length) continue;
      return undefined;
    }
    const after = result.bodies.map(body => body.shape);
    const now = together(after.map(solidOfShape));
    const wanted = step.wanted?.(solid, shapes[0], now) ?? now;
    const off = points(d, [...after, ...shapes]).filter(
      p => wanted.has(p) !== now.has(p) && !wanted.isNear(p, NEAR) && !now.isNear(p, NEAR),
    );
    if (off.length > MISSED)
      return `${base.name}: ${step.name}: ${off.length}, such as ${off[0].map(v => v.toFixed(2))}`;
    const torn = after.map(fileFault).find(text => text);
    if (torn) return `${base.name}: ${step.name}: ${torn}`;
    tally.right++;
    [records, shapes, solid] = [[...records, ...step.records], after, now];
  }
}
/** Points that triangles may get wrong. */
const MISSED = 3;

test.each([
  ['vessels', vessel],
  ['parts that are changed', changedPart],
  ['coils, threads and pipes', wound],
])(
  '%s hold what they should after each step',
  async (_, plan) => {
    const wrong: string[] = [];
    for (let seed = FIRST; seed < FIRST + SOLIDS; seed++) {
      const d = dice(seed);
      const found = await fault(d, plan(d));
      if (!found) continue;
      wrong.push(`${seed} ${found}`);
      console.info(wrong.at(-1));
    }
    console.info(tally);
    expect(wrong).toEqual([]);
    expect(tally.right).toBeGreaterThan(SOLIDS);
  },
  36_000_000,
);
