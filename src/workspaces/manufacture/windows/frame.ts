// What the windows of this workspace share.
import { html } from 'lit-html';

export const button = (caption: string, run: () => unknown) =>
  html`<button class="btn" @click=${run}>${caption}</button>`;

export const verdict = (good: boolean, text: string) => html`<b class=${good ? 'good' : 'bad'}>${text}</b>`;
