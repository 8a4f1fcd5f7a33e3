import { test } from 'vitest';
import { cageToBRep, primPlane, primTorus, subdivideN } from '../../src/engine/form';
import { loadKernel } from '../../src/engine/kernel/occt/node';
import { editing } from '../../src/workspaces/form/form-ui.test-kit';
import { median, ms, report, timeOf } from '../measure';

test('forms', async () => {
  await loadKernel();
  const grid = primPlane(100, 100, 100, 100);
  report('10,000 faces subdivided twice', ms(median(() => subdivideN(grid, 2))));
  report('1,600 patches to a solid', ms(timeOf(() => cageToBRep(primTorus(120, 40, 25, 16)))));
  const { ui } = editing(primPlane(700, 700, 70, 70));
  let x = 50;
  const hover = () =>
    ui.onMove({ clientX: (x += 100), clientY: 50, shiftKey: false, ctrlKey: false, buttons: 0 });
  report('first hover on 5,000 vertices', ms(timeOf(hover)));
  report('each further one', ms(median(hover)));
});
