import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { beforeAll, expect, test } from 'vitest';
import * as K from '..';
import { oc } from './kernel';
import { loadKernel } from '../node';

beforeAll(loadKernel);

const ROUNDS = 12;

/** Lets the garbage collector free all that nobody holds. */
async function collect(): Promise<void> {
  setFlagsFromString('--expose-gc');
  const gc = runInNewContext('gc') as () => void;
  for (let i = 0; i < 5; i++) {
    await new Promise(done => setTimeout(done));
    gc();
  }
  await new Promise(done => setTimeout(done));
}

test('shapes that nobody holds any more are freed', async () => {
  const box = K.boxBetween([0, 0, 0], [9, 9, 9]);
  const bored = K.cut(box, [K.cylinder(2, 20, [4, 4, -5], [0, 0, 1])]);
  const wall = K.facesOf(bored).find(face => K.surfaceType(face) === 'CYLINDRE')!;
  // Whatever shares the wall's surface counts as one that holds it.
  const surface = oc().BRep_Tool.Surface(wall.wrapped);
  await collect();
  const held = surface.GetRefCount();
  for (let i = 0; i < ROUNDS; i++) {
    const notched = K.cut(bored, [K.boxBetween([3, 3, 0], [5, 9, 1 + i])]);
    K.meshShape(notched, 0.1, 0.3);
    K.facesOf(notched).map(face => K.normalAt(face));
    K.fillet(notched, K.edgesOf(notched).slice(0, 1), 0.1);
    K.splitSolids(notched, K.planeFace({ o: [0, 0, 5], x: [1, 0, 0], n: [0, 0, 1] }, [-9, -9], [9, 9]));
    K.writeStep([notched]);
    K.scaled(K.mergeFaces(notched), 2, [0, 0, 0]);
  }
  expect(surface.GetRefCount()).toBeGreaterThan(held + 5 * ROUNDS);
  await collect();
  // Some tools of the kernel keep what they looked at last.
  expect(surface.GetRefCount()).toBeLessThan(held + ROUNDS);
});

test('builders are freed also where the kernel has come to need more than 2 GB', () => {
  const kernel = oc();
  const fillers = Array.from({ length: 66 }, () => new kernel.NCollection_Array1_double(2 ** 22));
  // The first ones still lie in gaps below.
  const builders = Array.from({ length: 30_000 }, () => new kernel.BRepBuilderAPI_MakeWire());
  try {
    for (const builder of builders) builder.delete();
  } finally {
    for (const filler of fillers) filler.delete();
  }
});
