// The assistant, the scripts window and the link folder in the built program, with a stand-in for the model.
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { line, modelServer, says } from '../../host/model-server.test-kit';
import { EXAMPLES } from '../../src/scripting/assistant/prompt';
import { type Program, startProgram } from '../program';
import { PATIENCE } from '../patience';

let program: Program;
let model: Awaited<ReturnType<typeof modelServer>>;

beforeAll(async () => {
  model = await modelServer();
  program = await startProgram({ env: { KELDERON_BRENNICK_URL: model.url } });
  await program.page.click('#assistant');
});
afterAll(async () => {
  await program.stop();
  model.close();
});

const python = (code: string) => `Like this.\n\`\`\`python\nimport kelderon as kn\n${code}\n\`\`\``;
const chat = () => program.page.$eval('.assistant .talk', talk => (talk as HTMLElement).innerText);
const shows = (text: string) => program.page.waitForSelector(`.assistant ::-p-text(${text})`);
/**
 * While a reply or its script is at work the tests click Stop; the Send button being there again
 * means that the turn is over.
 */
const idle = () => program.page.waitForSelector('.assistant [title=Send]');
const features = async () =>
  (await program.api('/state')).result.features.map((f: { type: string }) => f.type);
const textIn = (selector: string) => program.page.$eval(selector, box => (box as HTMLTextAreaElement).value);
/**
 * The newline is typed as the Enter key, which sends the message.
 */
const send = (text: string) => program.page.type('.assistant textarea', `${text}\n`);

test('a failing script is mended and checked; Undo takes back that run only', async () => {
  // One reply is used for each request: the first script fails, as a fillet of 99 cannot fit a
  // plate of 60×40×5, the second mends it, and DONE ends the check. Hence three requests below,
  // counted from the start of the server.
  model.replies.push(
    says(python('kn.box(60, 40, 5)\nkn.fillet(99, "all")')),
    says(python('kn.box(60, 40, 5)')),
    says('DONE'),
  );
  await send('a plate');
  await shows('Checked: matches your request');
  expect(await chat()).toMatch(/⚠ The script failed: [\s\S]*✓ Done: Body1 60×40×5 mm/);
  expect([await features(), model.requests.length]).toEqual([['box'], 3]);

  // The sphere comes from outside the assistant, so its own Undo refuses and both features stay.
  // Once the toolbar's Undo has removed the sphere, the same link works.
  await program.api('/run', { lang: 'js', code: 'kn.sphere(5)' });
  await program.page.click('.assistant .link');
  await program.page.waitForSelector('.toast::-p-text(changed since)');
  expect(await features()).toEqual(['box', 'sphere']);
  await program.page.click('.appbar [title^=Undo]');
  await program.page.click('.assistant .link');
  expect(await features()).toEqual([]);
});

test('a reply streams as text beside what is being typed, and Stop keeps its script from running', async () => {
  // A function in the queue is handed the open response, so the test decides when the reply goes
  // on.
  const answering = new Promise<ServerResponse>(resolve => model.replies.push(resolve));
  await send('hello');
  const response = await answering;
  await program.page.type('.assistant textarea', 'next');
  // The code block is already complete here, so only Stop keeps the box from being made. The tag
  // in front must show up as plain text.
  response.write(line(`<img src=x onerror=window.p=1>\n${python('kn.box(1, 1, 1)')} and more`));
  await shows('and more');
  await program.page.click('.assistant [title=Stop]');
  await idle();
  expect(await chat()).toContain('<img src=x onerror=window.p=1>');
  // An unset `window.p` comes back as null; two nulls mean that no handler ran and no image was
  // created.
  expect(await program.page.evaluate('[window.p, document.querySelector(".talk img")]')).toEqual([
    null,
    null,
  ]);
  expect([await textIn('.assistant textarea'), await features()]).toEqual(['next', []]);
});

test('Stop breaks off a script that is at work, and takes back its half part', async () => {
  model.replies.push(says(python('import asyncio\nkn.box(1, 1, 1)\nawait asyncio.Event().wait()')));
  await send('for ever');
  // The script waits on an event that nobody sets, so once the box is there, Stop is sure to hit
  // it halfway.
  await program.page.waitForFunction('__A.features.length === 1');
  await program.page.click('.assistant [title=Stop]');
  await shows('was taken back');
  expect(await features()).toEqual([]);
});

test('the examples that the model is given work', async () => {
  const { PI } = Math;
  // In the order of EXAMPLES, so a new example needs its volume at the same index. Rounding four
  // corners by r takes (4 - π)r² from a rectangle: the third is 4000 mm² with r = 3, 30 high, less
  // a hollow of 76×46 with r = 1, 28 high, about 21904 mm³.
  const volumes = [
    12_000 - 20 * PI * 2.25 ** 2,
    15_200 - 16 * PI * 2.75 ** 2,
    30 * (4000 - 9 * (4 - PI)) - 28 * (76 * 46 - (4 - PI)),
    30 * PI * 91 - 2 * PI * (29 / 3 + 10 / 3),
  ];
  for (const [i, [, code]] of EXAMPLES.entries()) {
    await program.api('/new', {});
    const { result } = await program.api('/run', { code });
    // The list must hold exactly one body, which is why each example gets a new design; 0 digits
    // allow a difference below 0.5 mm³.
    expect(result.bodies).toMatchObject([{ volume_mm3: expect.closeTo(volumes[i], 0) }]);
  }
});

test('a command file in the link folder drives the design', async () => {
  const link = await program.page.evaluate(() => kelderonHost!.linkDir());
  await vi.waitUntil(() => existsSync(join(link, 'status.json')), PATIENCE);
  writeFileSync(join(link, 'in', 'a.json'), '{"endpoint": "run", "lang": "js", "code": "return 6 * 7"}');
  const answer = join(link, 'out', 'a.result.json');
  await vi.waitUntil(() => existsSync(answer), PATIENCE);
  expect(JSON.parse(readFileSync(answer, 'utf8'))).toMatchObject({ ok: true, result: { result: 42 } });
});

test('scripts are stored as they are typed, and run', async () => {
  const { page } = program;
  const open = async () => {
    await page.click('.appbar [title="Scripts and Add-Ins"]');
    await page.locator('#scripts .item:nth-child(2)').click();
  };
  await page.click('.assistant footer .btn');
  await open();
  await page.$eval('#scripts textarea', box => (box.focus(), box.select()));
  await page.keyboard.type('returnXYZ42');
  // Selects XYZ, which Tab replaces by four spaces instead of moving the focus.
  await page.$eval('#scripts textarea', box => box.setSelectionRange(6, 9));
  await page.keyboard.press('Tab');
  await program.api('/new', {});
  // After a reload the text can only come from the store, not from the old text box.
  await page.reload();
  await page.waitForSelector('body.ready');
  await open();
  expect(await textIn('#scripts textarea')).toBe('return    42');
  await page.click('#scripts .primary');
  await page.waitForSelector('#scripts output::-p-text(Done)');
  expect(await page.$eval('#scripts output', output => output.textContent)).toBe('\nDone.\nResult: 42');

  // A frame stands in for a second window: it shares the store.
  await page.evaluate(() => {
    // A storage event reaches the other documents of the same origin, not the one that writes, so
    // the page itself could not set this item and notice it.
    const { localStorage } = document.body.appendChild(document.createElement('iframe')).contentWindow!;
    localStorage.setItem('kelderon.scripts', '[{"name": "Theirs", "lang": "js", "code": "1"}]');
  });
  await page.waitForSelector('#scripts .item ::-p-text(Theirs)');
});
