// Bodies and sketches that the user keeps together in the tree. Each stands in one group at most.
import { freeName } from '../../base/names';
import type { MenuItem } from '../../ui/menu';
import { ask } from '../../ui/messages';
import { changeTree } from '../document/title';
import type { BrowserGroup, BrowserGroups } from '../document/types';
import { groups, item, never } from '../shell/menu-items';
import { A } from '../state';
import { chooseBodies } from './choose';

/**
 * The two lists, bodies and sketches, are handled by the same code, and a key is looked for only
 * in the list of its own kind.
 */
type Kind = keyof BrowserGroups;

/**
 * Used both in the question and in the name that is proposed for a new group.
 */
const NAMES = { bodies: 'Body', sketches: 'Sketch' };
/** Under these, with the id of the group, the tree remembers that it is open. */
export const GROUP_KEYS = { bodies: 'bg', sketches: 'sg' };

/**
 * An empty or cancelled name makes no group.
 */
export async function newGroup(kind: Kind, members: string[] = []): Promise<void> {
  const list = A.brGroups[kind];
  const name = await ask(`${NAMES[kind]} group name`, freeName(`${NAMES[kind]} Group`, list));
  if (!name) return;
  // The id comes from the clock and not from the name, so renaming a group does not lose its open
  // state in `A.expand`.
  const group = { id: `g${Date.now().toString(36)}`, name, items: [] };
  list.push(group);
  A.expand.add(`${GROUP_KEYS[kind]}:${group.id}`);
  // Goes through `move` so that the members leave their former groups.
  move(kind, members, group);
}

/**
 * Keys are taken out of every group of the kind before they are added, which keeps each in one
 * group at most. A key in G1 that is sent to G2 leaves G1 first, and one sent to its own group
 * moves to the end instead of standing there twice. With null it is only taken out.
 */
function move(kind: Kind, keys: string[], to: BrowserGroup | null): void {
  changeTree(() => {
    for (const group of A.brGroups[kind]) group.items = group.items.filter(key => !keys.includes(key));
    to?.items.push(...keys);
  });
}

export function moveToGroup(kind: Kind, key: string): MenuItem {
  const list = A.brGroups[kind];
  // Removal is offered only for a key that is in some group.
  const inside = list.some(({ items }) => items.includes(key));
  const items = groups(
    [item('New Group…', () => newGroup(kind, [key]), 'folder')],
    list.map(group => item(group.name, () => move(kind, [key], group), 'folder')),
    inside ? [item('Remove from Group', () => move(kind, [key], null))] : [],
  );
  return { label: 'Move to Group', icon: 'folder', sub: items };
}

async function rename(group: BrowserGroup): Promise<void> {
  const name = await ask('Group name', group.name);
  if (name) changeTree(() => (group.name = name));
}

const selectContents = ({ items }: BrowserGroup) => chooseBodies(items);

/**
 * Only bodies can be selected as a whole, since `chooseBodies` takes nothing else. Ungrouping
 * drops the group record alone and leaves its members in the design.
 */
export const groupMenu = (kind: Kind, group: BrowserGroup, eye: { flip: () => void }): MenuItem[] =>
  groups(
    [
      item('Rename', () => rename(group)),
      item('Show/Hide', eye.flip, 'eye'),
      kind === 'bodies'
        ? item('Select Contents', () => selectContents(group), 'select')
        : never('Select Contents', 'select'),
    ],
    [
      item('Ungroup', () =>
        changeTree(() => (A.brGroups[kind] = A.brGroups[kind].filter(one => one !== group))),
      ),
    ],
  );
