// What of simulation needs the window: results that move, and work that is shared among workers.
import { afterAll, test } from 'vitest';
import { closePages } from '../../tests/browser';
import { openWindow } from '../../tests/window';
import { ms, report } from '../measure';

afterAll(closePages);

test('an animated result', async () => {
  const page = await openWindow(
    ...['stage', 'results/paint', 'results/draw'].map(name => `workspaces/simulation/${name}`),
  );
  const [asked, drawn] = (await page.evaluate(`{
    // Small triangles in 625 rows of 640.
    const positions = new Float32Array(3 * 1_200_000).map((_, at) => {
      const [triangle, corner] = [Math.floor(at / 9), Math.floor(at / 3) % 3];
      return [(triangle % 640) + (corner === 1), Math.floor(triangle / 640) + (corner === 2), 0][at % 3] / 10;
    });
    const geometry = movable(positions, positions.map(mm => mm / 50));
    geometry.computeVertexNormals();
    simGroup.add(painted(geometry, new Float32Array(1_200_000).map(Math.random), { at: share => share }));
    A.viewer.world.add(simGroup);
    const gl = A.viewer.renderer.getContext();
    const frames = Array.from({ length: 9 }, (_, i) => {
      const begun = performance.now();
      deform(i / 8);
      A.viewer.tick();
      const asked = performance.now() - begun;
      gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
      return [asked, performance.now() - begun];
    });
    frames.sort((a, b) => a[1] - b[1])[4]
  }`)) as number[];
  report('a frame of 1.2 million moving corners (16 ms)', ms(drawn), `${ms(asked)} without the graphics`);
  await page.close();
});

test('the best gate', async () => {
  const page = await openWindow(
    'workspaces/simulation/kinds/molding',
    ...['mesh/voxelize', 'moulding/cavity', 'moulding/gates'].map(name => `engine/fem/${name}`),
  );
  const time = await page.evaluate(`(async () => {
    const grid = { nx: 390, ny: 192, nz: 8, hx: 100 / 390, hy: 50 / 192, hz: 2 / 8, x0: 0, y0: 0, z0: 0 };
    const cavity = cavityOf(meshOfCells(grid, new Uint8Array(390 * 192 * 8).fill(1)), []);
    const begun = performance.now();
    await bestGate(cavity, shareOut);
    return performance.now() - begun;
  })()`);
  report('the gate search on 600,000 cells in workers (3000 ms)', ms(time as number));
});
