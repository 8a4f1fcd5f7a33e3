// How long the home screen takes to list a project folder of 500 designs of 5 MB.
import { linkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'vitest';
import { startProgram } from '../../tests/program';
import { buildIfStale } from '../../tools/build.js';
import { ms, report } from '../measure';

const DESIGNS = 500;

test('home screen', async () => {
  buildIfStale();
  const program = await startProgram();
  await program.api('/run', { lang: 'js', code: 'kn.box(60, 40, 25)' });
  const { thumb, ...design } = JSON.parse((await program.page.evaluate('__T.docJSON()')) as string);
  const file = join(program.home, 'large');
  writeFileSync(file, JSON.stringify({ ...design, comments: 'x'.repeat(5e6), thumb }, null, 1));
  for (let n = 0; n < DESIGNS; n++) linkSync(file, join(program.home, `Parts/Design ${n}.kelderon`));

  for (const visit of ['the first visit', 'the second visit']) {
    // The cards of the visit before stay on show meanwhile; one new design tells that the list is fresh.
    linkSync(file, join(program.home, `Parts/${visit}.kelderon`));
    const time = await program.page.evaluate(async name => {
      const begun = performance.now();
      document.getElementById('homebutton')!.click();
      do await new Promise(requestAnimationFrame);
      while (!document.querySelector(`.design[title$="${name}.kelderon"]`));
      await new Promise(requestAnimationFrame);
      return performance.now() - begun;
    }, visit);
    report(`${DESIGNS} designs of 5 MB, ${visit}`, ms(time));
    await program.page.click('#doctab');
  }
  await program.stop();
});
