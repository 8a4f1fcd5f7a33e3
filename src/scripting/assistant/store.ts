// The assistant's chats and settings, as they outlive the page.
import { readJson, writeStore } from '../../app/shell/store';

export type Message =
  /** Hidden ones are written on the user's behalf: run reports, and the request to check. */
  | { role: 'user'; content: string; hidden?: true }
  | { role: 'assistant'; content: string; pending?: true; thinking?: string; hidden?: true }
  | { role: 'run'; ok: boolean; undo: boolean; text: string }
  | { role: 'error'; content: string };
export type MessageOf<Role> = Extract<Message, { role: Role }>;

export interface AssistantChat {
  id: string;
  title: string;
  /** Of the last save, in milliseconds since 1970. */
  time: number;
  messages: Message[];
}

const MOST_CHATS = 30;
const MOST_MESSAGES = 60;
const DEFAULTS = { autorun: true, think: false, model: '' };
export type Settings = typeof DEFAULTS;

export function setting<K extends keyof Settings>(name: K): Settings[K] {
  const value = readJson(`ai.${name}`);
  return typeof value === typeof DEFAULTS[name] ? (value as Settings[K]) : DEFAULTS[name];
}

export const keepSetting = <K extends keyof Settings>(name: K, value: Settings[K]): void =>
  writeStore(`ai.${name}`, JSON.stringify(value));

export const newChat = (): AssistantChat => ({
  id: `c${Date.now().toString(36)}`,
  title: '',
  time: Date.now(),
  messages: [],
});

const isMessage = (m: Message | null): boolean =>
  typeof (m?.role === 'run' ? m.text : m?.content) === 'string';
const isChat = (chat: AssistantChat | null): boolean =>
  typeof chat?.id === 'string' && Array.isArray(chat.messages) && chat.messages.every(isMessage);

/** Most recently saved first. */
export function storedChats(): AssistantChat[] {
  const chats = readJson('ai.chats');
  return Array.isArray(chats) ? chats.filter(isChat) : [];
}

export const clearChats = (): void => writeStore('ai.chats', '[]');

export function saveChat(chat: AssistantChat): void {
  if (!chat.messages.length) return;
  chat.time = Date.now();
  const others = storedChats().filter(({ id }) => id !== chat.id);
  const chats = [{ ...chat, messages: chat.messages.slice(-MOST_MESSAGES) }, ...others].slice(0, MOST_CHATS);
  // A reply that was still coming will not go on when the chat is opened again.
  const settled = (key: string, value: unknown) =>
    key === 'pending' || key === 'thinking' ? undefined : value;
  writeStore('ai.chats', JSON.stringify(chats, settled));
}
