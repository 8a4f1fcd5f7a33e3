// How the program speaks to the user: a short message that goes by itself, a question, a window.
// Everything handed in is text or a template; markup never comes from a string.
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { report } from './errlog';
import { micon } from './icon';
import { fieldsReady, markField } from './number-field';
import './toolkit.css';

/** Every message of this window, oldest first. */
export const notes: string[] = [];

/**
 * `kind` "err" marks a failure. `ms` is for what is said while nobody looks yet. `below` is a second line,
 * such as the place of a file.
 */
export function toast(message: unknown, kind: '' | 'err' = '', ms?: number, below = ''): void {
  const text = String(message);
  notes.push(text);
  if (kind === 'err' || /could not|failed|went wrong/i.test(text)) report('message', text);
  if (!globalThis.document) return;
  const box = document.createElement('div');
  box.className = kind === 'err' ? 'toast error' : 'toast';
  box.textContent = text;
  if (below) box.append(Object.assign(document.createElement('small'), { textContent: below }));
  toastArea().append(box);
  // A long sentence stays until it can have been read.
  const shown = ms ?? Math.max(modalOpen() || below ? 4500 : 2600, 50 * text.length);
  setTimeout(() => {
    box.style.opacity = '0';
    setTimeout(() => box.remove(), 500);
  }, shown);
}

/** Takes a message away whose cause is gone, such as a request that has been met. */
export function untoast(message: string): void {
  for (const box of globalThis.document?.querySelectorAll('#toasts > *') ?? [])
    if (box.firstChild?.textContent === message) box.remove();
}

/** Says what has to be done first, for as long as that is so. */
export function toastWhile(holds: () => boolean, message: string): void {
  toast(message);
  if (!globalThis.document) return;
  const look = setInterval(() => {
    if (holds() && document.getElementById('toasts')?.textContent.includes(message)) return;
    untoast(message);
    clearInterval(look);
  }, 100);
}

/** The failures and warnings that still stand in the window. */
export const failuresOnShow = (): string[] =>
  [...document.querySelectorAll('#toasts > .error')].map(box => box.firstChild!.textContent!);

function toastArea(): HTMLElement {
  const found = document.getElementById('toasts');
  if (found) return found;
  const area = document.createElement('div');
  area.id = 'toasts';
  area.className = 'toasts';
  area.setAttribute('role', 'status');
  document.body.append(area);
  return area;
}

// ---------- the one layer for windows and questions

let layer: HTMLElement | null = null;
let shownTitle: string | null = null;
let windows = 0;
/** Tells a waiting question that its box is gone. */
let whenGone: (() => void) | null = null;

export const modalOpen = (): boolean => !!layer?.isConnected;

export function closeModal(): void {
  if (!modalOpen()) return;
  layer!.remove();
  render(nothing, layer!);
  shownTitle = null;
  leave();
}

function leave(): void {
  const gone = whenGone;
  whenGone = null;
  gone?.();
}

/** In a form, entries count when its button is pressed; in a live window, each is stored as it is made. */
export type WindowKind = 'form' | 'live';

/**
 * A window with any content; its buttons stand in a `<footer class="mfoot">` at the end of the body.
 * `form` and `liveWindow` (form.ts) are the usual ways to one with fields.
 */
export function modal(title: string, body: unknown, kind: WindowKind = 'live'): void {
  openBox(title, body, 'caps grow', kind);
}

function openBox(title: string, body: unknown, titleStyle: string, kind: WindowKind): void {
  const again = modalOpen() && shownTitle === title;
  const width = again ? layer!.querySelector<HTMLElement>('.modal')?.offsetWidth : 0;
  // The same window drawn again keeps its elements, and with them focus and caret.
  if (!again) windows++;
  const next = again ? nextToPress() : [];
  const typedInto = again && entered;
  showBox(keyed(windows, frame(title, body, titleStyle)), kind === 'form' ? leaveForm : leaveLive, kind);
  entered = typedInto;
  shownTitle = title;
  const box = layer!.querySelector<HTMLElement>('.modal')!;
  if (width) box.style.minWidth = `min(${width}px, 96vw)`;
  const keep = () =>
    box.contains(document.activeElement) ||
    (next.find(button => button.isConnected && !button.disabled) ?? box).focus();
  // While a field tells its change, the focus is on its way from there to the next one.
  if (again) setTimeout(keep);
  else keep();
}

/**
 * Where the keyboard goes on when a row goes with its button: at that of the next row, else of the one before. After a
 * click it does not: Enter, which is meant for the window, would press it.
 */
function nextToPress(): HTMLButtonElement[] {
  const pressed = layer!.querySelector<HTMLButtonElement>('button:focus-visible');
  if (!pressed) return [];
  const caption = ({ title, textContent }: HTMLElement) => title || textContent;
  const alike = [...layer!.querySelectorAll('button')].filter(one => caption(one) === caption(pressed));
  const place = alike.indexOf(pressed);
  return [...alike.slice(place), ...alike.slice(0, place).reverse()];
}

let isForm = false;
/** Something was typed or chosen in the window. */
let entered = false;

/** A click beside a form does not throw away what was typed. */
const leaveForm = () => !entered && closeModal();

/** Nor, beside a live window, what cannot be stored yet: because it is red, or waits for its own button. */
function leaveLive(): void {
  const waiting = layer!.querySelectorAll<HTMLInputElement>('[data-waits] input');
  if (fieldsReady(layer!) && ![...waiting].some(({ value }) => value)) closeModal();
}

const frame = (title: string, body: unknown, titleStyle: string) => html`
  <section class="modal" role="dialog" aria-modal="true" aria-label=${title} tabindex="-1">
    <header class="mhead">
      <span class=${titleStyle}>${title}</span>
      <button class="ibtn" title="Close" @click=${closeModal}>${micon('close', 12)}</button>
    </header>
    ${body}
  </section>`;

/** A window that brings its own frame. It is put in place of whatever the layer showed. */
export function showBox(
  box: unknown,
  onBackdrop: () => unknown = closeModal,
  kind: WindowKind = 'form',
): void {
  leave();
  layer ??= makeLayer();
  shownTitle = null;
  isForm = kind === 'form';
  entered = false;
  backdropClick = onBackdrop;
  if (!layer.isConnected) document.body.append(layer);
  render(box, layer);
}

let backdropClick: () => unknown = closeModal;

function makeLayer(): HTMLElement {
  const made = document.createElement('div');
  made.className = 'backdrop';
  made.id = 'modal';
  // A drag that began in a text field and ends outside the box is no click on the backdrop.
  let pressed: EventTarget | null = null;
  made.addEventListener('pointerdown', event => (pressed = event.target));
  made.addEventListener('click', event => {
    // Nor is the second half of the double click that opened the window.
    if (event.target === made && pressed === made && event.detail < 2) backdropClick();
  });
  made.addEventListener('input', () => (entered = true));
  made.addEventListener('keydown', event => {
    if (event.key === 'Enter') pressPrimary(event, made);
    if (event.key === 'Tab') keepFocus(event, made);
  });
  return made;
}

/**
 * Enter presses the filled button, unless what has the focus takes Enter itself. A field of a live
 * window does: the browser tells its change, which stores it.
 */
function pressPrimary(event: KeyboardEvent, within: HTMLElement): void {
  const taking = isForm ? 'button, textarea, select, a' : 'button, textarea, select, a, input';
  if ((event.target as Element).closest(taking)) return;
  const primary = within.querySelector<HTMLButtonElement>('.btn.primary:enabled');
  if (!primary) return;
  event.preventDefault();
  // The browser tells the change of a field that is left.
  const field = event.target as HTMLElement;
  field.blur();
  primary.click();
  if (field.isConnected && document.activeElement === document.body) field.focus();
}

function keepFocus(event: KeyboardEvent, within: HTMLElement): void {
  const stops = [...within.querySelectorAll<HTMLElement>('button, input, select, textarea, a[href]')].filter(
    el => !el.matches(':disabled') && el.offsetParent,
  );
  const edge = event.shiftKey ? stops[0] : stops.at(-1);
  if (event.target !== edge) return;
  event.preventDefault();
  (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
}

// ---------- questions

/**
 * One line of text from the user; null when the question is left in any way but OK or Enter. `problem`
 * says why a text cannot be taken.
 */
export function ask(
  label: string,
  initial?: string | number | null,
  problem?: (text: string) => string | undefined,
): Promise<string | null> {
  return question<string | null>(null, answer => {
    const field = () => layer!.querySelector<HTMLInputElement>('input')!;
    const check = () => markField(field(), problem?.(field().value));
    const ok = () => {
      check();
      if (!field().ariaInvalid) answer(field().value);
    };
    const keys = (event: KeyboardEvent) => {
      // Keys with Control go on: the page keeps the browser's own answers to them away.
      if (event.key !== 'Tab' && !event.ctrlKey) event.stopPropagation();
      if (event.key === 'Enter') ok();
      if (event.key === 'Escape') answer(null);
    };
    const body = html`
      <div class="mbody">
        <label class="well">
          <input .value=${String(initial ?? '')} spellcheck="false" autocomplete="off"
            @keydown=${keys} @input=${check}>
        </label>
      </div>
      ${buttons('OK', 'Cancel', ok, () => answer(null))}`;
    openBox(label, body, 'grow', 'form');
    const box = field();
    setTimeout(() => {
      box.focus();
      box.select();
    }, 20);
  });
}

/** The caption of the button pressed; null when the question is left in another way. Enter presses the first. */
export function choose<Caption extends string>(
  title: string,
  text: string | TemplateResult,
  ...captions: Caption[]
): Promise<Caption | null> {
  return question<Caption | null>(null, answer => {
    const button = (caption: Caption, i: number) =>
      html`<button class=${i ? 'btn' : 'btn primary'} @click=${() => answer(caption)}>${caption}</button>`;
    modal(
      title,
      html`<div class="mbody">${text}</div><footer class="mfoot">${captions.map(button)}</footer>`,
    );
  });
}

/** Resolves to true for OK and to false for anything else. */
export const confirmWindow = async (
  title: string,
  text: string | TemplateResult,
  okLabel: string,
  cancelLabel = 'Cancel',
): Promise<boolean> => (await choose(title, text, okLabel, cancelLabel)) === okLabel;

const buttons = (ok: string, cancel: string, onOk: () => void, onCancel: () => void) => html`
  <footer class="mfoot">
    <button class="btn primary" @click=${onOk}>${ok}</button>
    <button class="btn" @click=${onCancel}>${cancel}</button>
  </footer>`;

/** Shows a box that resolves once: by its own buttons, or to `otherwise` when it goes in another way. */
function question<T>(otherwise: T, show: (answer: (value: T) => void) => void): Promise<T> {
  return new Promise(resolve => {
    shownTitle = null; // a question never reuses the fields of the one before
    show(value => {
      resolve(value);
      closeModal();
    });
    whenGone = () => resolve(otherwise);
  });
}
