// What people draw, times what they do to it next, by pointer and keys in the built program: all sizes that were
// typed before still hold, and the solid is as large as arithmetic says. `PAIRS=.` tries every pair, `PAIRS=slot`
// those with the word in their names, and `LOOK=folder` takes a picture at the end of each.
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import type { SketchConstraint, SketchEntity } from '../../../src/engine/sketchcore';
import { type Program, startProgram } from '../../program';
import { DRAWN } from './drawn';
import { handOf } from './hand';
import { measure } from './measure';
import { NEXT } from './next';

const { PAIRS, LOOK } = process.env;
const ALL = Object.entries(DRAWN).flatMap(([what, drawn]) =>
  Object.entries(NEXT)
    .filter(([, { fits }]) => !fits || fits(drawn))
    .map(([then, { does }]) => ({ name: `${what}, ${then}`, drawn, does })),
);
/** Each time some, of all rows and columns. */
const pairs = ALL.filter(({ name }, i) => (PAIRS ? name.match(PAIRS) : i % 7 === 0));

let program: Program;
const hand = handOf(() => program);
beforeAll(async () => {
  program = await startProgram();
  await program.page.setViewport({ width: 1200, height: 760 });
  // Nobody looks, and a picture takes most of the time.
  const inPlace = 'for (const one of [scene, camera]) one.updateMatrixWorld()';
  if (!LOOK) await hand.run(`__V.renderer.render = (scene, camera) => { ${inPlace} }`);
  await hand.run('__V.animDur = 0');
});
afterAll(() => program?.stop());
beforeEach(async () => {
  await hand.press('Escape', 'Escape');
  await hand.script('kn.newDocument()');
  await hand.button('sketch');
  await hand.click([40, 30]);
});
afterEach(async ({ task }) => {
  if (LOOK) await hand.page().screenshot({ path: `${LOOK}/${task.name}.png` });
});

test.each(pairs)('$name', async ({ drawn, does }) => {
  const known = await drawn.draw(hand);
  const area = await does(hand, { ...drawn, area: drawn.area ?? (() => known!) });
  await hand.build();
  const { entities, constraints } = (await hand.run(`A.features.find(f => f.type === 'sketch')`)) as {
    entities: SketchEntity[];
    constraints: SketchConstraint[];
  };
  const sizes = constraints.filter(({ v }) => v !== undefined);
  expect(sizes.map(dim => measure(dim, entities))).toEqual(sizes.map(({ v }) => expect.closeTo(v!, 4)));
  expect(await hand.covered()).toBeCloseTo(area, 2);
});
