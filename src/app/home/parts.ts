// What the pages of the home screen have in common: how they ask for a redraw, and their links.
import { html } from 'lit-html';
import { hook } from '../../base/hook';
import { icon } from '../../ui/icon';
import { showShortcuts } from '../shell/keys/shortcuts';
import { choose, cmdInfo } from '../shell/run';
import { A } from '../state';
import { closeHome, type HomeState } from './state';
import { forgetListing } from './recent';

/** `again`: the page also asks anew for what it lists. */
export const redraw = hook((_again?: boolean): void => undefined);

export function change(choices: Partial<HomeState>): void {
  Object.assign(A.home, choices);
  redraw(true);
}

export function refresh(): void {
  forgetListing();
  redraw(true);
}

/** One of the data panel's actions, after which the page shows what came of it. */
export const inProject = (action: () => Promise<unknown>) => async () => {
  await action();
  refresh();
};

export function openScripts(): void {
  closeHome();
  choose(cmdInfo('scripts'));
}

/** A bold title over one line; without an action it is only read. */
export type Way = [title: string, line: string, action?: () => void];

export const ways = (list: Way[]) => html`
  <div class="ways">
    ${list.map(([title, line, action]) => {
      const words = html`<b>${title}</b><span class="dim">${line}</span>`;
      return action ? html`<button @click=${() => action()}>${words}</button>` : html`<div>${words}</div>`;
    })}
  </div>`;

export const keysWay = (line: string): Way => ['Keyboard & mouse', line, showShortcuts];

export const card = (picture: string, name: string, line: string, action: () => unknown) => html`
  <button @click=${action}>${icon(picture, 64)}<b>${name}</b><span class="dim">${line}</span></button>`;

export const link = (text: string, action: () => unknown) => html`
  <button class="link" @click=${() => action()}>${text}</button>`;
