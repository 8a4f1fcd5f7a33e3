/*
 * Times the steps of machining, from flat offsets and height fields to toolpaths, G-code and the
 * replay of stock. The kernel has to be loaded before the part is built from its solids. One
 * context made from that part then serves all the later timings. Posting and replay get long
 * computed paths, set into a real operation.
 */
import { test } from 'vitest';
import { polar, TAU } from '../../src/base/vec2';
import { toolOffsetField } from '../../src/engine/cam/geometry/fields';
import { block, contextOf, machined, post } from '../../src/engine/cam/parts.test-kit';
import { postProcess } from '../../src/engine/cam/post';
import { offsetRegion, rect } from '../../src/engine/cam/geometry/regions';
import { Replay } from '../../src/engine/cam/stock';
import type { ToolpathMove } from '../../src/engine/cam/types';
import { cut, fuse, sphere } from '../../src/engine/kernel/occt';
import { loadKernel } from '../../src/engine/kernel/occt/node';
import { ms, report, timeOf } from '../measure';

test('machining', async () => {
  await loadKernel();
  const timed = (what: string, run: () => void) => report(what, ms(timeOf(run)));
  // The minus sign runs the 46 points of a hole clockwise.
  const hole = (k: number) =>
    Array.from({ length: 46 }, (_, i) =>
      polar([15 + 17 * (k % 5), 12 + 18 * Math.floor(k / 5)], 4, (-i * TAU) / 46),
    );
  // 4 corners and 15 holes of 46 points make 694, the 700 of the label.
  const plate = [rect(0, 0, 100, 60), ...Array.from({ length: 15 }, (_, k) => hole(k))];
  timed('1,000 offsets of 700 points', () => Array.from({ length: 1000 }, () => offsetRegion(plate, -7)));

  const ctx = contextOf(
    fuse([
      cut(block(200, 200, 20), [post(30, 30, 30, 0, 20)]),
      cut(sphere(50, [100, 100, 0]), [block(200, 200, 60, [0, 0, -60])]),
    ]),
  );
  // A side of 200 at 0.2 gives 1,000 points, so the field has about a million.
  const field = ctx.heightField(0.2);
  timed('tool-offset field of a million points', () => toolOffsetField(field, ctx.tools[4]));
  timed('clearing 200 × 200 × 50 in 25 levels', () => machined(ctx, 'adaptive', 1, { stepdown: 2 }));
  timed('parallel finishing with step 1', () => machined(ctx, 'parallel', 5));

  // x swings between 1 and 199 while y climbs from 0 to just under 200, all at height 40.
  const moves = (length: number) =>
    Array.from(
      { length },
      (_, i): ToolpathMove => ({ k: 'c', x: 100 + 99 * Math.sin(i / 130), y: (200 * i) / length, z: 40 }),
    );
  // Only the toolpath is replaced; the other fields come from a machined face operation, so that
  // posting and replay find a complete record.
  const [short, long] = [2e5, 5e5].map(n => ({
    ...machined(ctx, 'face', 1),
    toolpath: { moves: moves(n), length: 0, time: 0 },
  }));
  timed('posting 500,000 moves', () => postProcess(ctx.setup, [long], ctx, { post: 'haas' }));
  timed('to the end of 200,000 moves', () => new Replay([short], ctx.tools, ctx.stock).seek(Infinity));
});
