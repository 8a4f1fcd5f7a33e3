// Windows on one design in a real folder. Each has the page's modules for itself and the host's own store.
import { AsyncLocalStorage } from 'node:async_hooks';
import { EventEmitter } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ShareRequest } from '../../../contract/share';
import { share } from '../../../host/share/requests';
import { dice } from '../../base/dice.test-kit';

const world = vi.hoisted(() => ({ full: false, said: [] as string[], answer: null as string | null }));
vi.mock('../../../host/fileout', async original => {
  const real = await original<typeof import('../../../host/fileout')>();
  const writeOut: typeof real.writeOut = (...what) => {
    if (world.full) throw new Error('The drive is full');
    return real.writeOut(...what);
  };
  return { ...real, writeOut };
});
vi.mock('../../ui/messages', () => ({
  notes: [],
  toast: (text: string) => world.said.push(text),
  async choose(title: string) {
    world.said.push(title);
    return world.answer;
  },
}));
vi.mock('../document/rebuild', () => ({
  rebuild: () => undefined,
  withoutRebuild: (steps: () => void) => steps(),
}));

const hosts = new AsyncLocalStorage<unknown>();
Object.defineProperty(globalThis, 'kelderonHost', { get: () => hosts.getStore() });
const settled = () => new Promise(setImmediate);

async function makeWindow(name: string) {
  vi.resetModules();
  const page = {
    ...(await import('../state')),
    ...(await import('../document/file')),
    ...(await import('../document/hooks')),
    ...(await import('../document/design-file/save')),
    ...(await import('./save')),
    ...(await import('./session')),
  };
  page.shareAttach.fill(() => void page.attach());
  page.shareSave.fill(page.saveShared);
  const connect = () => Object.assign(new EventEmitter(), { id: name });
  let window = connect();
  const host = {
    osUser: name,
    share: async (request: ShareRequest) => share(request, window),
    readText: async (path: string) => readFileSync(path, 'utf8'),
    fileInfo: async (path: string) => (existsSync(path) ? { path } : null),
    projectRoot: async () => dir,
    joinPath: async (parts: string[]) => join(...parts),
    pickSave: async ({ defaultName }: { defaultName: string }) => defaultName,
  };
  /** Does it in this window, and waits for what follows. */
  const act = <T>(work: () => T) => hosts.run(host, async () => work()).finally(settled);
  return {
    ...page,
    act,
    open: () => act(() => page.loadDoc(readFileSync(file, 'utf8'), file)),
    save: () => act(() => page.saveDoc()),
    beat: () => act(page.shareTick),
    close: () => act(page.newDoc),
    /** The lock stays behind. */
    crash() {
      window = connect();
      return act(page.newDoc);
    },
    edit(text: string) {
      page.A.comments += text;
      page.A.dirty = true;
    },
  };
}
const [ann, bob] = [await makeWindow('Ann'), await makeWindow('Bob')];

let dir: string;
let file: string;
const designs = () =>
  readdirSync(dir)
    .filter(name => name.endsWith('.kelderon'))
    .sort();
const comments = (path = file): string => JSON.parse(readFileSync(path, 'utf8')).comments;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  Object.assign(world, { full: false, said: [], answer: null });
  dir = mkdtempSync(join(tmpdir(), 'kelderon-sharing-'));
  file = join(dir, 'Bracket.kelderon');
  writeFileSync(
    file,
    JSON.stringify({ app: 'Kelderon', rev: { id: 'first', n: 1 }, features: [], comments: '' }),
  );
  await ann.open();
  await bob.open();
});
afterEach(async () => {
  bob.A.mode = 'model';
  await Promise.all([ann.close(), bob.close()]);
  vi.useRealTimers();
  rmSync(dir, { recursive: true });
});

test('the second window only looks, follows the saves of the first, and edits when that has closed', async () => {
  expect([ann.A.share.state, bob.A.share.state, bob.A.share.ro?.name]).toEqual([null, 'ro', 'Ann']);
  ann.edit('a');
  await ann.save();
  await bob.beat();
  expect([bob.A.comments, bob.A.share.state]).toEqual(['a', 'ro']);
  await ann.close();
  await bob.beat();
  expect(bob.A.share.ro).toBeNull();
  expect(world.said).toEqual(['Saved', 'Ann saved. Showing the newest.', 'Ann closed it. You can edit now.']);
});

test('a sketch that is open outlives the heartbeat, also one that is begun while the file is read', async () => {
  const session = bob.A.share.seq;
  await ann.close();
  await bob.act(async () => {
    const { readText } = kelderonHost!;
    vi.spyOn(kelderonHost!, 'readText').mockImplementationOnce(path => {
      bob.A.mode = 'sketch';
      return readText(path);
    });
    await bob.shareTick();
    await bob.shareTick();
  });
  expect([bob.A.share.seq, bob.A.share.state]).toEqual([session, 'free']);
});

test('saves in quick succession, crossed by a heartbeat, make no copy and no news', async () => {
  ann.edit('a');
  await ann.act(async () => {
    const first = ann.saveDoc();
    for (let i = 0; i < 3; i++) await Promise.resolve();
    ann.edit('b');
    await Promise.all([ann.shareTick(), first, ann.saveDoc(), ann.shareTick()]);
  });
  expect([designs(), comments(), ann.A.dirty, ann.A.share.state]).toEqual([
    ['Bracket.kelderon'],
    'ab',
    false,
    null,
  ]);
});

test.each([
  ['Save', () => bob.saveDoc()],
  ['Save As under the same name', () => bob.saveDoc(true)],
])('%s in a window that only looks writes nothing, and asks', async (_, save) => {
  bob.edit('b');
  expect(await bob.act(save)).toBeNull();
  expect([comments(), bob.A.dirty, world.said]).toEqual(['', true, ['SOMEONE ELSE IS EDITING']]);
});

test("one's own second window is not somebody else", async () => {
  const again = await makeWindow('Ann');
  await again.open();
  again.edit('b');
  expect(await again.act(() => again.saveDoc())).toBeNull();
  expect(world.said).toEqual(['OPEN IN ANOTHER WINDOW']);
  await again.close();
});

test('who takes over saves; the other is told, and their work becomes a copy', async () => {
  ann.edit('a');
  bob.edit('b');
  world.answer = 'Take over and save';
  await bob.save();
  expect(world.said).toContain('You are editing now. Ann is told within a minute.');
  world.answer = 'OK';
  await ann.save();
  expect([comments(), basename(ann.A.path!), comments(ann.A.path!)]).toEqual([
    'b',
    "Bracket (Ann's copy).kelderon",
    'a',
  ]);
  expect([world.said.at(-1), ann.A.dirty, ann.A.share.state]).toEqual(['SAVED AS A COPY', false, null]);
  await ann.open();
  await ann.act(() => ann.attach(true));
  await bob.beat();
  expect(bob.A.share.state).toBe('taken');
});

test('an answer for a design that is no longer open changes nothing', async () => {
  await bob.act(() => {
    void bob.attach();
    bob.newDoc();
  });
  expect(bob.A.share).toMatchObject({ ro: null, state: null, timer: null });
});

test.each([1, 2, 3])(
  '200 edits, saves, closings, crashes and a full drive lose no saved edit (%i)',
  async seed => {
    const { below, pick } = dice(seed);
    const saved: string[] = [];
    let clashes = 0;
    for (let step = 0; step < 200; step++) {
      const window = pick([ann, bob]);
      const { A } = window;
      const save = async (path: string | null) => {
        const [before, text] = [A.path, A.comments];
        const written = await window.act(() => window.saveDoc(false, path)).catch(() => null);
        if (written) saved.push(text);
        else expect([A.path, A.dirty]).toEqual([before, true]);
        if (written && written !== before) clashes++;
      };
      world.full = below(8) === 0;
      if (!A.path) await window.open();
      window.edit(`[${step}]`);
      await [
        () => save(null),
        () => save(null),
        () => save(A.path),
        () => window.act(() => window.attach(true)),
        window.beat,
        window.open,
        window.close,
        window.crash,
        () => vi.setSystemTime(Date.now() + 360_000),
      ][below(9)]();
    }
    const onDisk = designs().map(name => comments(join(dir, name)));
    expect(saved.filter(text => !onDisk.some(there => there.startsWith(text)))).toEqual([]);
    expect(designs().filter(name => /\((Ann|Bob)'s copy( \d+)?\)\.kelderon$/.test(name))).toHaveLength(
      clashes,
    );
    expect(clashes).toBeGreaterThan(3);
    expect(world.said.filter(text => text === 'SAVED AS A COPY')).toHaveLength(clashes);
  },
);
