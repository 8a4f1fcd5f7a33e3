// The built program, started without a window, with a home folder, a profile and ports of its own, so
// that several run side by side:
//
//   const program = await startProgram({ files: { 'Parts/lid.kelderon': text } });
//   const { result } = await program.api('/run', { code: 'print(6*7)' });
//   await program.page.click('#newDesign');
//   await program.stop();
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import puppeteer, { type Page } from 'puppeteer-core';
import type { ErrorReport } from '../contract/bridge';
import { passHome } from './pass-home';
import { PATIENCE } from './patience';

export interface ProgramOptions {
  /** What lies in the home folder before the start: path below it, content. */
  files?: Record<string, string | Uint8Array>;
  env?: Record<string, string>;
  /** More arguments of the program, such as a design to open; `{home}` in them is the home folder. */
  args?: string[];
  /** The built program, when it is not the one in `dist`. */
  root?: string;
  /** False: do not wait until the page is up, because the test is about its start. */
  ready?: boolean;
  /** True: the home screen and notices show as they do for a user. Else a test begins in the design. */
  homeScreen?: boolean;
  /** True: the data panel stays open, as it is at the first start. */
  dataPanel?: boolean;
  /** Where somebody lives who is seen at work: `/home/kim` is Kim's. It stays when the program stops. */
  home?: string;
  /** What `crash` or `stop` answered: the program starts again with the same home and profile. */
  folder?: string;
  /** Where its browser keeps its files: `profile-2` while the program already runs with the same folder. */
  profile?: string;
}

export interface Program {
  /** The first window. */
  page: Page;
  home: string;
  /** Address of the automation API. */
  url: string;
  /** Calls the automation API and answers its record; a call with a body is posted. */
  api(path: string, body?: unknown): Promise<any>;
  /** What has gone wrong in the program: the error log without refusals shown to the user, and without slowness. */
  faults(): Promise<string[]>;
  /** The start-up log. */
  log(): string;
  /** Settles when the program has gone. */
  ended: Promise<void>;
  /** Answers the folder of home and profile, which is gone unless `keep` is true. */
  stop(keep?: boolean): Promise<string>;
  /** Ends host and browser as a power cut would, and answers the folder that they leave. */
  crash(): Promise<string>;
}

const DIST = join(import.meta.dirname, '../dist');

/** In the page. The view and the toolbar get the whole width. */
function closeDataPanel() {
  document.querySelector<HTMLElement>('[title="Close Data Panel"]')?.click();
  return new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)));
}

export async function startProgram(options: ProgramOptions = {}): Promise<Program> {
  const folder = options.folder ?? mkdtempSync(join(tmpdir(), 'kelderon-'));
  const home = options.home ? join(options.home, 'Documents/Kelderon') : join(folder, 'home');
  for (const [name, content] of Object.entries(options.files ?? {})) {
    mkdirSync(dirname(join(home, name)), { recursive: true });
    writeFileSync(join(home, name), content);
  }
  const args = (options.args ?? []).map(arg => arg.replace('{home}', home));
  const main = join(options.root ?? DIST, 'main.js');
  const owner = options.home ? ['--import', new URL('home-owner.js', import.meta.url).href] : [];
  const child = spawn(process.execPath, [...owner, main, '--headless', ...args], {
    env: {
      ...process.env,
      ...(options.home && { HOME: options.home }),
      KELDERON_HOME: home,
      KELDERON_PROFILE: join(folder, 'user'),
      KELDERON_PORT: '0',
      KELDERON_INSPECT: '1',
      ...options.env,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  let said = '';
  const ended = new Promise<void>(resolve => child.on('exit', () => resolve()));
  const url = await new Promise<string>((resolve, reject) => {
    for (const stream of [child.stdout, child.stderr])
      stream.on('data', data => {
        said += data;
        const line = /without a window(?:.* (http:\S+))?\n/.exec(said);
        if (line) resolve(line[1] ?? '');
      });
    void ended.then(() => reject(new Error(`The program ended: ${said}`)));
  });

  // The browser writes down where it listens for debuggers.
  const profile = join(folder, 'user', options.profile ?? 'profile');
  const [port, path] = readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n');
  const browser = await puppeteer.connect({
    browserWSEndpoint: `ws://127.0.0.1:${port}${path}`,
    defaultViewport: null,
    protocolTimeout: PATIENCE,
  });
  const target = await browser.waitForTarget(t => t.url().startsWith('http://kelderon.localhost/'), {
    timeout: PATIENCE,
  });
  const page = (await target.page())!;
  page.setDefaultTimeout(PATIENCE);
  if (options.ready !== false) await page.waitForSelector('body.ready');
  if (options.ready !== false && !options.dataPanel) await page.evaluate(closeDataPanel);
  if (options.ready !== false && !options.homeScreen) await passHome(page);
  return {
    page,
    home,
    url,
    ended,
    async api(path, body) {
      const init =
        body === undefined
          ? {}
          : { method: 'POST', body: typeof body === 'string' ? body : JSON.stringify(body) };
      return (await fetch(url + path, init)).json();
    },
    async faults() {
      const { entries } = await (await fetch(`${url}/errors?n=200`)).json();
      return (entries as ErrorReport[])
        .filter(({ kind }) => kind !== 'message' && kind !== 'freeze')
        .map(({ message, steps }) => `${message} (after ${steps?.at(-1)})`);
    },
    log() {
      const file = join(home, 'Logs/kelderon.log');
      return existsSync(file) ? readFileSync(file, 'utf8') : '';
    },
    async stop(keep = false) {
      await browser.disconnect();
      child.kill();
      await ended;
      if (!keep) rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
      return folder;
    },
    async crash() {
      const session = await browser.target().createCDPSession();
      const { processInfo } = await session.send('SystemInfo.getProcessInfo');
      const pid = processInfo.find(({ type }) => type === 'browser')!.id;
      child.kill('SIGKILL');
      process.kill(pid, 'SIGKILL');
      await ended;
      return folder;
    },
  };
}
