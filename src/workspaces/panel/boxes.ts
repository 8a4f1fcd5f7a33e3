// The boxes and lists of the schedule. Every key goes into the record at once; a run of keys in one box
// is one undo step.
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { drawBrowser } from '../../app/document/hooks';
import { redo, undo } from '../../app/document/undo';
import type { Panel } from '../../engine/panel/board';
import { choice } from '../../ui/form';
import { markField, readTyped } from '../../ui/number-field';
import { current, history, snap } from './panels';

/**
 * The box that is being typed into keeps its text, "1," and all, until it is left. `before` is the panel without what
 * was stored of it.
 */
let typing: { name: string; start: string; text: string; before?: Panel } | null = null;
/** Texts that give no number wait to be corrected, by panel and box. Meanwhile the value from before stays. */
const unread = new Map<string, { text: string; before?: number }>();
const keyOf = (name: string) => `${current().id} ${name}`;

export function endTyping(): void {
  typing = null;
}

function take(store: () => void): void {
  if (!typing!.before) {
    typing!.before = structuredClone(current());
    snap();
  }
  store();
}

/** Not even the circuit stays that the first digits made. */
function putBack(): void {
  if (!typing!.before) return;
  Object.assign(current(), typing!.before);
  typing!.before = undefined;
  history.history.pop();
}

/** Behind the 0 of a new circuit, "150" would become 1500. The browser's own click would put the caret there. */
function selectZero(event: MouseEvent): void {
  const input = event.currentTarget as HTMLInputElement;
  if (input.value !== '0') return;
  event.preventDefault();
  input.focus();
  input.select();
}

export function box(
  name: string,
  label: string,
  value: string | number,
  store: (text: string) => void,
  problemIn?: (text: string) => string | undefined,
) {
  const wrong = unread.get(keyOf(name));
  const shown = typing?.name === name ? typing.text : (wrong?.text ?? String(value));
  const onInput = (event: Event) => {
    const input = event.target as HTMLInputElement;
    const text = input.value;
    typing = { ...(typing?.name === name ? typing : { name, start: shown }), text };
    const problem = problemIn?.(text);
    if (problem) unread.set(keyOf(name), { text });
    else unread.delete(keyOf(name));
    if (problem || text === typing.start) putBack();
    else take(() => store(text));
    markField(input, problem);
    if (name === 'name') drawBrowser();
  };
  return html`<span class="well"><input name=${name} aria-label=${label} spellcheck="false" autocomplete="off"
    aria-invalid=${wrong ? 'true' : nothing} .value=${live(shown)} @input=${onInput} @mousedown=${selectZero}></span>`;
}

/** Nothing is shown for no `value`. */
export function numberBox(
  name: string,
  label: string,
  value: number | '',
  unit: string,
  store: (value: number) => void,
) {
  const wrong = unread.get(keyOf(name));
  if (wrong && typing?.name === name) wrong.before = value || 0;
  // Something else has changed the value since, such as an undo step.
  else if (wrong && wrong.before !== (value || 0)) unread.delete(keyOf(name));
  const read = (text: string) => readTyped(text, { unit, least: 0, empty: 0, commas: 'thousands' });
  return box(
    name,
    label,
    value,
    text => store(read(text).value),
    text => read(text).problem,
  );
}

export function list<T>(
  label: string,
  options: [value: T, caption: string][],
  chosen: T,
  choose: (value: T) => void,
) {
  // A file may hold a value that the list does not offer.
  const all = options.some(([value]) => value === chosen)
    ? options
    : [...options, [chosen, String(chosen)] as const];
  const captionOf = (value: T) => all.find(one => one[0] === value)![1];
  return choice(
    { label },
    all.map(([, caption]) => [caption, caption]),
    captionOf(chosen),
    picked => choose(all.find(([, caption]) => caption === picked)![0]),
  );
}

/** Enter goes from box to box. The box's own undo knows nothing of the circuit that typing made. */
export function onBoxKey(event: KeyboardEvent): void {
  const boxes = [...(event.currentTarget as Element).querySelectorAll('input')];
  const at = boxes.indexOf(event.target as HTMLInputElement);
  const shortcut = (event.ctrlKey || event.metaKey) && event.key.toLowerCase();
  if (at < 0) return;
  if (event.key === 'Enter') {
    const next = boxes[at + (event.shiftKey ? -1 : 1)];
    next?.focus();
    next?.select();
  } else if (shortcut === 'z' && !event.shiftKey) undo();
  else if (shortcut === 'z' || shortcut === 'y') redo();
  else return;
  event.preventDefault();
  event.stopPropagation();
}
