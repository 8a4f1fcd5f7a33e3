// The machine's own pushbuttons and selector switches, in a strip under its picture.
import { html, nothing } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import type { MachineSheet } from '../../../engine/controls';
import {
  isOperator,
  LAMP_COLORS,
  type MachinePartState,
  type MachineState,
  type OperatorPart,
  stateOf,
} from '../../../engine/machine';
import { toast } from '../../../ui/messages';
import { ui } from '../core';

/** By pointer id, or "key": a two-hand control takes two fingers, or the mouse and the space bar. */
const held = new Map<number | 'key', MachinePartState>();

function press(part: OperatorPart, s: MachinePartState | null, by: number | 'key'): void {
  if (!s) return void toast('Press Run first: the machine only works while the simulator runs');
  s.pressed = part.type === 'pb' || !s.pressed;
  if (part.type === 'pb') held.set(by, s);
  // A click may be over before the next tick.
  ui.tickNow();
}

function release(by: number | 'key'): void {
  const s = held.get(by);
  if (!s) return;
  held.delete(by);
  s.pressed = false;
  ui.touchSim();
}

export const releaseAll = (): void => [...held.keys()].forEach(release);

function button(part: OperatorPart, s: MachinePartState | null) {
  const down = (event: PointerEvent) => {
    if (event.button !== 0) return;
    // A button that the space bar holds keeps the focus.
    if (held.has('key')) event.preventDefault();
    (event.currentTarget as Element).setPointerCapture(event.pointerId);
    press(part, s, event.pointerId);
  };
  const up = (event: PointerEvent) => release(event.pointerId);
  const space = (event: KeyboardEvent) => {
    if (event.key !== ' ') return;
    event.preventDefault();
    event.stopPropagation();
    if (event.type === 'keyup') release('key');
    else if (!event.repeat) press(part, s, 'key');
  };
  const isButton = part.type === 'pb';
  const tagIsOn = !!s?.pressed !== !!part.inv;
  return html`
    <button
      class=${part.type}
      style=${styleMap(isButton ? { '--cap': LAMP_COLORS.get(part.color) ?? LAMP_COLORS.get('B') } : {})}
      title="Tag ${part.tag}: ${isButton ? 'on while you hold it' : 'click to flip'}"
      aria-pressed=${!!s?.pressed}
      @pointerdown=${down} @pointerup=${up} @pointercancel=${up} @lostpointercapture=${up}
      @keydown=${space} @keyup=${space} @blur=${() => release('key')}
    >
      <i></i><b>${part.text}</b><small>${part.tag}${isButton ? '' : ` · ${tagIsOn ? 'ON' : 'OFF'}`}</small>
    </button>`;
}

export function strip(sheet: MachineSheet, live: MachineState | null) {
  const buttons = sheet.parts.filter(isOperator).map(part => button(part, live && stateOf(live, part)));
  if (!buttons.length)
    return html`<p class="faint">This machine has no pushbuttons or switches. Add some in Parts & tags.</p>`;
  return html`${buttons}${live ? nothing : html`<p class="faint">Press Run to use the buttons</p>`}`;
}
