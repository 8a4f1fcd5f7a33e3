// The window of one step of a chart.
import { html } from 'lit-html';
import { listInWords } from '../../../base/words';
import { asWord, callWarnings, sheetsOf, sheetsUsing } from '../../../engine/controls';
import { readStep, stepName, transitionLines, treesOf } from '../../../engine/sfc';
import { textBox, typed } from '../../../ui/form';
import { closeModal, toast } from '../../../ui/messages';
import type { LogicHost } from './host';
import { codeBox, textDialog, verdict } from './parts';

const entry = (caption: string, note: string, control: unknown) =>
  html`<label class="entry"><span>${caption}<small class="dim">${note}</small></span>${control}</label>`;

export function sfEditStep(ui: LogicHost): void {
  // False when the sheet on show is not a chart, so both cases end in the same message.
  const step = ui.sheet.kind === 'sfc' && ui.sfc.selected();
  if (!step) {
    toast('Click a step first', 'err');
    return;
  }
  // The tag in the help text is worked out once, from the name at opening, and does not follow the
  // typing. A step without a name is shown as NAME.
  const [{ sheet }, tag] = [ui.sfc, asWord(stepName(step) || 'NAME')];
  // Reads the three fields into a new list of steps. The sheet keeps its own list until OK assigns
  // the new one, so Cancel has nothing to undo.
  const read = () => readStep(sheet, step.id, typed('sf-name'), typed('sf-action'), typed('sf-trans'));
  const ok = () => {
    const { steps, problem } = read();
    if (problem) return toast(`Fix this first: ${problem}`, 'err');
    // The old name, kept for the search after the change.
    const before = stepName(step);
    ui.snap();
    sheet.steps = steps;
    closeModal();
    ui.refresh();
    // Another chart may have a step of that name.
    const gone = sheetsOf(ui.proj, 'sfc').every(chart => !chart.steps.some(one => stepName(one) === before));
    // If FILL becomes DRAIN and no chart has a FILL any more, the sheets that still use FILL are
    // named. If the name was not changed, the step itself is found, `gone` is false and nothing is
    // searched.
    const places = gone ? sheetsUsing(ui.proj, before) : [];
    if (places.length)
      toast(`${before} is still asked for in ${listInWords(places)}: write the new name there`, 'err');
  };
  // The fields are bound to the step as it was opened, so that a redraw does not write over what
  // has been typed. Only the first warning of this step is kept, and a problem is shown in its
  // place.
  const draw = ({ steps, problem }: ReturnType<typeof readStep>) => {
    const edited = steps.find(({ id }) => id === step.id);
    const [warning] = edited ? callWarnings(treesOf(edited)) : [];
    const body = html`
      ${entry('Step name', '', textBox('sf-name', step.name))}
      ${entry('Action', 'Structured Text that runs\nevery scan while this step\nis active', codeBox('sf-action', step.action, 6))}
      ${entry('Transitions', 'one per line:\ncondition -> STEP\n(no arrow = next step)', codeBox('sf-trans', transitionLines(step), 4))}
      ${verdict(problem, '', warning?.msg)}
      <p class="dim">
        Every step is a tag: <b>${tag}.X</b> is on while it is active and <b>${tag}.T</b> is its time in
        milliseconds, so a condition like <b>${tag}.T >= 3000</b> waits three seconds. The first true transition wins.
      </p>`;
    textDialog('STEP', body, () => draw(read()), ok);
  };
  // The fields do not exist before the first draw, so this one reads the step's own values; later
  // ones go through `read`.
  draw(readStep(sheet, step.id, step.name, step.action, transitionLines(step)));
  setTimeout(() => document.querySelector<HTMLInputElement>('#sf-name')?.select(), 30);
}
