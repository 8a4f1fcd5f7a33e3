// What a program for chamfers leaves of the part, which is known by formula.
import { beforeAll, expect, test } from 'vitest';
import { chamfer, edgesOf, fuse, pointOnEdge } from '../../kernel/occt';
import { loadKernel } from '../../kernel/occt/node';
import type { KernelShape } from '../../kernel/types';
import { readProgram } from '../checker.test-kit';
import { block, contextOf, machined } from '../parts.test-kit';
import { postProcess } from '../post';
import { Remover } from '../remover.test-kit';

beforeAll(loadKernel);

/** With the straight edges broken whose middles are given. */
const broken = (shape: KernelShape, size: number, middles: [number, number, number][]) =>
  chamfer(
    shape,
    edgesOf(shape)
      .filter(edge =>
        middles.some(at => Math.hypot(...pointOnEdge(edge, 0.5).map((v, i) => v - at[i])) < 1e-6),
      )
      .map(edge => ({ edge, distance: size })),
  );

type Height = (x: number, y: number) => number;

// biome-ignore format: a table
test.each<[string, number, () => KernelShape, Height, string | undefined]>([
  ['the two long edges', 1.7, () => broken(block(71.3, 29.4, 14.6), 1.7, [[35.65, 0, 14.6], [35.65, 29.4, 14.6]]),
    (_, y) => 14.6 - Math.max(0, 1.7 - y, y - 27.7), undefined],
  ['one edge that runs into an inner corner', 1.1, () => broken(fuse([block(50, 20, 12), block(20, 50, 12)]), 1.1, [[35, 20, 12]]),
    (x, y) => (x > 20 ? 12 - Math.max(0, y - 18.9) : 12), 'not cut all round'],
  ['none', 0.8, () => block(31, 23, 9), (x, y) => 9 - Math.max(0, 0.8 - x, 0.8 - y, x - 30.2, y - 22.2), undefined],
])('a model that breaks %s gets just that', (_, size, make, height, warning) => {
  const ctx = contextOf(make());
  const op = machined(ctx, 'chamfer2d', 24, { chamferWidth: size });
  const text = postProcess(ctx.setup, [op], ctx, { post: 'linuxcnc' });
  const { min, max } = ctx.modelBox;
  const stock = new Remover({ min: [min[0] + 0.03, min[1] + 0.03, min[2]], max }, 0.2);
  for (const { tool, moves } of readProgram(text, ctx)) stock.run(tool, moves);

  let [gouge, most] = [0, 0];
  stock.h.forEach((stands, k) => {
    const [x, y] = [0.03 + 0.2 * (k % stock.nx), 0.03 + 0.2 * Math.floor(k / stock.nx)];
    // Into the inner corner no round tool gets, and beside the L is air.
    if (x > 20 && y > 20 && warning) return;
    gouge = Math.max(gouge, height(x, y) - stands);
    if (!warning) most = Math.max(most, stands - height(x, y));
  });
  expect([gouge < 0.03, most < 0.03]).toEqual([true, true]);
  expect(Math.min(...stock.h)).toBeLessThan(max[2] - 0.9 * size);
  expect(op.toolpath!.warning ?? '').toContain(warning ?? '');
  if (!warning) expect(op.toolpath!.warning).toBeUndefined();
});
