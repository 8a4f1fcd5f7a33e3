// The window for suppliers, against a site on this machine.
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import type { PartDownload } from '../../contract/parts';
import { findChromium } from '../shell/find-chromium.js';
import { partsWindow } from '.';
import { downloadName, takeDownload } from './downloads';

const folder = mkdtempSync(join(tmpdir(), 'kelderon-'));
const downloadsDir = join(folder, 'Downloads');
// The log goes to a file of its own, which a test below reads back.
process.env.KELDERON_LOG = join(folder, 'log');
afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));

/**
 * Each entry holds its own name as its content, so a test can work out the bytes: part.step has 9.
 */
const zip = (...names: string[]) =>
  Buffer.from(zipSync(Object.fromEntries(names.map(name => [name, strToU8(name)]))));
/**
 * One library message becomes one array of names and a model a bare name, which shows how many
 * messages were sent.
 */
const namesOf = (parts: PartDownload[]) =>
  parts.map(part => ('eda' in part ? part.eda.map(file => file.name) : part.name));

test.each([
  ['../../.bashrc', 'bashrc'],
  ['C:\\Windows\\a<b>\n.step', 'a_b_.step'],
  ['CON.pdf', '_CON.pdf'],
  ['', 'download'],
])('a site that names its file %j gets %s', (given, name) => expect(downloadName(given)).toBe(name));

// The rows: seven models, of which the limit lets five through; a library beside a STEP file,
// where the library wins; a zip with nothing of use; and bytes that go to the unpacker just
// because of their name.
test.each([
  [
    'a.zip',
    zip(...[1, 2, 3, 4, 5, 6, 7].map(n => `m/${n}.stl`)),
    ['1.stl', '2.stl', '3.stl', '4.stl', '5.stl'],
    'Inserted 1.stl, 2.stl',
  ],
  [
    'a.zip',
    zip('a.step', 'a.kicad_sym', 'a.kicad_mod'),
    [['a.kicad_sym', 'a.kicad_mod']],
    'Added the part from a.zip',
  ],
  ['a.zip', zip('a.txt'), [], 'a.zip has no STEP, STL or OBJ file inside'],
  ['a.zip', Buffer.from('not what it says it is, at all'), [], 'Could not read a.zip: not a zip file'],
])('the download %s (%#) hands over what it should', async (name, bytes, names, text) => {
  const [sent, said]: [PartDownload[], string[]] = [[], []];
  // The bytes are there at once, so fetchAgain is not needed; the two counts are merely logged.
  const ended = Promise.resolve({ state: 'completed' as const, bytes, received: 1, expected: 1 });
  const to = {
    partsDir: folder,
    downloadsDir,
    say: (line: string) => said.push(line),
    send: (part: PartDownload) => sent.push(part),
  };
  await takeDownload({ name, url: 'https://a.test/', ended, fetchAgain: vi.fn() }, to);
  // Just the last message matters, as the first one says that the download has begun.
  expect([namesOf(sent), said.at(-1)]).toEqual([names, expect.stringContaining(text)]);
});

describe('the window', { timeout: 90_000 }, () => {
  const sent: PartDownload[] = [];
  const cookies: (string | undefined)[] = [];
  // This header makes the browser download the answer instead of showing it.
  const attachment = (name: string) => ({ 'content-disposition': `attachment; filename="${name}"` });
  const ROUTES: Record<string, RequestListener> = {
    '/part': (_, reply) =>
      reply.writeHead(200, attachment('part.zip')).end(zip('part.step', 'part.stl', '__MACOSX/part.step')),
    '/sheet': (_, reply) => reply.writeHead(200, attachment('sheet.pdf')).end('%PDF'),
    '/shaky'(request, reply) {
      // The browser's own tries break off; ours asks for no cached copy.
      const ours = request.headers.pragma === 'no-cache';
      // Four bytes are promised, but the browser gets two before the socket is destroyed, so its
      // download fails and takeDownload has to fetch the file itself.
      reply.writeHead(200, { ...attachment('bolt.stl'), 'content-length': 4 });
      if (ours) cookies.push(request.headers.cookie);
      if (ours) reply.end('bolt');
      else reply.write('bo', () => setTimeout(() => reply.destroy(), 100));
    },
  };
  const server = createServer((request, reply) => {
    // The query is cut off, so /part?token=secret still finds its route while the token stands in
    // the address of the download.
    const route = ROUTES[request.url!.split('?')[0]];
    if (route) return route(request, reply);
    const links = ['part?token=secret', 'sheet', 'shaky'].map(
      to => `<a id="${to.split('?')[0]}" href="/${to}">${to}</a>`,
    );
    // The page allows no scripts of its own and no plain strings where the browser wants trusted
    // types, so the bars have to work under a strict policy.
    const policy = "default-src 'none'; require-trusted-types-for 'script'";
    reply.writeHead(200, {
      'content-type': 'text/html',
      'set-cookie': 'login=1',
      'content-security-policy': policy,
    });
    reply.end(`${links.join(' ')} <a id="tab" href="/other" target="_blank">tab</a>`);
  });
  let parts: ReturnType<typeof partsWindow>;
  let browser: Browser;
  let page: Page;
  const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 60_000, interval: 100 });
  // Clicks from within the page, so it does not matter where the link lies on the screen.
  const click = (id: string) => page.evaluate(`document.getElementById('${id}').click()`);

  beforeAll(async () => {
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
    const profile = join(folder, 'profile');
    const sites = ['first', 'second'].map(id => ({ id, name: id, url: url + id, tip: 'A tip.' }));
    const send = (part: PartDownload) => sent.push(part);
    parts = partsWindow({
      program: findChromium()!,
      headless: true,
      inspectable: true,
      profile,
      sites,
      downloadsDir,
      send,
    });
    // Starts on the second site, so that a later click on the first one is seen as a change of
    // address.
    await parts.open('second');
    // Chromium writes the port and the path of its debugging socket into this file of the profile,
    // one on each line.
    const [port, path] = readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n');
    // Without the null, puppeteer would force its own viewport size on the page, and the positions
    // tested below would shift.
    browser = await puppeteer.connect({
      browserWSEndpoint: `ws://127.0.0.1:${port}${path}`,
      defaultViewport: null,
    });
    page = (await (await browser.waitForTarget(target => target.url().endsWith('/second'))).page())!;
    await page.waitForSelector('#tab');
  }, 90_000);

  afterAll(async () => {
    // Disconnecting leaves the browser running; it is the close of the parts window that has to
    // end it.
    await browser?.disconnect();
    await parts.close();
    server.close();
  });

  test('shows the site below bars that it cannot reach', async () => {
    // An element with an id is also a global of the page, so part is the first link. Its top must
    // lie below the bars.
    await soon(async () =>
      expect(await page.evaluate('part.getBoundingClientRect().top')).toBeGreaterThan(80),
    );
    // The page must see none of these functions, and a closed shadow root reads as null from
    // outside.
    const reach =
      '[typeof askHost, typeof showBars, typeof kelderonHost, document.querySelector("[popover]").shadowRoot]';
    expect(await page.evaluate(reach)).toEqual(['undefined', 'undefined', 'undefined', null]);
    // This point lies in the bars, on the button of the first site.
    await page.mouse.click(20, 18);
    await soon(() => expect(page.url()).toMatch(/first$/));
    await page.waitForSelector('#tab');
  });

  test('hands over the one STEP file of a zip, and logs no token', async () => {
    await click('part');
    // The zip also holds part.stl and a copy under __MACOSX. The whole list is compared, so either
    // of them arriving would fail the test.
    await soon(() => expect(sent).toEqual([{ name: 'part.step', base64: btoa('part.step'), size: 9 }]));
    // The path is followed directly by the word to, which leaves no room for the query with the
    // token.
    expect(readFileSync(process.env.KELDERON_LOG!, 'utf8')).toMatch(/127\.0\.0\.1:\d+\/part to /);
  });

  test('keeps a data sheet twice', async () => {
    // The second download must not replace the first. The numbered name sorts first because a
    // space comes before a dot.
    for (const files of [['sheet.pdf'], ['sheet (1).pdf', 'sheet.pdf']]) {
      await click('sheet');
      await soon(() => expect(readdirSync(downloadsDir).sort()).toEqual(files));
    }
  });

  test('fetches a broken download again, signed in', async () => {
    await click('shaky');
    await soon(() => expect(sent.at(-1)).toEqual({ name: 'bolt.stl', base64: btoa('bolt'), size: 4 }));
    // The page set this cookie, so it shows that the second fetch uses the session of the browser,
    // and the single entry that it ran once.
    expect(cookies).toEqual(['login=1']);
  });

  test('shows a new tab in the same view', async () => {
    // A real mouse click, unlike the helper above, as a user would open the tab.
    await page.click('#tab');
    // The list must hold a single page, so the new address has replaced the old one and no second
    // tab is left.
    await soon(async () =>
      expect((await browser.pages()).map(one => one.url())).toEqual([expect.stringMatching(/other$/)]),
    );
  });
});
