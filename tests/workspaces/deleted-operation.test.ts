/*
 * Checks that deleting the first of three operations while toolpaths are being generated does not
 * shift the results onto its neighbours.
 */
import { afterAll, expect, test } from 'vitest';
import { closePages } from '../browser';
import { openWindow } from '../window';

afterAll(closePages);

test('the others keep their own toolpaths when an operation is deleted that waits for its own', async () => {
  const page = await openWindow('workspaces/manufacture/generation', 'workspaces/manufacture/services');
  // `before` leaves out the first operation, which is the one deleted. The deletion falls between
  // the start of generated() and its await, while work is pending; matching results by position
  // would give the others wrong lengths.
  const [made, before] = (await page.evaluate(`(async () => {
    A.features = [{ id: 'b', type: 'box', name: 'Box', w: 40, d: 30, h: 9 }];
    rebuild();
    for (const kind of ['face', 'adaptive', 'contour2d']) cam.operation(kind);
    const [setup] = A.cam.setups;
    const lengths = () => setup.ops.map(({ toolpath }) => toolpath.moves.length);
    const [, ...before] = lengths();
    const ops = [...setup.ops];
    invalidate(ops);
    const done = generated(setup, ops);
    setup.ops.shift();
    await done;
    return [lengths(), before];
  })()`)) as [number[], number[]];
  expect(made).toEqual(before);
});
