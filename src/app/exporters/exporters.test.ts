import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../engine/kernel/occt/node';
import { rebuild } from '../document/rebuild';
import { A } from '../state';
import { exportSTL } from './stl';
import { exportOBJ } from './obj';
import { exportGLB } from './glb';
import { exportSTEP2 } from './step';
import { export3MF } from './threemf';

beforeAll(loadKernel);
test('x', async () => {
  A.features = [
    { id: 'a', type: 'box', w: 10, d: 10, h: 10 },
    { id: 'b', type: 'box', w: 10, d: 10, h: 10, at: [20, 0, 0] },
  ];
  rebuild();
  const s = exportSTL();
  expect(s.length).toBe(1284);
  console.log(exportOBJ().split('\n').slice(0, 40).join('\n'));
  const d = new TextDecoder();
  console.log(d.decode(export3MF()).slice(0, 4000));
  console.log(d.decode(await exportSTEP2(A.result.bodies)).slice(0, 1500));
  console.log(d.decode((await exportGLB()).slice(20, 1000)));
});
