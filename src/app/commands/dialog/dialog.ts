// The dialog of the open command, drawn from its definition into the window's dialog panel. Drawing
// again changes only what differs, so focus, caret and scrolling stay where they are.
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon, micon } from '../../../ui/icon';
import { idleGroup } from '../../../ui/idle';
import { A } from '../../state';
import './dialog.css';
import { fieldRow, groupHeader } from './fields';
import { closeDialog, onDialogDrawn } from '../hooks';
import { askFor, isActing, isIdle, isShown, keepPickField, unreadable } from './numbers';
import type { Command, DialogField } from '../types';

export const dialogPanel = (): HTMLElement | null => globalThis.document?.getElementById('dialog') ?? null;

export function renderDialog(): void {
  const { cmd } = A;
  if (cmd) keepPickField(cmd);
  const panel = dialogPanel();
  if (panel) {
    panel.hidden = !cmd;
    render(cmd ? keyed(cmd, dialog(cmd)) : nothing, panel);
    if (cmd) focusFirst(cmd, panel);
  }
  onDialogDrawn();
}

/** Shows what is wrong with the values, or with what came of them; an empty text clears the line. */
export function setDialogError(message: string, tone: Command['tone'] = ''): void {
  const { cmd } = A;
  if (!cmd || (cmd.error === message && cmd.tone === tone)) return;
  cmd.error = message;
  cmd.tone = tone;
  const panel = dialogPanel();
  if (!panel || panel.hidden) return;
  render(keyed(cmd, dialog(cmd)), panel);
  // The line takes its room from the fields, and must not cover the one that is typed into.
  panel.querySelector('.field:focus-within')?.scrollIntoView({ block: 'nearest' });
}

/** What came of the values says nothing while a box beside it cannot be read. */
const resultText = (cmd: Command): string => (unreadable(cmd) ? '' : cmd.error);

const dialog = (cmd: Command): TemplateResult => html`
  <header class="dhead">
    ${cmd.def.icon ? icon(cmd.def.icon) : nothing}
    <span class="caps grow">${titleOf(cmd)}</span>
    <button class="ibtn" title="Close" @click=${() => closeDialog(false)}>${micon('close', 12)}</button>
  </header>
  ${cmd.def.tabs ? tabStrip(cmd, cmd.def.tabs) : nothing}
  <div class="dbody scroll">
    ${rowsOf(cmd, isActing)}
    ${keyed(cmd.tab, idleRows(cmd))}
  </div>
  ${cmd.helpOpen ? html`<p class="message info">${helpText(cmd)}</p>` : nothing}
  <div class="message ${cmd.tone}" id="dialogError" role="alert" ?hidden=${!resultText(cmd)}>
    ${micon(cmd.tone === 'info' ? 'select' : 'warn', 14)}<span>${resultText(cmd)}</span>
  </div>
  <footer class="dfoot">
    ${helpText(cmd) ? helpButton(cmd) : nothing}
    <span class="grow"></span>
    ${
      cmd.def.okLabel === null
        ? nothing
        : html`<button class="btn primary" @click=${() => closeDialog(true)}>${cmd.def.okLabel ?? 'OK'}</button>`
    }
    <button class="btn" @click=${() => closeDialog(false)}>${cmd.def.cancelLabel ?? 'Cancel'}</button>
  </footer>`;

function titleOf(cmd: Command): string {
  const { title, editTitle, name = '' } = cmd.def;
  if (cmd.editId) return (editTitle ?? `EDIT FEATURE - ${name}`).toUpperCase();
  return ((typeof title === 'function' ? title(cmd) : title) ?? name).toUpperCase();
}

const tabStrip = (cmd: Command, tabs: string[]) => html`
  <nav class="tabs" role="tablist">
    ${tabs.map(
      (caption, i) => html`
        <button class="tab" role="tab" aria-selected=${i === cmd.tab} @click=${() => openTab(cmd, i)}>${caption}</button>`,
    )}
  </nav>`;

function openTab(cmd: Command, tab: number): void {
  cmd.tab = tab;
  cmd.loadFields();
  renderDialog();
}

/** Without what a condition or a closed group hides; hidden fields keep their values. */
function shownFields(cmd: Command, are: typeof isActing): DialogField[] {
  let closed = false;
  return cmd.fields
    .filter(field => are(field, cmd))
    .filter(field => {
      if (field.type === 'group') closed = !!cmd.collapsed[field.key];
      else if (field.type === 'groupend') closed = false;
      else return !closed;
      return field.type === 'group';
    });
}

const rowsOf = (cmd: Command, are: typeof isActing) =>
  repeat(
    shownFields(cmd, are),
    field => field.key,
    field => (field.type === 'group' ? groupHeader(field, cmd) : fieldRow(field, cmd)),
  );

/** What can be set and changes nothing. */
function idleRows(cmd: Command) {
  const areIdle = (field: DialogField) => isShown(field, cmd) && isIdle(field, cmd.values);
  return cmd.fields.some(areIdle) ? idleGroup(rowsOf(cmd, areIdle)) : nothing;
}

/** What the command does, and what the field that waits for picks wants. */
function helpText(cmd: Command): string {
  const field = cmd.activeField;
  return [cmd.def.tip, field?.hint && `${askFor(field)}.`].filter(Boolean).join(' ');
}

const helpButton = (cmd: Command) => html`
  <button class="ibtn" title="Help" aria-pressed=${!!cmd.helpOpen} @click=${() => {
    cmd.helpOpen = !cmd.helpOpen;
    renderDialog();
  }}>${micon('help', 14)}</button>`;

/** At once: the first key after the one that opened the dialog is for its first text box. */
function focusFirst(cmd: Command, panel: HTMLElement): void {
  const input = panel.querySelector<HTMLInputElement | HTMLTextAreaElement>(
    '.field:not(.idle *) .well :is(input, textarea)',
  );
  if (cmd.focused || !input) return;
  cmd.focused = true;
  if (panel.contains(document.activeElement)) return;
  input.focus();
  input.select();
}
