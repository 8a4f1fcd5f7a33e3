// Long work in a worker, tried with a real job: its answer, its failure, and the two ways to stop it.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closePages } from '../browser';
import { inWindow, openWindow } from '../window';

let page: Page;
/**
 * The page is handed over as a function because it is not assigned until beforeAll has run.
 */
const { run, press } = inWindow(() => page);

beforeAll(async () => {
  page = await openWindow(
    'app/jobs/index',
    'app/document/file',
    'app/exporters/export-as',
    'app/insert/arriving',
    'app/insert/models',
    'workspaces/assembly/commands/components',
    'engine/importers/read-mesh.job',
    'engine/cam/toolpaths.job',
    'engine/cam/records',
    'engine/cam/sample-tools',
    'ui/messages',
  );
  // These helpers live in the window, since the tests below send their code there as text. The
  // closing 0 gives the evaluation a plain number as its value instead of a function.
  await run(`globalThis.read = text => runJob(readMeshFile, { data: btoa(text), format: 'obj' }, { label: 'Reading' })
    globalThis.TRIANGLE = 'v 0 0 0\\nv 9 0 0\\nv 0 9 0\\nf 1 2 3\\n'
    globalThis.said = () => document.getElementById('status').textContent; 0`);
});
afterAll(closePages);

test('a worker answers what the function itself does, and fails as it does', async () => {
  const direct = await run(`JSON.stringify(readMeshFile({ data: btoa(TRIANGLE), format: 'obj' }))`);
  expect(await run('read(TRIANGLE).then(JSON.stringify)')).toBe(direct);
  // The input null makes the function throw inside the worker, and the error has to reach the
  // caller with its text. The status line must be back at Ready after a failure too.
  await expect(run(`runJob(readMeshFile, null, { label: 'Reading' })`)).rejects.toThrow(/null/);
  expect(await run('said()')).toBe('Ready');
});

// The replaced Worker swallows the message that carries the work, so the job cannot finish first.
// Terminating waits until a lock request is pending, because a browser releases the locks of a
// worker that ends, and that lets the waiting request through. The real class is put back
// whichever way the job ends.
test('a worker that dies is missed', async () => {
  // One that never gets its work cannot end before it dies.
  const reading = run(`(async () => {
    const Real = Worker;
    let worker;
    globalThis.Worker = class extends Real {
      constructor(...given) {
        super(...given);
        worker = this;
      }
      postMessage() {}
    };
    const reading = read(TRIANGLE).finally(() => (globalThis.Worker = Real));
    while (!(await navigator.locks.query()).pending.length) await new Promise(next => setTimeout(next, 10));
    worker.terminate();
    return reading;
  })()`);
  await expect(reading).rejects.toThrow('Reading: the work has ended by itself');
  expect(await run('said()')).toBe('Ready');
});

test.each([
  ['Escape', `dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))`],
  ['another design', 'newDoc()'],
])('%s stops a job, which then has no result', async (_, stop) => {
  // Nothing is awaited between the start and the stop, so the job cannot have delivered its answer
  // in between. A stopped job resolves to null and does not reject.
  const seen = await run(`(async () => {
    const result = read(TRIANGLE);
    const during = said();
    ${stop};
    return [during, await result, said()];
  })()`);
  expect(seen).toEqual(['Reading… (Esc stops)', null, 'Reading: stopped']);
});

test('with a question open Escape stops the job first, and then leaves the question', async () => {
  // Without the closing 0 the value would be the promise of the answer, and the call would wait
  // for a question that nobody has answered yet.
  await run(`globalThis.asked = ask('Name', 'Lid'); 0`);
  await page.waitForSelector('#modal input:focus');
  // The key is sent from the focused input and bubbles, so it passes the question on its way up,
  // as a real key would. It goes out in the same script that starts the job, before the job can
  // end.
  const stopped = await run(`(async () => {
    const result = read(TRIANGLE);
    const key = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true });
    document.activeElement.dispatchEvent(key);
    return [await result, modalOpen()];
  })()`);
  expect(stopped).toEqual([null, true]);
  // With no job left to stop, the second Escape reaches the question, which then resolves to null.
  await press('Escape');
  expect(await run('Promise.all([asked, modalOpen()])')).toEqual([null, false]);
});

test('the workers that share a job end with it', async () => {
  // Workers are counted by the locks they hold. Escape is sent only once more than one is at work,
  // and the script then waits for the count to reach zero. The body is 150 high and the layers
  // 0.04, which makes 3750 layers, enough to keep the job busy until then.
  const seen = await run(`(async () => {
    const workers = async () => (await navigator.locks.query()).held.filter(({ name }) => name.includes('.job.')).length;
    const until = async right => { while (!right(await workers())) await new Promise(next => setTimeout(next, 20)); };
    const pos = Float64Array.of(0, 0, 0, 90, 0, 0, 0, 90, 0, 30, 30, 150);
    const body = { key: 'b', mesh: { pos, idx: Uint32Array.of(0, 2, 1, 0, 1, 3, 1, 2, 3, 2, 0, 3) }, faces: [], signature: '',
      box: { min: [0, 0, 0], max: [90, 90, 150] } };
    const op = { ...newOp('additive', 1, 'tool62'), layerHeight: 0.04, infill: 100 };
    const input = { setup: { ...newSetup(), ops: [op] }, bodies: [body], tools: defaultTools(), wanted: [op.id] };
    const result = runJob(toolpaths, input, { label: 'Slicing' });
    await until(count => count > 1);
    dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
    const answer = await result;
    await until(count => !count);
    return [answer, said()];
  })()`);
  expect(seen).toEqual([null, 'Slicing: stopped']);
});

// Each row holds the code that begins some slow work and the words of the message that must
// follow. The code is pasted into the function below, so it can use that function's own names,
// such as design.
test.each([
  ['a file that is being read', 'insertMesh()', 'part.obj was left out'],
  ['a design that is being read', 'insertComponentFile()', 'lid.kelderon was left out'],
  ['the rest of the dropped files', `takeDropped([1, 2].map(n => new File([TRIANGLE], n + '.obj')))`, '2.obj was left out'],
  ['an export that waits for a mesh', `(loadDoc(design({ type: 'import', id: 'm', format: 'obj', data: btoa(TRIANGLE) })), exportAs('stl'))`,
    'The export was stopped'],
])('%s has nothing to do with the next design', async (_, begin, words) => {
  // The next design is loaded while the work is still under way, and only then is the work
  // awaited. The host's file functions are replaced by ones that answer at once and record what is
  // saved, and the real host is put back before the results are read.
  const seen = await run(`(async () => {
    const design = (...features) => JSON.stringify({ app: 'Kelderon', features });
    const host = globalThis.kelderonHost;
    const picked = { path: 'part.obj', base64: btoa(TRIANGLE), size: TRIANGLE.length };
    const written = [];
    const openFile = async () => ({ path: 'lid.kelderon', text: design({ type: 'box', id: 'lid' }) });
    globalThis.kelderonHost = { ...host, openFile, openBinary: async () => picked, saveFile: async file => void written.push(file) };
    const work = ${begin};
    loadDoc(design({ type: 'box', id: 'next', x: 1, y: 1, z: 1 }));
    await work;
    globalThis.kelderonHost = host;
    const said = [...document.querySelectorAll('.toast')].map(({ textContent }) => textContent);
    return [A.features.map(({ id }) => id), written.length, said.filter(text => text.includes('${words}: another design was opened')).length];
  })()`);
  // Only the next design's box is there, nothing was written, and the message came exactly once.
  expect(seen).toEqual([['next'], 0, 1]);
}); // biome-ignore format: a table
