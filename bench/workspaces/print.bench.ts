/*
 * Times the way from a solid to G-code, for printing and for turning. One computed column serves
 * both print tests: the first hands its mesh straight to the engine, the second writes it to an
 * STL file and loads it as a user would. In the window the time is set beside that of PrusaSlicer
 * on the same file. The turning test needs the kernel loaded, as its shaft is made of solids.
 */
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { test } from 'vitest';
import { TAU } from '../../src/base/vec2';
import { makeContext } from '../../src/engine/cam/context';
import { contextOf, machined, post } from '../../src/engine/cam/parts.test-kit';
import { postProcess } from '../../src/engine/cam/post';
import { newSetup } from '../../src/engine/cam/records';
import { defaultTools } from '../../src/engine/cam/sample-tools';
import { fuse } from '../../src/engine/kernel/occt';
import { loadKernel } from '../../src/engine/kernel/occt/node';
import type { TriMesh } from '../../src/engine/meshops/mesh';
import { stlBytes } from '../../src/engine/meshops/stl';
import { startProgram } from '../../tests/program';
import { asUser } from '../../tests/user';
import { ms, report, timeOf } from '../measure';

/** A twisted, fluted column 100 high: no two of its layers are alike. */
function column(around = 250, up = 200): TriMesh {
  // Points are stored ring by ring, 201 rings of 250, so point i of ring j is j * around + i. The
  // two centres of the ends follow at 50,250 and 50,251.
  const [pos, idx]: number[][] = [[], []];
  for (let j = 0; j <= up; j++)
    for (let i = 0; i < around; i++) {
      const angle = (TAU * i) / around;
      // The radius stays between 18 and 32, so the box of 32 to each side given in the slicing
      // test holds the column.
      const r = 25 + 3 * Math.sin(6 * angle + j / 20) + 4 * Math.sin(j / 30);
      pos.push(r * Math.cos(angle), r * Math.sin(angle), (100 * j) / up);
      // The remainder closes the ring: after point 249 comes point 0 of the same ring.
      const [a, b, centre] = [j * around + i, j * around + ((i + 1) % around), (up + 1) * around];
      // Below the top each step adds two triangles of the wall, and on the last ring one of the
      // lid. That is 100,000 for the wall and 250 for each end.
      idx.push(...(j < up ? [a, b, b + around, a, b + around, a + around] : [a, b, centre + 1]));
      // The bottom is wound the other way round from the lid, so that its triangles face down and
      // out.
      if (!j) idx.push(b, a, centre);
    }
  // The centres have to be added in this order, bottom and then top, as the lid uses centre + 1.
  return { pos: Float64Array.from([...pos, 0, 0, 0, 0, 0, 100]), idx: Uint32Array.from(idx) };
}

test('slicing', () => {
  const mesh = column();
  const body = { key: 'b', mesh, faces: [], signature: '' };
  const ctx = makeContext(
    newSetup(),
    [{ ...body, box: { min: [-32, -32, 0], max: [32, 32, 100] } }],
    defaultTools(),
  );
  // Both the toolpath and its G-code lie inside the clock.
  const ours = timeOf(() => postProcess(ctx.setup, [machined(ctx, 'additive', 62)], ctx));

  report('100,000 triangles in 500 layers, to G-code, on one processor', ms(ours));
});

test('slicing in the window, with all processors', async () => {
  const { pos, idx } = column();
  const program = await startProgram({ files: { 'column.stl': stlBytes(pos, idx) } });
  const { run, script, chooseFile } = asUser(() => program);
  await run("kelderonUI.runCommand('insmesh')");
  await chooseFile(join(program.home, 'column.stl'));
  // The file is read after the chooser returns, so the setup must wait until the body is there.
  await program.page.waitForFunction('__A.result.bodies.length');
  await script("kn.camSetup(); kn.camOperation('additive')");
  // The clock covers generating and posting, and runs in the page, so the call from the test is
  // not counted.
  const slice = `(async () => {
    const setup = __CAM.camSetup();
    const begun = performance.now();
    await __CAM.generateAll(setup);
    __CAM.postProcess(setup, setup.ops, __camCtx(setup), {});
    return performance.now() - begun;
  })()`;
  // The options are split at spaces below, so no value may hold one. Layers of 0.2 in a height of
  // 100 are about 500.
  const alike =
    '--layer-height 0.2 --first-layer-height 0.25 --perimeters 2 --fill-density 20% --fill-pattern rectilinear';
  const theirs = () =>
    timeOf(() => spawnSync('prusa-slicer', ['-g', ...alike.split(' '), 'column.stl'], { cwd: program.home }));
  for (const time of ['for the first time', 'after a change', 'after another']) {
    // Our run is awaited before the other starts, so the two do not compete for the processors.
    const [ours, other] = [(await program.page.evaluate(slice)) as number, theirs()];
    report(`the same in the window, ${time}`, ms(ours), `${(ours / other).toFixed(2)} × prusa-slicer`);
  }
  await program.stop();
});

test('turning', async () => {
  await loadKernel();
  // The seven posts shrink from 50 to 20 while their length grows from 15 to 105, so each sticks
  // out 15 beyond the one before. That leaves 7 round faces, 7 facing the far end and 1 at the
  // base.
  const shaft = fuse(Array.from({ length: 7 }, (_, i) => post(50 - 5 * i, 0, 0, 0, 15 * (i + 1))));
  report(
    'profile and roughing of a shaft with 15 faces',
    ms(timeOf(() => machined(contextOf(shaft), 'turnrough', 70))),
  );
});
