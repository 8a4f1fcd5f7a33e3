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

test('a file dialog that the user opened stays, and holds up no script', async () => {
  const run = (code: string) => program.api('/run', { lang: 'js', code });
  const long = run('await new Promise(done => (globalThis.wake = done)); return 1');
  await program.page.waitForFunction('globalThis.wake');
  await program.page.keyboard.down('Control');
  await program.page.keyboard.press('s');
  await program.page.keyboard.up('Control');
  await program.page.waitForSelector('dialog.files input:focus');
  const next = run('return kn.bodyNames().length');
  await program.page.evaluate('wake()');
  expect([(await long).result.result, (await next).result.result]).toEqual([1, 1]);
  expect(await program.page.$('dialog.files')).not.toBeNull();
  await program.page.keyboard.press('Escape');
});

test('after a crash the start says what is left of the work, once', async () => {
  // What windows with unsaved work leave behind when they are not closed.
  const copied = Date.UTC(2026, 4, 3, 14, 32);
  const left = [
    { window: 'a', name: 'Untitled', since: copied - 9 },
    { window: 'b', name: 'Hinge', since: copied + 9 },
  ];
  const copies = ['a', 'b'].map(window => ({ session: window, window, name: 'Lid', t: copied, doc: '{}' }));
  await program.page.evaluate(
    async (left, copies) => {
      const put = async (
        name: string,
        store: string,
        records: object[],
        made?: (db: IDBDatabase) => void,
      ) => {
        const opening = indexedDB.open(name, 1);
        const db = await new Promise<IDBDatabase>(done => {
          opening.onupgradeneeded = () => made?.(opening.result);
          opening.onsuccess = () => done(opening.result);
        });
        const writing = db.transaction(store, 'readwrite');
        for (const record of records) writing.objectStore(store).put(record);
        await new Promise(done => (writing.oncomplete = done));
        db.close();
      };
      await put('kelderon.windows', 'unsaved', left);
      await put('kelderon.recovery', 'copies', copies, db =>
        db.createObjectStore('copies', { keyPath: 'session' }).createIndex('t', 't'),
      );
    },
    left,
    copies,
  );
  program = await startProgram({ folder: await program.stop(true) });
  await program.page.waitForSelector(
    '.toast::-p-text(Recover Documents holds “Lid” as it was at 5/3/2026, 2:32)',
  );
  await program.page.waitForSelector('.toast::-p-text(“Hinge” had changes that were not saved, and no copy)');
  program = await startProgram({ folder: await program.stop(true) });
  expect(await program.page.$('.toast::-p-text(Recover Documents)')).toBeNull();
});
