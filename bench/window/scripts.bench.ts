// Scripts in the whole program, from the request to its answer.
import { test } from 'vitest';
import { startProgram } from '../../tests/program';
import { ms, report } from '../measure';

test('scripts', async () => {
  const program = await startProgram();
  const time = async (code: string) => {
    const start = performance.now();
    const { error } = await program.api('/run', code);
    if (error) throw new Error(error);
    return ms(performance.now() - start);
  };
  report('first Python script', await time('import kelderon as kn'));
  report('the next one', await time('import kelderon as kn'));
  report(
    'a plate with 100 holes, one feature each',
    await time(`kn.box(200, 100, 10)
for i in range(100): kn.hole(-90 + 20 * (i % 10), -45 + 10 * (i // 10), 10, 5)`),
  );
  await program.stop();
}, 120_000);
