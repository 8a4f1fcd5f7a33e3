// The box beside the active handle, in which its value is read and typed.
import { html, nothing, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { add, scale, type Vec2 } from '../../base/vec';
import { dialogPanel, renderDialog } from '../commands/dialog/dialog';
import { fmtVal, problemOf, typeNumber, unitCaption } from '../commands/dialog/numbers';
import { closeCommand, commitSoon } from '../commands/dialog/open';
import type { Command, ManipHandle } from '../commands/types';
import { handleFoot } from '../display/handles';
import { markField } from '../../ui/number-field';
import { pressedAt } from '../pointer/hooks';
import { A } from '../state';
import { freePlace } from './free-place';
import { manips, numberOf } from './shown';

/** From the foot of an arrow to the box beside its head. */
const REACH = 60;
/** Pixels that keep the box clear of the arrow's head. */
const HEAD = 16;

const unitOf = (handle: ManipHandle) => handle.unit || 'mm';
const active = (cmd: Command) => manips.find(handle => handle.key === cmd.focusKey) ?? manips[0];

let shown: { cmd: Command; handle: ManipHandle; text: string; unit: string; problem?: string } | null = null;

/** How far the box has gone out of the way of what may be picked. */
let aside: Vec2 = [0, 0];

export function placeBox(): void {
  const box = globalThis.document?.getElementById('manip');
  if (!box) return;
  const { cmd } = A;
  const handle = cmd && active(cmd);
  const [x, y, depth] = handle ? anchor(cmd, handle) : [0, 0, 1];
  box.hidden = !handle || depth >= 1;
  if (!handle) {
    shown = null;
    aside = [0, 0];
    render(nothing, box);
    return;
  }
  const room = box.parentElement!.getBoundingClientRect();
  draw(box, cmd, handle);
  const left = besideDialog(box, x, y);
  // On the side from which the arrow comes, the box stands above or below its head.
  const [footX, footY] = A.viewer.toScreen(handleFoot(handle, numberOf(cmd, handle.key)));
  const onArrow = (left > x ? footX - x : x - footX) > HEAD / 2;
  const top = !onArrow ? y - 14 : footY < y ? y + HEAD : y - HEAD - box.offsetHeight;
  if ((cmd.activeField || cmd.def.formSel) && !A.dragging && !box.contains(document.activeElement))
    aside = freePlace(wellAt(box, left, top), room, aside, [[x, y], [footX, footY]]); // biome-ignore format: a call
  box.style.left = `${Math.round(left + aside[0] - room.left)}px`;
  box.style.top = `${Math.round(top + aside[1] - room.top)}px`;
}

/** Where the well would be; the words above it let clicks through. */
function wellAt(box: HTMLElement, left: number, top: number): DOMRect {
  const well = box.querySelector<HTMLElement>('.well')!;
  return new DOMRect(left + well.offsetLeft, top + well.offsetTop, well.offsetWidth, well.offsetHeight);
}

/** Right of the handle, but left of it where the dialog would lie over the box. */
function besideDialog({ offsetWidth, offsetHeight }: HTMLElement, x: number, y: number): number {
  const dialog = dialogPanel()?.getBoundingClientRect();
  const free =
    !dialog?.width ||
    x + HEAD + offsetWidth < dialog.left ||
    x > dialog.right ||
    y + offsetHeight < dialog.top ||
    y - offsetHeight > dialog.bottom;
  return free ? x + HEAD : Math.min(x, dialog.left) - HEAD - offsetWidth;
}

function anchor(cmd: Command, handle: ManipHandle) {
  const foot = handleFoot(handle, numberOf(cmd, handle.key));
  return A.viewer.toScreen(add(foot, scale(handle.n, REACH * A.viewer.pixelSize())));
}

/** Only when something differs, since this is asked in every frame. What is being typed stays. */
function draw(box: HTMLElement, cmd: Command, handle: ManipHandle): void {
  const text = fmtVal(cmd.values[handle.key], unitOf(handle));
  const problem = problemOf(cmd, handle.key);
  const unit = unitCaption(unitOf(handle));
  const same = shown?.cmd === cmd && shown.handle.key === handle.key && shown.problem === problem;
  if (same && shown!.text === text && shown!.unit === unit && shown!.handle.tip === handle.tip) return;
  const input = box.querySelector('input');
  shown = { cmd, handle, text, unit, problem };
  render(keyed(cmd, keyed(handle.key, content(cmd, handle))), box);
  const now = box.querySelector('input')!;
  if (now !== input || (document.activeElement !== now && !problem)) now.value = text;
  markField(now, problem);
  if (now !== input) letThrough(now.closest<HTMLElement>('.well')!);
}

/** A box that comes up under the pointer leaves the second click of a double click to the view. */
function letThrough(well: HTMLElement): void {
  const { left, right, top, bottom } = well.getBoundingClientRect();
  const over = (x: number, y: number) => x >= left && x <= right && y >= top && y <= bottom;
  if (!over(...pressedAt)) return;
  well.style.pointerEvents = 'none';
  const moved = new AbortController();
  const { signal } = moved;
  const follow = ({ clientX, clientY }: PointerEvent) => {
    if (over(clientX, clientY)) return;
    well.style.pointerEvents = '';
    moved.abort();
  };
  addEventListener('pointermove', follow, { signal });
}

const content = (cmd: Command, handle: ManipHandle) => html`
  <p>${handle.tip}</p>
  <label class="well">
    <input inputmode="decimal" autocomplete="off" spellcheck="false" aria-label=${handle.tip ?? 'Value'}
      @focus=${(event: Event) => (event.target as HTMLInputElement).select()}
      @blur=${(event: Event) => leave(event.target as HTMLInputElement)}
      @input=${(event: Event) => type(cmd, handle, event.target as HTMLInputElement)}
      @keydown=${(event: KeyboardEvent) => onKey(cmd, handle, event)}>
    <span class="unit">${unitCaption(unitOf(handle))}</span>
  </label>`;

/** Takes over a text that gives a number; any other stays in the box, and OK waits for it. */
function type(cmd: Command, handle: ManipHandle, input: HTMLInputElement): boolean {
  const taken = typeNumber(cmd, handle.key, input.value, unitOf(handle));
  renderDialog();
  if (taken) cmd.update();
  return taken;
}

function leave(input: HTMLInputElement): void {
  if (shown && !shown.problem) input.value = shown.text;
}

function onKey(cmd: Command, handle: ManipHandle, event: KeyboardEvent): void {
  if (event.key !== 'Enter' && event.key !== 'Escape') return;
  event.preventDefault();
  event.stopPropagation();
  if (event.key === 'Escape') closeCommand(false);
  else if (type(cmd, handle, event.target as HTMLInputElement)) commitSoon(cmd);
}
