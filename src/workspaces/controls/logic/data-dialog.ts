// The window in which structures and variables are declared.
import { html } from 'lit-html';
import { counted } from '../../../base/words';
import { CT_DATA_START, fbDefs, parseData } from '../../../engine/controls';
import { typed } from '../../../ui/form';
import { closeModal, toast } from '../../../ui/messages';
import type { LogicHost } from './host';
import { codeBox, textDialog, verdict } from './parts';

const BOX = 'ct-data';

export function ctData(ui: LogicHost): void {
  // Text of nothing but spaces counts as none. The example is then the starting text, and OK
  // stores it like typed text if it is left as it is.
  const isNew = !ui.proj.dataText?.trim();
  const start = isNew ? CT_DATA_START : ui.proj.dataText!;
  // The project's function blocks go in too, so that a variable can have one as its type.
  const read = (text: string) => parseData(text, fbDefs(ui.proj));
  // Parses the box afresh, so what is checked is what gets stored. With a mistake it returns
  // before the undo step, and the window stays open.
  const ok = () => {
    const [first] = read(typed(BOX)).errors;
    if (first) return toast(`Fix line ${first.line} first: ${first.msg}`, 'err');
    ui.snap();
    ui.proj.dataText = typed(BOX);
    closeModal();
    ui.refresh();
  };
  // Runs at each change. The code box is given `start` again, not `text`: lit writes a bound value
  // only when it differs from the last one, so typing and caret are left alone. Three errors show
  // the first and "(and 2 more)".
  const draw = (text: string) => {
    const { errors, types, vars } = read(text);
    const more = errors.length > 1 ? ` (and ${errors.length - 1} more)` : '';
    const body = html`
      <p class="dim">
        Declare your own data types (structures) and variables here. Types: <b>BOOL</b> on/off, <b>INT</b> /
        <b>DINT</b> whole numbers, <b>REAL</b> numbers with decimals, <b>STRING</b> text, a TYPE of your own, or
        one of your function blocks. Use them anywhere a tag goes: <b>PUMP1.RUN</b> in a contact or coil,
        <b>PUMP1.SPEED</b> in a compare, <b>MESSAGE</b> on a screen's number display.
        ${isNew ? html`<b>An example is filled in to start you off</b>; change it or clear it.` : ''}
      </p>
      ${codeBox(BOX, start, 16)}
      ${verdict(errors[0] && `Line ${errors[0].line}: ${errors[0].msg}${more}`, ` ${counted(types.size, 'type')}, ${counted(vars.size, 'variable')}.`)}`;
    textDialog('DATA TYPES & VARIABLES', body, () => draw(typed(BOX)), ok);
  };
  draw(start);
  const box = document.getElementById(BOX) as HTMLTextAreaElement;
  // Added once, after the first draw has made the box. Shift+Tab is let through, so the keyboard
  // can still leave the box.
  box.addEventListener('keydown', event => {
    if (event.key !== 'Tab' || event.shiftKey) return;
    event.preventDefault();
    event.stopPropagation();
    box.setRangeText('  ', box.selectionStart, box.selectionEnd, 'end');
    // `setRangeText` fires no input event, so the check has to be started by hand.
    draw(box.value);
  });
  setTimeout(() => box.focus(), 30);
}
