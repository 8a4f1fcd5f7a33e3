// Who the program works as: the name that others see on locks and saves. It is a label, not a login.
import type { Person } from '../../../contract/share';
import { toast } from '../../ui/messages';
import { readStore, writeStore } from '../shell/store';
import { initials } from '../shell/user';

/** Settings of the build, for portable copies that a company hands out. All are empty unless set. */
const built = (name: 'USER_NAME' | 'USER_EMAIL' | 'COMPANY' | 'HUB_LABEL'): string =>
  globalThis.kelderonHost?.portable === false ? '' : (import.meta.env[`VITE_${name}`] ?? '');

export function defaultUser(): Person {
  if (built('USER_NAME')) return { name: built('USER_NAME'), email: built('USER_EMAIL') };
  const words = (globalThis.kelderonHost?.osUser ?? '').replace(/[._-]+/g, ' ').trim() || 'Kelderon user';
  return { name: words.replace(/(?<=^|\s)\S/gu, letter => letter.toUpperCase()), email: '' };
}

/** A record of the page's store; undefined when there is none that can be read. */
export function stored(name: string): Record<string, unknown> | undefined {
  try {
    return JSON.parse(readStore(name) ?? '') ?? undefined;
  } catch {
    return undefined;
  }
}

/** Null for what names nobody. */
export function readPerson(record: unknown): Person | null {
  const { name, email } = Object(record);
  return typeof name === 'string' && name ? { name, email: typeof email === 'string' ? email : '' } : null;
}

export const currentUser = (): Person => readPerson(stored('user')) ?? defaultUser();

export function setCurrentUser({ name, email }: Person): void {
  writeStore('user', JSON.stringify({ name, email }));
  // Only the text changes: the elements belong to the templates of the window.
  for (const [id, text] of [
    ['account', initials(name)],
    ['hub', hubLabel()],
  ]) {
    const node = globalThis.document?.getElementById(id)?.lastChild;
    if (node) node.textContent = text;
  }
  toast(`Working as ${name}`);
}

export function isMe(member: Person): boolean {
  const { name, email } = currentUser();
  return email ? member.email === email : member.name === name;
}

export const firstName = (): string => currentUser().name.trim().split(/\s+/)[0] || 'there';

export const hubLabel = (): string => built('HUB_LABEL') || `${firstName()}'s Spot`;

/** For the title blocks of new drawings. */
export const myCompany = (): string => readStore('company') ?? built('COMPANY');
