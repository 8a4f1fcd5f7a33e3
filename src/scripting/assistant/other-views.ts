// The panel's history of chats, its settings, and the line that says which model answers.
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { AiStatus } from '../../../contract/assistant';
import { micon } from '../../ui/icon';
import { type Conversation, OLLAMA_SITE } from './conversation';
import { type AssistantChat, clearChats, keepSetting, setting, storedChats } from './store';

export function historyView(open: (chat: AssistantChat) => void, redraw: () => void) {
  const chats = storedChats();
  const clear = () => {
    clearChats();
    redraw();
  };
  return html`
    <h2>History</h2>
    ${chats.map(
      chat => html`<button class="btn wide stored" @click=${() => open(chat)}>
        ${chat.title || 'Chat'}<small class="faint">${new Date(chat.time).toLocaleString()}</small>
      </button>`,
    )}
    ${chats.length ? html`<p><button class="btn" @click=${clear}>Clear history</button></p>` : html`<p class="faint">No chats yet.</p>`}`;
}

function serverLine(status: AiStatus | null): string {
  if (!status) return 'Checking…';
  if (status.backend === 'brennick') return `Brennick server (Pellatorn Studio) at ${status.url}`;
  if (status.backend === 'ollama') return `Ollama at ${status.url}`;
  return `Not connected: start Ollama on this PC (free at ${OLLAMA_SITE}).`;
}

const tick = (name: 'autorun' | 'think', caption: string) => html`
  <label class="check"><input type="checkbox" .checked=${live(setting(name))}
    @change=${(event: Event) => keepSetting(name, (event.target as HTMLInputElement).checked)}>${caption}</label>`;

export function settingsView(talk: Conversation) {
  const options = (talk.status?.models ?? []).map(
    ({ name, params }) =>
      html`<option value=${name} .selected=${live(name === talk.model)}>${params ? `${name} (${params})` : name}</option>`,
  );
  return html`
    <h2>Settings</h2>
    <h3>AI on this PC</h3>
    <p class="dim">${serverLine(talk.status)}</p>
    <h3>Model</h3>
    <label class="choice">
      <select aria-label="Model" ?disabled=${!options.length}
        @change=${(event: Event) => keepSetting('model', (event.target as HTMLSelectElement).value)}>
        ${options.length ? options : html`<option>No models found</option>`}
      </select>
      ${micon('down', 10)}
    </label>
    ${tick('autorun', 'Let the Assistant change my design (it runs its scripts right away; Ctrl+Z undoes)')}
    ${tick('think', 'Let the model think first (slower, sometimes smarter)')}
    <p><button class="btn" @click=${() => talk.refreshStatus()}>Check again</button></p>`;
}

export function statusLine({ status, connected, model }: Conversation) {
  if (!status) return nothing;
  const help =
    status.backend === 'none'
      ? 'The Assistant works in the desktop app.'
      : 'Start Ollama (free, runs on this PC) to use the Assistant.';
  const server = `${status.backend === 'brennick' ? 'Brennick' : 'Ollama'} · ${model ?? 'no model'}`;
  return html`<span class="badge" aria-invalid=${!connected}
    title=${connected ? 'Change the model in Settings (gear tab).' : help}>${connected ? server : 'Not connected'}</span>`;
}
