// The field for a typed number. It shows the value in its unit; a text that gives no number turns it
// red and says why, and the OK of its window waits for it.
import { html, noChange, nothing } from 'lit-html';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';
import { hook } from '../base/hook';
import {
  followsDesign,
  keptText,
  type NumberKind,
  readNumber,
  shownText,
  type Surroundings,
} from '../base/typed-number';
import { showLength, showNumber } from '../base/units';

/** The design's unit and its parameters. */
export const surroundings = hook((): Surroundings => ({}));

export const readTyped = (text: string, kind: NumberKind) => readNumber(text, kind, surroundings());
/** An expression on its way into a record, and back into its field. */
export const keepTyped = (text: string, kind: NumberKind) => keptText(text, kind, surroundings());
export const showKept = (text: string, kind: NumberKind) => shownText(text, kind, surroundings());

export const shownNumber = (value: number | undefined, kind: NumberKind): string => {
  if (value === undefined || !Number.isFinite(value)) return '';
  return followsDesign(kind) ? showLength(value, surroundings().unit, 4) : showNumber(value, 6);
};

const caption = (kind: NumberKind) => (followsDesign(kind) ? (surroundings().unit ?? 'mm') : kind.unit);

export interface FieldNames {
  id?: string;
  name?: string;
  /** A field of a table has no caption beside it. */
  label?: string;
  example?: string;
  /** The id of its suggestions. */
  list?: string;
  /** Said behind a text that is read in a way of its own. */
  unit?: string;
}
/** The id of a field, or whatever else it is found by. */
export type FieldName = string | FieldNames;

interface Given {
  /** What the field shows. While it stands there, the value is the exact one, not the rounded text. */
  text: string;
  value?: number;
  kind?: NumberKind;
  /** Why a text cannot be taken. */
  problem(text: string): string | undefined;
}
type CheckedInput = HTMLInputElement & {
  given?: Given;
  /** The text that the field came with, which has been accepted before. */
  first?: string;
};

/** `store`, in a live window, takes each good value when the field is left. */
export function numberField(
  name: FieldName,
  value: number | undefined,
  kind: NumberKind,
  store?: (value: number) => void,
) {
  const problem = (text: string) => readTyped(text, kind).problem;
  const given = { text: shownNumber(value, kind), value, kind, problem };
  return checkedBox(name, given, store && (input => store(valueIn(input))), caption(kind));
}

/** A text that is more than a number, such as a tag or a formula; `problem` says why one cannot be taken. */
export const checkedField = (
  name: FieldName,
  text: string,
  problem: Given['problem'],
  store?: (text: string) => void,
  /** Takes every key, for a window that answers at once. */
  typed?: (text: string) => void,
) => checkedBox(name, { text, problem }, store && (input => store(input.value)), undefined, typed);

function checkedBox(
  name: FieldName,
  given: Given,
  store?: (input: CheckedInput) => void,
  unit?: string,
  typed?: (text: string) => void,
) {
  const named: FieldNames = typeof name === 'string' ? { id: name } : name;
  const inputOf = (event: Event) => event.target as CheckedInput;
  const input = (event: Event) => {
    checkField(inputOf(event));
    typed?.(inputOf(event).value);
  };
  const change = (event: Event) => {
    const input = inputOf(event);
    if (!checkField(input)) return;
    const { kind } = input.given!;
    const value = kind && valueIn(input);
    // 0, or nothing, may have been taken for something else.
    if (kind && (value === kind.zero || !input.value.trim())) input.value = shownNumber(value, kind);
    // In a form it stays typed text, which the next drawing of the window leaves there.
    if (!store) return;
    input.given = { ...input.given!, value, text: input.value };
    store(input);
  };
  return html`
    <span class="well">
      <input id=${named.id ?? nothing} name=${named.name ?? nothing} aria-label=${named.label ?? nothing}
        placeholder=${named.example ?? nothing} list=${named.list ?? nothing}
        ${shows(given)} spellcheck="false" autocomplete="off"
        @input=${input} @change=${change}><span class="unit">${unit ?? named.unit}</span>
    </span>`;
}

/** A window that is drawn again leaves what is being typed, and what is still to be corrected. */
const shows = directive(
  class extends Directive {
    render(_given: Given) {
      return noChange;
    }
    override update({ element }: ElementPart, [given]: [Given]) {
      const input = element as CheckedInput;
      const before = input.given;
      input.given = given;
      const typing = before && input === document.activeElement && input.value !== before.text;
      if (before?.text === given.text || typing) return noChange;
      input.value = input.first = given.text;
      // What was stored before it could be refused is shown for what it is.
      markField(input, given.kind ? undefined : given.problem(given.text));
      return noChange;
    }
  },
);

/** The number in a field of an open window. */
export const numberIn = (id: string): number => valueIn(document.getElementById(id) as CheckedInput);

function valueIn({ value: text, given }: CheckedInput): number {
  const kind = given?.kind ?? {};
  if (given?.value !== undefined && text === given.text) return given.value;
  const { value } = readTyped(text, kind);
  return kind.whole ? Math.round(value) : value;
}

/** Marks the field as its text deserves. True when that can be taken. An untouched field always can. */
function checkField(input: CheckedInput): boolean {
  const { given, first, value: text } = input;
  const problem = text === first ? undefined : given?.problem(text);
  markField(input, problem);
  return !problem;
}

/** True when every field can be taken; else the first that cannot gets the focus. */
export function fieldsReady(within: ParentNode): boolean {
  const inputs = [...within.querySelectorAll<CheckedInput>('input')].filter(input => input.offsetParent);
  const [wrong] = inputs.filter(input => input.given && !checkField(input));
  wrong?.focus();
  return !wrong;
}

/** Red, with the reason below while the field has the focus; without a reason, the marks go. */
export function markField(input: HTMLInputElement, reason?: string): void {
  let note = noteOf(input);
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
}

const noteOf = (input: unknown) =>
  input instanceof HTMLInputElement ? input.parentElement?.querySelector<HTMLElement>('.why') : undefined;

globalThis.document?.addEventListener('focusin', ({ target }) =>
  noteOf(target)?.showPopover({ source: target as HTMLElement }),
);
globalThis.document?.addEventListener('focusout', ({ target }) => noteOf(target)?.hidePopover());
