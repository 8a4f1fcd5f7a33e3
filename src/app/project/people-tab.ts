// The People tab: the members of the project, and who the program works as.
import { html } from 'lit-html';
import type { Person } from '../../../contract/share';
import { choice, field, form, typed } from '../../ui/form';
import { micon } from '../../ui/icon';
import type { MenuItem } from '../../ui/menu';
import { toast } from '../../ui/messages';
import { attach } from '../sharing/session';
import { groups, item } from '../shell/menu-items';
import { initials } from '../shell/user';
import { A } from '../state';
import { menuButton } from './data-tab';
import { redraw } from './folders';
import { loadMembers, type ProjectMember, ROLES, sameMember, saveMembers } from './members';
import { shareHelp, shareOpenProject } from './share-help';
import { currentUser, isMe, setCurrentUser } from './user';

/**
 * Draws the People tab and carries out what its buttons ask. The list is awaited inside the
 * template, so nothing is shown until the members are read or found in `A.members`. A change
 * starts in a member's menu or in a form window and goes to `saveMembers` as a function from the
 * old list to the new one, because that list may have changed by the time its turn comes. Once it
 * is saved, the tab is drawn again.
 */
export const people = async (root: string | null) => html`
  <li class="people">
    <i class="picture">${micon('team', 56)}</i>
    <button class="card" @click=${shareHelp}>
      ${micon('link', 18)}
      <span><b>Share this project</b>
        <small>Work on the same designs with a friend or coworker. Three steps, no account needed.</small></span>
    </button>
    <button class="btn" @click=${shareOpenProject}>Open a shared project…</button>
    <p>You are <b>${currentUser().name}</b> <button class="link" @click=${shareMyName}>Change</button>
      <small title=${root ?? ''}>Project folder: ${root ?? 'not set'}</small></p>
  </li>
  ${(await loadMembers()).map(memberRow)}
  <li class="people"><button class="btn" @click=${() => addMember()}>+ Add member</button></li>`;

/**
 * Without an email the `&&` gives an empty string, so the dot goes too and only the role is left.
 */
const memberRow = (member: ProjectMember) => html`
  <li class="member">
    <i class="avatar">${initials(member.name)}</i>
    <span class="grow">${member.name}${isMe(member) ? ' (you)' : ''}
      <small>${member.email && `${member.email} · `}${member.role}</small></span>
    ${menuButton(() => memberMenu(member))}
  </li>`;

function memberMenu(member: ProjectMember): MenuItem[] {
  // Name and email must both still match when the edit runs. A member whom somebody else has
  // renamed meanwhile is not found, and stays.
  const remove = () => saveMembers(list => list.filter(one => !sameMember(one, member))).then(redraw);
  // An Owner's Remove has no action. Giving that member another role through Edit makes it
  // available.
  return groups(
    [item(`Use Kelderon as ${member.name}`, () => workAs(member)), item('Edit…', () => addMember(member))],
    [member.role === 'Owner' ? { label: 'Remove', na: true } : item('Remove', remove)],
  );
}

function workAs(person: Person): void {
  // This comes before the redraw because the tab reads the current user again, for its "You are"
  // line and for "(you)" in the rows.
  setCurrentUser(person);
  void redraw();
  // So that the lock carries the new name.
  if (A.path && !A.share.ro) void attach();
}

const textField = (label: string, id: string, value = '', placeholder = '') =>
  field(
    label,
    html`<span class="well"><input id=${id} .value=${value} placeholder=${placeholder} spellcheck="false" autocomplete="off"></span>`,
  );

/** The window stays until it has a name. */
function personWindow(title: string, rows: unknown, take: (person: Person) => void): void {
  form(title, rows, () => {
    // Spaces alone count as no name. `readPerson` drops a record without a name, so such a member
    // would be gone at the next reading.
    const name = typed('personname').trim();
    if (name) take({ name, email: typed('personemail').trim() });
    else document.getElementById('personname')!.focus();
    return !!name;
  });
}

/** In the place of the first that matches, else at the end. */
function put(
  list: ProjectMember[],
  matches: (one: Person) => boolean,
  member: ProjectMember,
): ProjectMember[] {
  // The list that is given stays as it is, and a new one is returned. In a list of two, a match at
  // 1 replaces the second member; no match makes the new one the third.
  const at = list.findIndex(matches);
  return at < 0 ? [...list, member] : list.with(at, member);
}

function addMember(old?: ProjectMember): void {
  const rows = [
    textField('Name', 'personname', old?.name, "Buddy's name"),
    textField('Email', 'personemail', old?.email, 'name@example.com'),
    field(
      'Role',
      choice(
        'personrole',
        ROLES.map(role => [role, role]),
        old?.role ?? 'Member',
      ),
    ),
  ];
  personWindow(old ? 'EDIT MEMBER' : 'ADD MEMBER', rows, async person => {
    // The role has to be read before the first `await`: up to there this runs inside the form's
    // callback, while the window and its fields still exist.
    const member = { ...person, role: typed('personrole') };
    // An edit looks for the old name and email, since the typed ones may differ. When adding, the
    // typed person is looked for, so entering somebody twice replaces the row instead of doubling
    // it.
    await saveMembers(list => put(list, one => sameMember(one, old ?? person), member));
    await redraw();
    toast(old ? 'Member updated' : `${person.name} added`);
  });
}

function shareMyName(): void {
  const { name, email } = currentUser();
  const rows = [
    html`<p class="dim lead">This is the name other people see when you have a design open or save one.</p>`,
    textField('Name', 'personname', name),
    textField('Email (optional)', 'personemail', email),
  ];
  personWindow('YOUR NAME', rows, async person => {
    // `isMe` compares with the current user, so the list is saved before `workAs` changes who that
    // is. The other way round, a new name without an email would not find the old row and would
    // add a second one. The role is kept from the old row.
    await saveMembers(list => put(list, isMe, { ...person, role: list.find(isMe)?.role ?? 'Member' }));
    workAs(person);
  });
}
