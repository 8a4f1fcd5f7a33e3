// A window for other people's sites. It is a browser of its own with a profile of its own, so that
// sign-ins last and no site has a way to the program's pages or their bridge. The site is the top page,
// since a frame would lose its cookies; our bars are drawn over it from a world that it cannot see.
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Site } from '../../contract/parts';
import { type Chromium, type Session, startChromium } from './devtools';
import { COMMON_SWITCHES, machineSwitches, quitChromium } from './shell';
import { BLANK } from './window';
import { type BarsAsk, type BarsState, drawBars } from './site-bars';

export type StatusKind = 'busy' | 'ok' | 'err';

export interface Download {
  /** As the site gives it. */
  name: string;
  url: string;
  ended: Promise<{
    state: 'completed' | 'interrupted' | 'cancelled';
    bytes?: Buffer;
    received: number;
    expected: number;
  }>;
  /** Asks for the same address once more, with the site's sign-in. */
  fetchAgain(): Promise<{ status: number; type: string; body: Buffer }>;
}

export interface SiteWindowOptions {
  program: string;
  headless: boolean;
  profile: string;
  inspectable: boolean;
  sites: Site[];
  /** Where downloads lie, under names of the browser's making, until they are whole. */
  arrivals: string;
  onDownload(download: Download): void;
}

export interface SiteWindow {
  show(site: Site): Promise<void>;
  say(text: string, kind: StatusKind): void;
  close(): Promise<void>;
  ended: Promise<unknown>;
}

const WORLD = 'kelderon-bars';
const isWeb = (url: string) => /^https?:\/\//i.test(url);
/** For a command whose failure means only that the page has gone or moved on. */
const ignore = () => undefined;

export async function openSiteWindow(options: SiteWindowOptions): Promise<SiteWindow> {
  const chromium = startChromium(options.program, [
    ...COMMON_SWITCHES,
    ...machineSwitches(options),
    // Where there is a desktop, its keyring guards the sign-ins.
    ...(options.headless ? ['--password-store=basic', '--use-mock-keychain'] : []),
    `--app=${BLANK}`,
    `--user-data-dir=${options.profile}`,
    '--window-size=1280,900',
  ]);
  const targetId = await firstPage(chromium);
  const { sessionId } = await chromium.send('Target.attachToTarget', { targetId, flatten: true });
  const page = chromium.session(sessionId);
  const go = (url: string) => void (isWeb(url) && page.send('Page.navigate', { url }).catch(ignore));
  page.on('Page.windowOpen', ({ url }) => go(url));
  followDownloads(chromium, page, options);
  const bars = await addBars(page, targetId, options.sites, go);
  await chromium.send('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: options.arrivals,
    eventsEnabled: true,
  });
  return {
    ended: chromium.ended,
    close: () => quitChromium(chromium),
    say: (text, kind) =>
      bars.set({ status: { text, kind, until: Date.now() + (kind === 'busy' ? 60_000 : 7_000) } }),
    async show(site) {
      bars.set({ current: site.id });
      go(site.url);
      await page.send('Page.bringToFront').catch(ignore);
    },
  };
}

/** The page that the browser starts with. Any other is closed, and with the first the browser ends. */
async function firstPage(chromium: Chromium): Promise<string> {
  let first: string | undefined;
  const found = new Promise<string>((resolve, reject) => {
    chromium.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
      if (type !== 'page') return;
      if (first) chromium.send('Target.closeTarget', { targetId }).catch(ignore);
      else resolve((first = targetId));
    });
    void chromium.ended.then(words =>
      reject(new Error(`The window for parts did not open. ${words}`.trim())),
    );
  });
  chromium.on(
    'Target.targetDestroyed',
    ({ targetId }) => void (targetId === first && quitChromium(chromium)),
  );
  chromium.send('Target.setDiscoverTargets', { discover: true }).catch(ignore);
  return found;
}

async function addBars(page: Session, frameId: string, sites: Site[], go: (url: string) => void) {
  const state: BarsState = { current: sites[0].id, address: '', status: null };
  let world = 0;
  const set = (change: Partial<BarsState>) => {
    const call = {
      functionDeclaration: 'state => showBars(state)',
      arguments: [{ value: Object.assign(state, change) }],
    };
    page.send('Runtime.callFunctionOn', { ...call, executionContextId: world }).catch(ignore);
  };
  async function step(by: number) {
    const { currentIndex, entries } = await page.send('Page.getNavigationHistory');
    const entry = entries[currentIndex + by];
    if (entry && isWeb(entry.url)) await page.send('Page.navigateToHistoryEntry', { entryId: entry.id });
  }
  function answer(ask: BarsAsk) {
    if (ask.do === 'step') step(ask.by).catch(ignore);
    else if (ask.do === 'reload') page.send('Page.reload').catch(ignore);
    else if (ask.do === 'address') go(isWeb(ask.text) ? ask.text : `https://${ask.text}`);
    else if (ask.do === 'show') set({});
    else {
      set({ current: ask.site.id });
      go(ask.site.url);
    }
  }
  page.on('Runtime.executionContextCreated', ({ context }) => {
    if (context.name === WORLD && context.auxData?.frameId === frameId) world = context.id;
  });
  page.on('Runtime.bindingCalled', ({ payload, executionContextId }) => {
    if (executionContextId === world) answer(JSON.parse(payload));
  });
  page.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === frameId) set({ address: frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '') });
  });
  page.on('Page.navigatedWithinDocument', moved => moved.frameId === frameId && set({ address: moved.url }));
  await Promise.all([
    page.send('Page.enable'),
    page.send('Runtime.enable'),
    page.send('Runtime.addBinding', { name: 'askHost', executionContextName: WORLD }),
    page.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `(${drawBars})(${JSON.stringify(sites)})`,
      worldName: WORLD,
    }),
  ]);
  return { set };
}

function followDownloads(chromium: Chromium, page: Session, options: SiteWindowOptions): void {
  const running = new Map<string, (end: Awaited<Download['ended']>) => void>();
  chromium.on('Browser.downloadWillBegin', ({ guid, url, suggestedFilename: name }) => {
    const ended: Download['ended'] = new Promise(resolve => running.set(guid, resolve));
    options.onDownload({ name, url, ended, fetchAgain: () => fetchSignedIn(page, url) });
  });
  chromium.on(
    'Browser.downloadProgress',
    ({ guid, state, receivedBytes: received, totalBytes: expected }) => {
      if (state === 'inProgress') return;
      // The browser calls every broken download cancelled; the user's only way to cancel is to close the window.
      const bytes = state === 'completed' ? takeFile(join(options.arrivals, guid)) : undefined;
      running.get(guid)?.({ state: bytes ? 'completed' : 'interrupted', bytes, received, expected });
      running.delete(guid);
    },
  );
  void chromium.ended.then(() => {
    for (const end of running.values()) end({ state: 'cancelled', received: 0, expected: 0 });
  });
}

function takeFile(path: string): Buffer | undefined {
  try {
    const bytes = readFileSync(path);
    rmSync(path);
    return bytes;
  } catch {
    return undefined; // a virus scanner may have taken it; the download is tried again
  }
}

/** The page could not ask itself: a site's own content policy may forbid it. */
async function fetchSignedIn(page: Session, url: string): ReturnType<Download['fetchAgain']> {
  const { cookies } = await page.send('Network.getCookies', { urls: [url] });
  const cookie = cookies.map(({ name, value }) => `${name}=${value}`).join('; ');
  // The cookies do not follow a redirection to another site.
  const answer = await fetch(url, { headers: { pragma: 'no-cache', ...(cookie && { cookie }) } }).catch(
    cause => {
      throw new Error('the site did not answer', { cause }); // its own words may hold the address
    },
  );
  const body = Buffer.from(await answer.arrayBuffer());
  return { status: answer.status, type: answer.headers.get('content-type') ?? '', body };
}
