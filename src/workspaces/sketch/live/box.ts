// The value box: one or more fields over the view, either as a small panel that asks for values, or
// as fields that ride along with the shape being drawn ("live").
import { html, nothing, render } from 'lit-html';
import { ANGLE, LENGTH, type NumberKind, spelledOut } from '../../../base/typed-number';
import { showLength, showNumber } from '../../../base/units';
import { keepTyped, markField, readTyped, showKept } from '../../../ui/number-field';
import { toast } from '../../../ui/messages';
import { A } from '../../../app/state';
import type { SketchEditor } from '../sketch-editor';
import { dropClicks } from '../new-shape';
import { isTyped } from './segment';
import './box.css';

export interface ValueBox {
  labels: string[];
  /** Start values, in millimetres and degrees; one whose text is left as it is stays exactly that. */
  values?: number[];
  /** What the fields show instead of the start values. */
  texts?: (string | undefined)[];
  /** `texts` are what was typed, without ø and R: one that names a parameter can be kept. */
  onEnter(values: number[], texts: string[]): void;
  /** After each edit, and for a panel once at the start. */
  onInput?(values: number[], field?: number): void;
  /** The box goes, by whatever way; before `onEnter`. */
  onClose?(): void;
  /** In page pixels; else beside the pointer. */
  at?: { x: number; y: number } | null;
  /** Said once more behind the fields. */
  unit?: string;
  /** The lengths go across something round, as the width of a slot does. */
  round?: boolean;
  /** Its fields ride along with the shape being drawn. */
  live?: boolean;
  /** A press in the view commits it. */
  clickCommits?: boolean;
}

type BoxOwner = Pick<SketchEditor, 'making' | 'mouse' | 'undo' | 'redo' | 'render'>;

/** Pixels that a panel keeps from the edge of the view. */
const EDGE = 8;

let element: HTMLElement | null = null;

/** The box on show. */
let shown: {
  box: ValueBox;
  commit(): void;
  /** Marks what cannot be read, and answers the first of it. */
  check(): HTMLInputElement | undefined;
  /** Why the text of a field cannot be read. */
  problem(field: number): string | undefined;
  /** Somebody has typed into this field. */
  isGiven(field: number): boolean;
  /** The design's unit has changed from this one. */
  leaveUnit(unit: string): void;
  unit: string;
} | null = null;

/** The box is made on first use: nothing but this editor needs it. */
function boxElement(): HTMLElement {
  if (element?.isConnected) return element;
  element = document.createElement('div');
  element.hidden = true;
  element.id = 'inline';
  document.getElementById('view')!.append(element);
  return element;
}

export const inlineOpen = (): boolean => !!shown && !!element?.isConnected;
export const isLive = (): boolean => !!shown?.box.live;
export const boxFields = (): HTMLInputElement[] =>
  inlineOpen() ? [...element!.querySelectorAll('input')] : [];

// ---------- values

const KINDS: Record<string, NumberKind> = {
  Angle: { ...ANGLE, empty: 0 },
  Scale: { above: 0 },
  Rho: { least: 0.01, most: 0.99 },
  Count: { whole: true, least: 2 },
  'Count X': { whole: true, least: 1 },
  'Count Y': { whole: true, least: 1 },
};
const ROUND: Record<string, NumberKind['round']> = { Diameter: 'diameter', Radius: 'radius' };
const kindOf = (label: string, round?: boolean): NumberKind =>
  KINDS[label] ?? { ...LENGTH, empty: 0, round: ROUND[label] ?? (round ? 'diameter' : undefined) };
const caption = (label: string) => {
  const { unit } = kindOf(label);
  return unit === 'mm' ? A.units || 'mm' : unit;
};

/** A value as its field shows it. */
const showValue = (label: string, value: number, decimals: number): string =>
  kindOf(label).unit === 'mm' ? showLength(value, A.units, decimals) : showNumber(value, decimals);

/** The millimetres or degrees that a field holds; NaN when its text gives no number. */
export const readValue = (label: string, text: string, round?: boolean): number =>
  readTyped(text, kindOf(label, round)).value;

/** The typed texts as dimensions keep them. */
export const boxTexts = ({ labels, round }: ValueBox): string[] =>
  boxFields().map(({ value }, i) => {
    const kind = kindOf(labels[i], round);
    return readTyped(value, kind).problem ? value : keepTyped(value, kind);
  });

// ---------- opening and closing

export function showInline(s: BoxOwner, box: ValueBox): void {
  const { labels, values = [], texts = [], live = false, round } = box;
  hideInline(s);
  const startTexts = () =>
    labels.map((label, i) => {
      if (live) return '';
      const kept = texts[i];
      return kept === undefined ? showValue(label, values[i], 4) : showKept(kept, kindOf(label, round));
    });
  let start = startTexts();
  const asShown = (i: number) => !live && boxFields()[i].value === start[i];
  const read = () =>
    boxFields().map(({ value }, i) => (asShown(i) ? values[i] : readValue(labels[i], value, round)));
  const isGiven = (i: number) => (live ? !!s.making.typed[i] : !asShown(i));
  const problem = (i: number) => {
    // What a shape measures has a size.
    const own = kindOf(labels[i], round);
    const kind = live && !KINDS[labels[i]] ? { ...own, above: 0 } : own;
    // A read-out of the pointer is never wrong: a second click on the same point only draws nothing.
    return isGiven(i) ? readTyped(boxFields()[i].value, kind).problem : undefined;
  };
  const check = () => {
    const problems = boxFields().map((_, i) => problem(i));
    for (const [i, field] of boxFields().entries()) markField(field, problems[i]);
    return boxFields().find((_, i) => problems[i]);
  };
  const commit = () => {
    if (!boxReady()) return;
    const [given, typed] = [read(), boxTexts(box)];
    closeBox(); // what was typed for the shape stays until the shape is there
    box.onEnter(given, typed);
  };
  const fill = (texts: string[]) =>
    fillBox(box, texts, field => {
      box.onInput?.(read(), field);
      check();
    });
  const leaveUnit = (unit: string) => {
    const given = boxFields().map(({ value }, i) =>
      isGiven(i) && value ? spelledOut(value, kindOf(labels[i], round), { unit }) : undefined,
    );
    start = startTexts();
    fill(start.map((text, i) => given[i] ?? text));
  };
  fill(start);
  element!.onkeydown = event => onBoxKey(s, event, commit);
  shown = { box, commit, check, problem, isGiven, leaveUnit, unit: A.units };
  placeInline(s);
  const fields = boxFields();
  fields[0].focus({ preventScroll: true });
  if (live) return;
  startFresh(fields);
  box.onInput?.(read());
}

/** What stands in the fields goes on meaning the same when the design's unit changes. True when it has. */
export function changeUnit(): boolean {
  if (!inlineOpen() || shown!.unit === A.units) return false;
  const { unit, leaveUnit } = shown!;
  const { translate } = element!.style;
  shown!.unit = A.units;
  leaveUnit(unit);
  element!.style.translate = translate;
  return true;
}

/** Nothing is drawn in another size than the one that was typed: what cannot be read waits for its author. */
export function boxReady(): boolean {
  const wrong = inlineOpen() ? shown!.check() : undefined;
  wrong?.focus({ preventScroll: true });
  wrong?.select(); // what is typed next takes its place
  return !wrong;
}

/** Whether a press in the view was meant for the box, which then takes it. */
export function commitByPress(): boolean {
  if (!inlineOpen() || !shown!.box.clickCommits) return false;
  shown!.commit();
  return true;
}

/** The sketch is being finished: what was typed is taken, as by a click in the view, or named. */
export function takeTyped(): void {
  if (!inlineOpen()) return;
  const { box, commit, problem, isGiven } = shown!;
  const given = boxFields().flatMap(({ value }, i) => (value && isGiven(i) ? { i, value } : []));
  const wrong = given.find(({ i }) => problem(i));
  if (wrong)
    toast(`${box.labels[wrong.i]} “${wrong.value}” was left out of the sketch. ${problem(wrong.i)}`, 'err');
  else if (given.length) commit();
}

function fillBox({ labels, live, unit }: ValueBox, start: string[], onInput: (field: number) => void): void {
  const view = boxElement();
  const field = (label: string, i: number) => html`
    <label class=${live ? 'live' : 'field'}>
      <span class="cap">${label}</span>
      <span class=${live ? 'value' : 'well'}>
        <input autocomplete="off" spellcheck="false" placeholder=${label}
          .value=${start[i]}
          @input=${() => onInput(i)}
          @focus=${(event: Event) => (event.target as HTMLInputElement).select()}>
        <span class="unit">${caption(label)}</span>
      </span>
    </label>`;
  view.className = live ? 'livebox' : 'float inlinebox';
  render(html`${labels.map(field)}${unit ? html`<span class="unit">${unit}</span>` : nothing}`, view);
  view.hidden = false;
  view.style.translate = '';
}

function closeBox(): void {
  const box = shown?.box;
  shown = null;
  if (!box) return;
  element!.hidden = true;
  render(nothing, element!);
  box.onClose?.();
}

/** Takes the box away, and with it what was typed for the shape being drawn. */
export function hideInline(s: Pick<SketchEditor, 'making'>): void {
  closeBox();
  s.making.typed.length = 0;
}

/** The first key replaces the text, wherever the caret stands, unless the user went into it first. */
function startFresh(fields: HTMLInputElement[]): void {
  for (const field of fields) {
    let fresh = true;
    field.addEventListener('mousedown', () => (fresh = false));
    field.addEventListener('keydown', event => {
      if (fresh && isPrintable(event)) field.value = '';
      if (event.key !== 'Shift' && event.key !== 'Tab') fresh = false;
    });
  }
}

const isPrintable = ({ key, ctrlKey, metaKey }: KeyboardEvent) => key.length === 1 && !ctrlKey && !metaKey;

/** While the fields only read out what is drawn, Undo and Redo mean the sketch. */
function takesStep(s: BoxOwner, { key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
  if (!isLive() || isTyped(s) || !(ctrlKey || metaKey) || !/^[zy]$/i.test(key)) return false;
  if (shiftKey || /y/i.test(key)) s.redo();
  else s.undo();
  return true;
}

function onBoxKey(s: BoxOwner, event: KeyboardEvent, commit: () => void): void {
  // The window keeps its own keys, such as Ctrl+S; all others belong to the field.
  if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
  const fields = boxFields();
  const at = fields.indexOf(event.target as HTMLInputElement);
  if (event.key === 'Enter') commit();
  else if (takesStep(s, event)) event.stopPropagation();
  else if (event.key === 'Escape') cancel(s);
  else if (event.key === 'Tab') {
    const next = fields[(at + (event.shiftKey ? -1 : 1) + fields.length) % fields.length];
    next.focus({ preventScroll: true });
    next.select(); // also when it is the only field
  } else {
    // A read-out gives way to the first key.
    if (isLive() && isPrintable(event) && !s.making.typed[at]) fields[at].value = '';
    return;
  }
  event.preventDefault();
}

function cancel(s: BoxOwner): void {
  const live = isLive();
  hideInline(s);
  if (live) dropClicks(s);
  s.render();
}

/** Puts a panel where it was asked for, or beside the pointer; in the view, and not under the palette. */
function placeInline(s: Pick<SketchEditor, 'mouse'>): void {
  if (!inlineOpen() || isLive()) return;
  const view = document.getElementById('view')!.getBoundingClientRect();
  const beside = s.mouse
    ? { x: s.mouse.x + 16, y: s.mouse.y + 16 }
    : { x: view.left + 200, y: view.top + 200 };
  let { x, y } = shown!.box.at ?? beside;
  const { offsetWidth: w, offsetHeight: h } = element!;
  x = Math.min(x, view.right - w - EDGE);
  y = Math.min(y, view.bottom - h - EDGE);
  const palette = document.getElementById('palette')?.getBoundingClientRect();
  if (
    palette?.width &&
    x < palette.right &&
    x + w > palette.left &&
    y < palette.bottom &&
    y + h > palette.top
  )
    x = palette.left - w - EDGE;
  element!.style.translate = `${Math.max(x - view.left, EDGE)}px ${Math.max(y - view.top, EDGE)}px`;
}
