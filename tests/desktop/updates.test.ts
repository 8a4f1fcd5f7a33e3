// A copy of the built program finds a signed release, restarts into it and opens the design again.
import { cpSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { version } from '../../host/place';
import { KEY, openSite, release } from '../../host/updates/release.test-kit';
import { APP_VERSION } from '../../src/base/version';
import { type Program, startProgram } from '../program';
import { onScreen } from '../screen';
import { PATIENCE } from '../patience';
import { windowBeside } from '../window-beside';

const folder = mkdtempSync(join(tmpdir(), 'kelderon-'));
const root = join(folder, 'program');
const site = await openSite();
let program: Program;
const { click, see, reload } = onScreen(() => program.page);
const run = (code: string): Promise<any> => program.page.evaluate(code);
const logged = (line: RegExp) => [...program.log().matchAll(line)].map(found => found[1]);

beforeAll(async () => {
  cpSync(join(import.meta.dirname, '../../dist'), root, { recursive: true });
  const env = { KELDERON_UPDATE_URL: site.base, KELDERON_UPDATE_KEYS: KEY };
  site.files = release(APP_VERSION, {});
  program = await startProgram({ root, env, homeScreen: true });
});
afterAll(async () => {
  const restarted = Number(logged(/\[(\d+)\] ---- Kelderon starting/g)[1]);
  if (restarted) {
    process.kill(restarted);
    await vi.waitFor(() => expect(() => process.kill(restarted, 0)).toThrow(), 20_000).catch(() => undefined);
  }
  await program?.stop();
  site.close();
  rmSync(folder, { recursive: true });
});

test('tells what is new until that is dismissed', async () => {
  await see('#notice', `New in Kelderon ${APP_VERSION}`);
  await program.page.click('#notice [title=Close]');
  await run(
    'localStorage["kelderon.reopen"] = "/gone.kelderon"; localStorage["kelderon.reopenFrom"] = "0.0.1"',
  );
  await reload();
  await click('#home .btn', "What's new");
  await see('.modal:has(li)', `WHAT'S NEW IN KELDERON ${APP_VERSION}`);
  await program.page.keyboard.press('Escape');
  expect(await program.page.$('#notice:not([hidden])')).toBeNull();
});

test('says so when the design from before an update is gone', async () => {
  expect(await run('[__A.home.on, ...__A.notes]')).toEqual([
    true,
    expect.stringContaining('Could not reopen /gone.kelderon: '),
    `Updated to Kelderon ${APP_VERSION}`,
  ]);
});

test('does not restart over the unsaved work of another window', async () => {
  const { page } = program;
  const opened = windowBeside(page);
  await run('kelderonHost.openWindow()');
  const second = await opened;
  await second.waitForSelector('body.ready');
  await second.evaluate('__A.dirty = true');
  expect((await run('kelderonHost.relaunch()')).error).toMatch(
    /^Another Kelderon window has unsaved changes/,
  );
  await second.evaluate('__A.dirty = false');
  await second.close();
});

test('installs only a whole release, saves first, and comes back with the design', async () => {
  const path = join(program.home, 'Parts/Block.kelderon');
  const kept = (name: string) => readFileSync(join(root, name));
  const files = { 'version.json': '{"version":"9.0.0"}', 'main.js': kept('main.js'), 'page/new.js': '' };
  const restart = async (answer: string) => {
    await program.page.click('#account');
    await click('.menu .item', 'Check for Updates…');
    await click('#notice .btn', 'Restart to update');
    await click('.mfoot .btn', answer);
  };
  await program.api('/run', {
    lang: 'js',
    code: `kn.box(5, 5, 5); await kn.save(${JSON.stringify(path)}); kn.sphere(9)`,
  });

  site.files = release('9.0.0', files);
  await restart('Cancel');
  await restart('Restart without saving');
  await see('.toast', "Couldn't install the update: could not unpack the update: program files are missing");
  expect([version(root), await run('localStorage.getItem("kelderon.reopen")')]).toEqual([APP_VERSION, null]);

  site.files = release('9.0.0', { ...files, 'index.html': kept('index.html') });
  await restart('Save and restart');
  await program.ended;
  expect(version(root)).toBe('9.0.0');
  const addresses = () => logged(/api started (\S+)/g);
  await vi.waitFor(() => expect(addresses()).toHaveLength(2), PATIENCE);
  const { result } = await (await fetch(`${addresses()[1]}/state`)).json();
  expect([result.path, result.features.length]).toEqual([path, 2]);
});
