// The list of members in a folder that others write too.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SaveOptions } from '../../../contract/bridge';
import { A } from '../state';
import { loadMembers, type ProjectMember, saveMembers } from './members';
import { defaultUser } from './user';

/**
 * Files by path. An Error in place of the text is thrown when that file is read.
 */
const disk = new Map<string, string | Error>();
const member = (name: string, role = 'Member'): ProjectMember => ({ name, email: '', role });
/**
 * Replaces the whole file behind the program's back, as another PC would.
 */
const put = (root: string, ...names: string[]) =>
  disk.set(`${root}/members.json`, JSON.stringify({ members: names.map(name => member(name)) }));
const names = (list: ProjectMember[]) => list.map(({ name }) => name);
const inFile = (root: string) => names(JSON.parse(String(disk.get(`${root}/members.json`))).members);
/**
 * Hands saveMembers a change and not a finished list, so the change can be laid over whatever the
 * file holds by then.
 */
const add = (name: string) => saveMembers(list => [...list, member(name)]);

/**
 * Clears the loaded members along with setting the root, as dataPickRoot does, so that loadMembers
 * cannot answer with those of the last project.
 */
function open(root: string): Promise<ProjectMember[]> {
  Object.assign(A, { dpRoot: root, members: null });
  return loadMembers();
}

beforeEach(() => {
  disk.clear();
  // New for each test, but kept through repeated calls of open within one, so whatever is stored
  // there lasts over a reopening.
  const store = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: store.get.bind(store), setItem: store.set.bind(store) });
  vi.stubGlobal('kelderonHost', {
    osUser: 'john_q.smith',
    portable: true,
    joinPath: async (parts: string[]) => parts.join('/'),
    // Only "/away" is reported as absent. Every other folder counts as present, even with no file
    // in it.
    fileInfo: async (path: string) => (path === '/away' ? null : { path }),
    saveFile: async ({ path, data }: SaveOptions) => disk.set(path!, String(data)),
    async readText(path: string) {
      // A path that was never written fails as a missing file does in Node, with ENOENT.
      const there = disk.get(path) ?? new Error('ENOENT: no such file');
      if (there instanceof Error) throw there;
      return there;
    },
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

/**
 * What defaultUser has to make of the osUser above: underscore and dot become spaces, and each
 * part gets a capital.
 */
const ME = 'John Q Smith';

test('a portable copy works as the user of the system, unless its build names somebody', () => {
  expect(defaultUser()).toEqual({ name: ME, email: '' });
  vi.stubEnv('VITE_USER_NAME', 'Workshop');
  expect(defaultUser().name).toBe('Workshop');
});

test('a new project has the user as its owner, and the people of another one stay there', async () => {
  put('/a', 'Ann');
  await open('/a');
  // The user was not in the file and is added at the end, and this is written back.
  expect(inFile('/a')).toEqual(['Ann', ME]);
  // The new project gets its owner in memory only: opening it must not create a file.
  expect([await open('/b'), disk.has('/b/members.json')]).toEqual([[member(ME, 'Owner')], false]);
});

test('what others added and removed meanwhile holds', async () => {
  put('/a', 'Ann', 'Bob', 'Cy', ME);
  await open('/a');
  put('/a', 'Ann', 'Cy', ME, 'Dee');
  // Two changes are started together, and neither may undo the other.
  await Promise.all([add('Eve'), saveMembers(list => list.filter(({ name }) => name !== 'Cy'))]);
  // Bob, removed by the others, does not come back, Dee, added by them, stays, and both changes
  // made here are in.
  expect(inFile('/a')).toEqual(['Ann', ME, 'Dee', 'Eve']);
});

// One case fails on reading, with an error other than a missing file, and one gives JSON that is
// cut off. Neither may be mistaken for an empty list.
test.each([new Error('EBUSY: held'), '{"members": [{"na'])(
  'nothing is written over a file that gives %s',
  async there => {
    put('/a', 'Ann', ME);
    await open('/a');
    disk.set('/a/members.json', there);
    await add('Eve');
    // The file is untouched, yet the added member is still in the list after reopening.
    expect([disk.get('/a/members.json'), names(await open('/a'))]).toEqual([there, ['Ann', ME, 'Eve']]);
    put('/a', 'Ann', ME, 'Dee');
    await open('/a');
    // Once the file can be read again, opening the project is enough to write the waiting member
    // into it, beside the one that others added.
    expect(inFile('/a')).toEqual(['Ann', ME, 'Eve', 'Dee']);
  },
);

test('a folder whose drive is away is not made anew', async () => {
  await open('/away');
  await add('Eve');
  // Nothing at all was written, neither on opening nor on adding.
  expect(disk.size).toBe(0);
});
