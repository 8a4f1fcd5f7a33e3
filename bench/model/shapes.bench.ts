import { test } from 'vitest';
import { march, materialFor, neighboursOf, solveCooling, solveShapeOpt } from '../../src/engine/fem';
import { cavityOf } from '../../src/engine/fem/moulding/cavity';
import { bestGate } from '../../src/engine/fem/moulding/gates';
import { tryGates } from '../../src/engine/fem/moulding/try-gates.job';
import { block, dofsAt, endLoad } from '../../src/engine/fem/samples.test-kit';
import { generate, settingsFrom } from '../../src/engine/generative';
import { bracket } from '../../src/engine/generative/bracket.test-kit';
import { ms, report, timeOf } from '../measure';

const steel = materialFor('Steel');

test('shapes', () => {
  const mesh = block([100, 50, 25], [50, 25, 12]);
  let passes = 0;
  const time = timeOf(() => {
    passes = solveShapeOpt(mesh, steel, dofsAt(mesh, 0, 0), endLoad(mesh, 100, 2, -1000)).iterations;
  });
  report('45 passes on 15,000 cells (wanted: 10 s)', ms((45 * time) / passes), `${passes} passes run`);

  const context = bracket(20, 12_000);
  let shapes = 0;
  const run = timeOf(() => (shapes = generate(context, settingsFrom(), [steel]).shapes.length));
  report('two methods on 12,000 cells (wanted: 60 s)', ms(run), `${shapes} shapes`);
});

test('moulding and cooling', async () => {
  const plate = block([100, 50, 2], [390, 192, 8]);
  const neighbours = neighboursOf(plate);
  report('a march over 600,000 cells (wanted: 240 ms)', ms(timeOf(() => march(neighbours, null, [0]))));
  const [cavity, begun] = [cavityOf(plate, []), performance.now()];
  await bestGate(cavity, tryGates);
  report('the gate search on them in one thread (wanted: 16 s)', ms(performance.now() - begun));

  const sink = block([100, 50, 25], [96, 48, 24]);
  report(
    'cooling of 110,592 cells (wanted: 10 s)',
    ms(timeOf(() => solveCooling(sink, [{ k: 167, power: 10 }]))),
  );
});
