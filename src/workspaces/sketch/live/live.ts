// The fields that ride along with the shape being drawn. Until the user types into one, it shows what
// the pointer gives; a typed value holds until the shape is done or dropped.
import { A } from '../../../app/state';
import { showLength } from '../../../base/units';
import { place } from '../tools/clicks';
import type { Making, SketchEditor } from '../sketch-editor';
import { toPage } from '../snap/hits';
import { boxFields, boxTexts, changeUnit, hideInline, isLive, showInline, type ValueBox } from './box';
import { fieldPlaces } from './dims';
import { liveFields } from './fields';

type Drawing = Making & Pick<SketchEditor, 'mouse'>;

/** Opens the fields of the active tool when its shape has come that far. */
export function liveInputs(s: SketchEditor): void {
  const fields = liveFields(s);
  if (!fields || !globalThis.document) return;
  const box: ValueBox = {
    labels: fields.labels,
    live: true,
    round: fields.shape === 'beside',
    onEnter() {
      const { making } = s;
      place(s, s.cur ?? s.clicks[s.clicks.length - 1]);
      // A shape without size stays to be drawn.
      if (s.making === making) liveInputs(s);
    },
    onInput(values, field) {
      const text = boxTexts(box)[field!];
      s.making.typed[field!] = text.trim() ? { value: values[field!], text } : undefined;
      s.render();
      positionLive(s);
    },
  };
  showInline(s, box);
  updateLive(s);
}

/** Whether the chain goes on as a tangent arc. Where that ends gives its size, so no field asks for one. */
export function goOnAsArc(s: SketchEditor, on: boolean): void {
  s.arcMode = on;
  hideInline(s);
  liveInputs(s);
  s.featureOptions();
  s.render();
}

/** The values of the shape being drawn, typed or with the pointer where it is; null without fields. */
export function liveValues(s: Making): number[] | null {
  const values = isLive() && s.cur ? liveFields(s)?.read(s, s.cur.p) : null;
  return values?.map((value, i) => s.making.typed[i]?.value ?? value) ?? null;
}

/** Always with all its decimals, lest the text jump about while the pointer moves. */
function readOut(label: string, value: number): string {
  const steady = (v: number, decimals = 0) => v.toFixed(decimals);
  return label === 'Angle' ? steady(value, 1) : showLength(value, A.units, 3, steady);
}

/** Shows the values at the pointer in every field that nobody has typed into. */
export function updateLive(s: Drawing): void {
  const inputs = isLive() ? boxFields() : [];
  const fields = liveFields(s);
  if (!inputs.length || !fields) return;
  s.cur ??= { p: s.clicks[s.clicks.length - 1].p, kind: 'grid' };
  const values = liveValues(s)!;
  // A click into the view takes the focus away.
  if (document.activeElement === document.body) inputs[0].focus({ preventScroll: true });
  inputs.forEach((input, i) => {
    if (s.making.typed[i]) return;
    input.value = readOut(fields.labels[i], values[i]);
    if (input === document.activeElement) input.select();
  });
  positionLive(s);
}

/** Called in every frame in which something has changed. */
export function followUnit(s: Drawing): void {
  if (changeUnit()) updateLive(s);
}

/** A field under the pointer would hide what is being drawn, and one over another would hide its value. */
const CLEAR = 14;
const BELOW = 20;
const GAP = 4;
const WORDS = { w: 150, h: 20 };

/** Where the fields stand, by their middles, in page pixels. */
let taken: { x: number; y: number; w: number; h: number }[] = [];

function positionLive(s: Drawing): void {
  const inputs = boxFields();
  const { left, top, right, bottom } = document.getElementById('view')!.getBoundingClientRect();
  const page = toPage(s);
  taken = [];
  fieldPlaces(s, s.cur!.p).forEach((place, i) => {
    const field = inputs[i].closest<HTMLElement>('.live')!;
    const [w, h] = [field.offsetWidth, field.offsetHeight];
    const at = page(place);
    // What is typed is seen, also where the shape runs out of the view.
    const x = Math.max(left + w / 2, Math.min(at[0], right - w / 2));
    let y = Math.max(top + h / 2, Math.min(at[1], bottom - h / 2));
    if (s.mouse && Math.abs(s.mouse.x - x) < w / 2 + CLEAR && Math.abs(s.mouse.y - y) < h / 2 + CLEAR)
      y = s.mouse.y + BELOW + h / 2;
    for (const other of taken)
      if (Math.abs(other.x - x) < w + GAP && Math.abs(other.y - y) < h + GAP) y = other.y + h + GAP;
    taken.push({ x, y, w, h });
    field.style.left = `${x - left}px`;
    field.style.top = `${y - top}px`;
  });
}

/** The y at which a line of words that begins at (x, y) is clear of the fields. */
export function clearOfFields(x: number, y: number): number {
  if (!isLive()) return y;
  const lower = taken.toSorted((a, b) => a.y - b.y);
  for (const field of lower) {
    const beside = x > field.x + field.w / 2 || x + WORDS.w < field.x - field.w / 2;
    if (!beside && Math.abs(field.y - y) < (field.h + WORDS.h) / 2)
      y = field.y + (field.h + WORDS.h) / 2 + GAP;
  }
  return y;
}
