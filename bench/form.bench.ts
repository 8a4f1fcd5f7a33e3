import { test } from 'vitest';
import { cageToBRep, primPlane, primTorus, subdivideN } from '../src/engine/form';
import { loadKernel } from '../src/engine/kernel/occt/node';
import { median, ms, report, timeOf } from './measure';

test('forms', async () => {
  await loadKernel();
  const grid = primPlane(100, 100, 100, 100);
  report('10,000 faces subdivided twice', ms(median(() => subdivideN(grid, 2))));
  report('1,600 patches to a solid', ms(timeOf(() => cageToBRep(primTorus(120, 40, 25, 16)))));
});
