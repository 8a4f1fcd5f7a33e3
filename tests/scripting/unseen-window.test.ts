// Calls from outside while the window would ask for a path that nobody can see.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';

let program: Program;
beforeAll(async () => {
  program = await startProgram();
});
afterAll(() => program?.stop());

test('without a window a missing path is refused in words, and nothing else waits for it', async () => {
  const run = (code: string) => program.api('/run', { lang: 'js', code });
  await run('kn.box(10, 10, 10)');
  const answers = await Promise.all([
    program.api('/export', { format: 'stl' }),
    run('return kn.bodyNames()'),
  ]);
  expect(answers[0].error).toMatch(/^Name a path/);
  expect(answers[1].result.result).toMatchObject([{ name: 'Body1' }]);
  expect((await run('await kn.export(undefined, "stl")')).error).toMatch(/^Name a path/);
  expect((await run('return 7')).result.result).toBe(7);
});

test('after a crash the start says where the work is, once', async () => {
  // What a window with unsaved work leaves behind when it is not closed.
  await program.page.evaluate(`localStorage.setItem('kelderon.unsaved', '["kelderon.window.gone"]')`);
  program = await startProgram({ folder: await program.stop(true) });
  await program.page.waitForSelector('.toast::-p-text(File › Recover Documents holds the work)');
  program = await startProgram({ folder: await program.stop(true) });
  expect(await program.page.$('.toast::-p-text(Recover Documents)')).toBeNull();
});
