import { test } from 'vitest';
import { accessibility } from '../../src/engine/inspect/access.job';
import { flattenFaces } from '../../src/engine/inspect/flatten';
import { overlapOf, pairsThatMayMeet } from '../../src/engine/inspect/interference';
import { wallThickness } from '../../src/engine/inspect/thickness.job';
import { cylinder } from '../../src/engine/kernel/occt';
import { loadKernel } from '../../src/engine/kernel/occt/node';
import { ms, report, timeOf } from '../measure';

/** 400,000 triangles over a surface of two parameters from 0 to 1. */
function gridOver(at: (u: number, v: number) => number[]) {
  const [nu, nv] = [1000, 200];
  const pos = new Float32Array(3 * (nu + 1) * (nv + 1));
  const idx = new Uint32Array(6 * nu * nv);
  for (let i = 0; i <= nu; i++)
    for (let j = 0; j <= nv; j++) {
      const [a, b] = [i * (nv + 1) + j, (i + 1) * (nv + 1) + j];
      pos.set(at(i / nu, j / nv), 3 * a);
      if (i < nu && j < nv) idx.set([a, b, b + 1, a, b + 1, a + 1], 6 * (i * nv + j));
    }
  return { pos, idx };
}
const round = (turn: number, r: number) => [
  r * Math.cos(2 * Math.PI * turn),
  r * Math.sin(2 * Math.PI * turn),
];

test('analyses of 400,000 triangles, and of 100 bodies', async () => {
  const ring = gridOver((u, v) => [...round(u, 50 + round(v, 10)[0]), round(v, 10)[1]]);
  const tube = gridOver((u, v) => [...round(u, 50), 100 * v]);
  report('wall thickness', ms(timeOf(() => wallThickness([ring]))));
  report('reach', ms(timeOf(() => accessibility({ meshes: [ring], others: [], dir: [1, 0, 0] }))));
  report('flatten', ms(timeOf(() => flattenFaces([tube]))));

  await loadKernel();
  const bodies = Array.from({ length: 100 }, (_, i) => ({
    key: `${i}`,
    name: '',
    shape: cylinder(5, 10, [9 * (i % 10), 12 * Math.floor(i / 10), i % 3], [0, 0, 1]),
  }));
  report('interference, 90 pairs overlapping', ms(timeOf(() => pairsThatMayMeet(bodies).map(overlapOf))));
});
