// Structured Text sheets: an editor lies over the page that gets printed.
import { html, nothing, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { callWarnings, type StSheet, stProgram, textPrograms, unreadTexts } from '../../../engine/controls';
import { printedText, SHEET_W, stHeight } from '../../../engine/controls/drawing';
import { addSheetKind, on, ui } from '../core';
import './text.css';

const REMINDER = [
  'IF … THEN … ELSIF … ELSE … END_IF;',
  'CASE x OF 1: … ELSE … END_CASE;',
  'FOR i := 0 TO 9 DO … END_FOR;',
  'WHILE … DO … END_WHILE;',
  'Tag := expr;',
  'Data[i]',
  'TON(TR1, cond, ms) TOF RTO TP CTU(CT1, cond, preset) CTD RES(TR1) R_TRIG(Bit, cond)',
  'ABS SQRT MIN MAX LIMIT SIN COS …',
  'AND OR XOR NOT MOD',
  '(* comment *) // comment',
].join(' \u00a0 ');

/** The tree and the tag window follow the text once the typing has rested so long. */
const REST_MS = 400;

/** The sheet and the text that the area holds; a key may write to no other. */
let bound: { id: string; code: string } | null = null;
/** Goes up with each text that was not typed into the area. */
let edition = 0;
/** The undo step that the present stretch of typing took. */
let step: unknown = null;
let resting = 0;

function onInput({ target }: Event): void {
  const { sheet, history } = ui;
  if (sheet.kind !== 'st' || sheet.id !== bound?.id || sheet.code !== bound.code || ui.running) bound = null;
  else {
    if (step !== history.history.at(-1) || history.future.length) ui.snap();
    step = history.history.at(-1);
    sheet.code = bound.code = (target as HTMLTextAreaElement).value;
    ui.changed();
    clearTimeout(resting);
    resting = window.setTimeout(() => ui.shown && ui.refresh(), REST_MS);
  }
  renderST();
}

function onKey(event: KeyboardEvent): void {
  if (event.key !== 'Tab' || event.shiftKey || ui.running) return;
  event.preventDefault();
  // Unlike setting the value, this keeps the area's own undo.
  document.execCommand('insertText', false, '  ');
}

function onScroll({ target }: Event): void {
  const area = target as HTMLTextAreaElement;
  area.previousElementSibling!.scrollTop = area.scrollTop;
}

/** A mistake met while running goes before one in the text. */
function mistakeOf(sheet: StSheet): { line: number; error: string } | undefined {
  const program = stProgram(sheet);
  return ui.sim?.st.stErr.get(sheet.id) ?? (program.ok ? undefined : program);
}

/** What runs, but not as it reads. */
function warningOf(sheet: StSheet): string | undefined {
  const program = stProgram(sheet);
  const [first] = program.ok ? callWarnings(program.ast) : [];
  return first && `Line ${first.line}: ${first.msg}`;
}

function editor(sheet: StSheet) {
  const mistake = mistakeOf(sheet);
  const warning = mistake || ui.running ? undefined : warningOf(sheet);
  const numbers = sheet.code.split('\n').map((_, i) => i + 1);
  const sound = ui.running ? html`<b>● RUNNING (stop the simulator to edit)</b>` : 'No mistakes found';
  return html`
    <header>
      <b>${sheet.name}${sheet.routine ? '  (subroutine: runs only from a JSR)' : ''}</b>
      <span role="status" class=${mistake ? 'mistake' : warning ? 'caution' : nothing}>${mistake ? `Line ${mistake.line}: ${mistake.error}` : (warning ?? sound)}</span>
    </header>
    <div class="gutter">${numbers.map(n => html`<div class=${n === mistake?.line ? 'mistake' : nothing}>${n}</div>`)}</div>
    ${keyed(
      edition,
      html`<textarea wrap="off" spellcheck="false" aria-label="Program text" ?readonly=${ui.running}
      @input=${onInput} @keydown=${onKey} @scroll=${onScroll} @focus=${() => (step = null)}></textarea>`,
    )}
    <footer class="faint">${REMINDER}</footer>`;
}

function renderST(): void {
  const [panel, { sheet }] = [ui.panel('ctST'), ui];
  panel.hidden = sheet.kind !== 'st';
  if (sheet.kind !== 'st') return;
  const isTyped = sheet.id === bound?.id && sheet.code === bound.code;
  if (isTyped) return void render(editor(sheet), panel);
  const before = panel.querySelector('textarea');
  const [hadFocus, top] = [before === document.activeElement, before?.scrollTop ?? 0];
  // An area's own undo goes on after its text was replaced, and would mix the letters of both.
  edition++;
  render(editor(sheet), panel);
  const area = panel.querySelector('textarea')!;
  area.value = sheet.code;
  if (hadFocus) area.focus();
  area.scrollTo(0, sheet.id === bound?.id ? top : 0);
  bound = { id: sheet.id, code: sheet.code };
  step = null;
}

on.rendered.push(renderST);
on.problems.push(
  project => unreadTexts(project).map(msg => ({ msg })),
  project =>
    textPrograms(project).flatMap(({ name, ast }) =>
      callWarnings(ast).map(({ msg }) => ({ msg: `${name}: ${msg}` })),
    ),
);

addSheetKind('st', {
  icon: 'ct_newst',
  note: sheet => (stProgram(sheet).fb ? 'your own instruction' : `text${sheet.routine ? ' · sub' : ''}`),
  size: sheet => [SHEET_W, stHeight(sheet)],
  // The page would only peep out around the editor.
  svg: () => '',
  printed: sheet => printedText(ui.proj, sheet),
  hint: 'Structured Text routine: type your program. It runs once every scan, top to bottom, in sheet order with the ladders. Mistakes show at the top with their line.',
});
