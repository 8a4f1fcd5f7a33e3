/*
 * Times a large still through the program's own interface and sets it against a small one of the
 * same scene. Each call starts a new document, so no bodies pile up.
 */
import { test } from 'vitest';
import { startProgram } from '../../tests/program';
import { ms, report } from '../measure';

test('a final still of 3840 x 2160', async () => {
  const program = await startProgram();
  const time = async (size: string) => {
    // The clock starts after the bodies are made, so it covers the rendering alone.
    const code = `kn.box(120, 70, 16); kn.cylinder(26, 50); const begun = performance.now();
      await kn.render(${JSON.stringify(`${program.home}/still.png`)}, ${size}); return performance.now() - begun;`;
    return (await program.api('/run', { lang: 'js', code: `kn.newDocument(); ${code}` })).result
      .result as number;
  };
  try {
    // This time is dropped, so that work done just once does not burden the small picture.
    await time('320, 180');
    const [small, large] = [await time('960, 540'), await time('3840, 2160')];
    report(
      '3840 x 2160, final (wanted: 10 s)',
      ms(large),
      `${(large / small).toFixed(1)} x a sixteenth of it`,
    );
  } finally {
    await program.stop();
  }
}, 600_000);
