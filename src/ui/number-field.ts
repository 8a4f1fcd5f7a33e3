// The field for a typed number. It shows the value in its unit; a text that gives no number turns it
// red and says why, and the OK of its window waits for it.
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { hook } from '../base/hook';
import { followsDesign, type NumberKind, readNumber, type Surroundings } from '../base/typed-number';
import { showLength, showNumber } from '../base/units';

/** The design's unit and its parameters. */
export const surroundings = hook((): Surroundings => ({}));

export const readTyped = (text: string, kind: NumberKind) => readNumber(text, kind, surroundings());

export const shownNumber = (value: number | undefined, kind: NumberKind): string => {
  if (value === undefined || !Number.isFinite(value)) return '';
  return followsDesign(kind) ? showLength(value, surroundings().unit, 4) : showNumber(value, 6);
};

const caption = (kind: NumberKind) =>
  followsDesign(kind) ? (surroundings().unit ?? 'mm') : (kind.unit ?? '');

interface CheckedInput extends HTMLInputElement {
  /** Why the text cannot be taken. */
  problem?(text: string): string | undefined;
  /** What the field showed at first: an untouched one gives back its exact value, not the rounded text. */
  given?: { value?: number; shown: string; kind: NumberKind };
}

/** `store`, in a live window, takes each good value when the field is left. */
export function numberField(
  id: string,
  value: number | undefined,
  kind: NumberKind,
  store?: (value: number) => void,
) {
  const given = { value, shown: shownNumber(value, kind), kind };
  const problem = (text: string) => (text === given.shown ? undefined : readTyped(text, kind).problem);
  const changed = store && ((input: CheckedInput) => store(numberOf(input)));
  return checkedBox(id, given.shown, problem, changed, caption(kind), given);
}

/** A text that is more than a number, such as a tag or a formula; `problem` says why one cannot be taken. */
export const checkedField = (
  id: string,
  text: string,
  problem: (text: string) => string | undefined,
  store?: (text: string) => void,
) => checkedBox(id, text, problem, store && (input => store(input.value)));

function checkedBox(
  id: string,
  text: string,
  problem: CheckedInput['problem'],
  store?: (input: CheckedInput) => void,
  unit = '',
  given?: CheckedInput['given'],
) {
  const check = (event: Event) => checkField(event.target as CheckedInput);
  // A window drawn again leaves a wrong text for its author to correct.
  const before = globalThis.document?.getElementById(id) as CheckedInput | null;
  if (before?.ariaInvalid && before.given?.shown === given?.shown) text = before.value;
  const change = (event: Event) => check(event) && store?.(event.target as CheckedInput);
  return html`
    <span class="well">
      <input id=${id} .value=${live(text)} .problem=${problem} .given=${given} spellcheck="false" autocomplete="off"
        @input=${check} @focus=${check} @blur=${check} @change=${change}><span class="unit">${unit}</span>
    </span>`;
}

/** The number in a field of an open window. */
export const numberIn = (id: string, kind?: NumberKind): number =>
  numberOf(document.getElementById(id) as CheckedInput, kind);

function numberOf({ value: text, given }: CheckedInput, kind = given?.kind ?? {}): number {
  return given?.value !== undefined && text === given.shown ? given.value : readTyped(text, kind).value;
}

/** Marks the field as its text deserves. True when that can be taken. */
function checkField(input: CheckedInput): boolean {
  const problem = input.problem?.(input.value);
  markField(input, problem);
  return !problem;
}

/** True when every field can be taken; else the first that cannot gets the focus. */
export function fieldsReady(within: ParentNode): boolean {
  const inputs = [...within.querySelectorAll<CheckedInput>('input')].filter(input => input.offsetParent);
  const [wrong] = inputs.filter(input => !checkField(input));
  wrong?.focus();
  return !wrong;
}

/** Red, with the reason below while the field has the focus; without a reason, the marks go. */
export function markField(input: HTMLInputElement, reason?: string): void {
  let note = input.parentElement?.querySelector<HTMLElement>('.why');
  if (!reason) {
    input.removeAttribute('aria-invalid');
    note?.remove();
    return;
  }
  input.setAttribute('aria-invalid', 'true');
  if (!note) {
    note = Object.assign(document.createElement('span'), { className: 'why', popover: 'manual' });
    note.setAttribute('role', 'alert');
    input.after(note);
  }
  note.textContent = reason;
  // The field is its anchor.
  if (document.activeElement === input) note.showPopover({ source: input });
  else note.hidePopover();
}
