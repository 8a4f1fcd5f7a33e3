// The people of a project, in a file of its folder that all of them write. A change is laid over what
// the file holds at that moment, so that what others added meanwhile stays.
import type { Person } from '../../../contract/share';
import { Queue } from '../../base/queue';
import { toast } from '../../ui/messages';
import { dataRoot } from '../document/write';
import { writeStore } from '../shell/store';
import { A, addState } from '../state';
import { currentUser, isMe, readPerson, stored } from './user';

/** A role is a label: without a server nothing could enforce it. */
export const ROLES = ['Owner', 'Editor', 'Member', 'Viewer'];

export interface ProjectMember extends Person {
  role: string;
}

declare module '../state' {
  interface AppState {
    /** Null until they are read for the project folder. */
    members: ProjectMember[] | null;
  }
}
addState({ members: null });

const FILE = 'members.json';

const readList = (list: unknown): ProjectMember[] =>
  (Array.isArray(list) ? list : []).flatMap(record => {
    const person = readPerson(record);
    return person
      ? { ...person, role: typeof record.role === 'string' && record.role ? record.role : 'Member' }
      : [];
  });

/** Empty when there is no file yet; null when there may be one that cannot be read. */
async function readFile(root: string | null): Promise<ProjectMember[] | null> {
  const host = globalThis.kelderonHost;
  if (!root || !host) return null;
  try {
    const { members } = JSON.parse(await host.readText(await host.joinPath([root, FILE])));
    return Array.isArray(members) ? readList(members) : null;
  } catch (error) {
    return /ENOENT/.test((error as Error).message) && (await host.fileInfo(root)) ? [] : null;
  }
}

/** False when the folder does not take it. */
async function writeFile(root: string, members: ProjectMember[]): Promise<boolean> {
  try {
    const path = await kelderonHost!.joinPath([root, FILE]);
    await kelderonHost!.saveFile({
      defaultName: FILE,
      path,
      data: JSON.stringify({ app: 'Kelderon', members }, null, 1),
    });
    return true;
  } catch (error) {
    console.warn('The members are kept on this computer only:', error);
    return false;
  }
}

export const sameMember = (a: Person, b: Person): boolean => a.name === b.name && a.email === b.email;
const alike = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

/** A three-way merge: `mine` and `theirs` both began as `seen`. */
function merge(seen: ProjectMember[], mine: ProjectMember[], theirs: ProjectMember[]): ProjectMember[] {
  const find = (list: ProjectMember[], member: Person) => list.find(one => sameMember(one, member));
  return [
    ...mine.flatMap(member => (alike(find(seen, member), member) ? (find(theirs, member) ?? []) : member)),
    ...theirs.filter(member => !find(seen, member) && !find(mine, member)),
  ];
}

type Edit = (members: ProjectMember[]) => ProjectMember[];

/** Without an edit, the file is written only to add the user, or what could not be written before. */
async function exchange(edit?: Edit): Promise<{ members: ProjectMember[]; shared: boolean }> {
  const root = await dataRoot();
  const theirs = await readFile(root);
  const key = `members:${root ?? ''}`;
  const copy = stored(key);
  const [seen, mine] = [readList(copy?.seen), readList(copy?.members)];
  let members = theirs?.length ? merge(seen, mine, theirs) : mine;
  if (!members.length) members = [{ ...currentUser(), role: 'Owner' }];
  if (edit) members = edit(members);
  else if (theirs?.length && !members.some(isMe)) members.push({ ...currentUser(), role: 'Member' });

  const due = !!theirs && (!!edit || theirs.length > 0) && !alike(members, theirs);
  const shared = due ? await writeFile(root!, members) : alike(members, theirs);
  if (edit || theirs?.length)
    writeStore(key, JSON.stringify({ members, seen: shared ? members : theirs?.length ? theirs : seen }));
  if (root === A.dpRoot) A.members = members;
  return { members, shared };
}

const exchanges = new Queue();
const inTurn = (edit?: Edit) => exchanges.add(() => exchange(edit));

export const loadMembers = async (): Promise<ProjectMember[]> => A.members ?? (await inTurn()).members;

/** Puts the list into the project folder, with the change if one is given. */
export async function saveMembers(edit?: Edit): Promise<void> {
  const { shared } = await inTurn(edit ?? (members => members));
  if (edit && !shared && globalThis.kelderonHost)
    toast(`The others do not see this yet: ${FILE} in the project folder cannot be read or written.`);
}
