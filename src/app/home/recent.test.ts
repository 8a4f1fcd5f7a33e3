import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { chooseFiles, forgetListing, listedFiles, recentList, rememberFile } from './recent';

const file = (path: string, mtime: number) => ({ name: path.split('/').pop()!, path, mtime, thumb: null });
const listDir = vi.fn(async () => ({
  dirs: [],
  files: [file('/p/cog.kelderon', 3000), file('/p/Axle.kelderon', 1000)],
}));

beforeEach(() => {
  const store = new Map([['kelderon.recent', '[{']]);
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => store.get(key) ?? null,
    setItem: store.set.bind(store),
  });
  vi.stubGlobal('kelderonHost', {
    projectRoot: async () => '/p',
    listDir,
    fileInfo: async (path: string) => (path === '/far/bolt.kelderon' ? file(path, 2000) : null),
  });
  vi.useFakeTimers({ now: 5000 });
  forgetListing();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('remembers each file once, the last forty', () => {
  for (let n = 1; n <= 41; n++) rememberFile(`/${n}`);
  vi.setSystemTime(6000);
  rememberFile('/7');
  const list = recentList();
  expect([list.length, list[0], list.at(-1)!.path]).toEqual([40, { path: '/7', opened: 6000 }, '/2']);
});

test.each([
  [{ sort: 'opened', desc: true, q: '' }, 'Axle bolt cog'],
  [{ sort: 'modified', desc: true, q: '.kelderon' }, 'cog bolt Axle'],
  [{ sort: 'name', desc: false, q: '' }, 'cog bolt Axle'],
  [{ sort: 'name', desc: true, q: 'aX' }, 'Axle'],
] as const)('lists the project and the recent files that are still there, by %o', async (choices, names) => {
  for (const path of ['/gone.kelderon', '/far/bolt.kelderon', '/p/Axle.kelderon']) {
    rememberFile(path);
    vi.advanceTimersByTime(1);
  }
  expect(
    chooseFiles(await listedFiles(), choices)
      .map(({ name }) => name.split('.')[0])
      .join(' '),
  ).toBe(names);
});

test('asks the host again only after three seconds', async () => {
  listDir.mockClear();
  await Promise.all([listedFiles(), listedFiles()]);
  vi.advanceTimersByTime(2999);
  await listedFiles();
  expect(listDir).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(1);
  await listedFiles();
  expect(listDir).toHaveBeenCalledTimes(2);
});
