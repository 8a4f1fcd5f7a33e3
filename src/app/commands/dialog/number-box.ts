// The text box of a number: reads while one types, steps with the arrow keys, and Enter is OK.
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { A } from '../../state';
import { fmtVal, liveExpr, problemOf, stepped, typedText, typeNumber, unitCaption, unitOf } from './numbers';
import { enterPressed } from '../hooks';
import type { Command, DialogField } from '../types';

export function numberBox(field: DialogField, cmd: Command) {
  const unit = unitOf(field, cmd);
  const typed = typedText(cmd, field);
  const box = (event: Event) => event.target as HTMLInputElement;

  const read = (text: string) => {
    const accepted = typeNumber(cmd, field.key, text);
    cmd.redraw();
    if (accepted) cmd.update();
  };
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Enter') {
      event.preventDefault();
      enterPressed(cmd);
    } else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      event.preventDefault();
      const text = stepped(box(event).value, field, cmd, event.key === 'ArrowUp' ? 1 : -1);
      if (text !== null) read(text);
    }
  };
  return html`
    <label class="well">
      <input inputmode="decimal" autocomplete="off" spellcheck="false"
        .value=${live(typed?.text ?? fmtVal(cmd.values[field.key], unit))}
        aria-invalid=${typed?.problem ? 'true' : nothing}
        title=${liveExpr(cmd, field) ?? nothing}
        @input=${(event: Event) => read(box(event).value)}
        @keydown=${onKey}
        @focus=${(event: Event) => enter(field, cmd, box(event))}
        @blur=${() => leave(field, cmd)}>
      <span class="unit">${unitCaption(unit)}</span>
    </label>`;
}

/** A value that follows parameters shows its expression while it is edited. */
function enter(field: DialogField, cmd: Command, input: HTMLInputElement): void {
  cmd.focusKey = field.key;
  const text = liveExpr(cmd, field);
  if (text !== undefined && !typedText(cmd, field)) {
    cmd.typed[field.key] = { text, at: cmd.values[field.key] };
    input.value = text;
    input.select();
  }
  cmd.redraw();
}

function leave(field: DialogField, cmd: Command): void {
  if (A.cmd !== cmd || problemOf(cmd, field.key)) return;
  delete cmd.typed[field.key];
  // A box also loses the focus when it is taken away, in the middle of a drawing.
  queueMicrotask(() => cmd.redraw());
}
