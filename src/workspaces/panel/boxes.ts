// The boxes and lists of the schedule. Every key goes into the record at once; a run of keys in one box
// is one undo step.
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { drawBrowser } from '../../app/document/hooks';
import { redo, undo } from '../../app/document/undo';
import { micon } from '../../ui/icon';
import { snap } from './panels';

/** The box that is being typed into keeps its text, "1," and all, until it is left. */
let typing: { name: string; text: string } | null = null;

export function endTyping(): void {
  typing = null;
}

export function asNumber(text: string): number {
  const value = Number(text.replaceAll(',', ''));
  return Number.isFinite(value) ? value : 0;
}

export function box(name: string, label: string, value: string | number, store: (text: string) => void) {
  const onInput = (event: Event) => {
    if (typing?.name !== name) snap();
    typing = { name, text: (event.target as HTMLInputElement).value };
    store(typing.text);
    if (name === 'name') drawBrowser();
  };
  return html`<span class="well"><input name=${name} aria-label=${label} spellcheck="false" autocomplete="off"
    .value=${live(typing?.name === name ? typing.text : String(value))} @input=${onInput}></span>`;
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
  const onChange = (event: Event) => choose(all[(event.target as HTMLSelectElement).selectedIndex][0]);
  return html`<span class="choice">
    <select aria-label=${label} @change=${onChange}>
      ${all.map(([value, caption]) => html`<option .selected=${live(value === chosen)}>${caption}</option>`)}
    </select>${micon('down', 10)}</span>`;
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
