// The panel that lies over a machine sheet: its name and buttons, the job, the picture and the strip.
import { html, nothing, render } from 'lit-html';
import { counted } from '../../../base/words';
import { type MachineSheet, unreadTexts } from '../../../engine/controls';
import { type MachineState, runningState, scoreOf } from '../../../engine/machine';
import { mcCheck, mcStars } from '../challenges/windows';
import { ui } from '../core';
import { mcFaults } from './faults';
import { mcExample, mcParts } from './machines';
import { strip } from './strip';
import { MachineView } from './view';

const OWN_JOB = 'A machine of your own: add parts in Parts & tags, then write the program that runs it.';

/**
 * Adds the field to the ControlsUI interface of the other module, so that this panel can keep its
 * view there without the core importing it.
 */
declare module '../core/ui' {
  interface ControlsUI {
    /** Made when the first machine is shown, and then kept: a page gets only so many WebGL contexts. */
    mach?: MachineView;
  }
}

/**
 * What is shown goes by rank: the prompt to run, then a fault of the simulation itself, then the
 * live notes. A simulation fault thus hides the count of broken parts.
 */
function liveLine(live: MachineState | null) {
  if (!live) return html`<span class="faint">Press Run to start the machine</span>`;
  // The assertion holds because renderMachine takes live from ui.sim, so a live state means that
  // there is a simulation.
  const { fault } = ui.sim!.st;
  if (fault) return html`<b class="faults" role="alert">FAULT: ${fault}</b>`;
  // Counts parts rather than kinds of fault, since a part state holds one fault at a time.
  const faults = [...live.parts.values()].filter(s => s.fault).length;
  const notes = [...(faults ? [`${counted(faults, 'fault')} on`] : []), ...ui.cached(unreadTexts)];
  return html`<span class="running">● LIVE</span> ${notes.length ? html`<span class="faults">${notes.join(' · ')}</span>` : nothing}`;
}

/**
 * Hands the clicked button to the command. mcFaults opens its menu under it; mcParts and mcExample
 * take no argument and ignore it. It is read from currentTarget during the event, because the
 * browser clears that afterwards.
 */
const action = (caption: string, tip: string, run: (button: HTMLElement) => unknown) =>
  html`<button class="btn" title=${tip} @click=${(event: Event) => run(event.currentTarget as HTMLElement)}>${caption}</button>`;

/**
 * The check is offered only for a machine made from a preset. The other buttons are there for a
 * blank machine too, where mcExample answers with a message.
 */
function header(sheet: MachineSheet, live: MachineState | null) {
  const score = scoreOf(ui.proj, sheet.preset);
  return html`
    <header>
      <h3>${sheet.name}${score ? html`  ${mcStars(score.stars, '☆')}` : nothing}</h3>
      <p class="grow">${liveLine(live)}</p>
      <div class="actions">
        ${sheet.preset ? action('Check my program', "Test your program against this machine's job and see which requirements it meets", mcCheck) : nothing}
        ${action('Example program', 'Add a Structured Text routine that runs this machine, to study or change', mcExample)}
        ${action('Parts & tags', 'The parts of this machine and the tags they use', mcParts)}
        ${action('Faults', 'Break something on purpose, for troubleshooting practice', mcFaults)}
        ${action('Reset view', 'Put the camera back', () => ui.mach?.fitCamera())}
      </div>
    </header>`;
}

/**
 * Safe to call for a sheet of any kind: one that is not a machine hides the panel and goes no
 * further.
 */
export function renderMachine(): void {
  const { sheet, sim } = ui;
  if (sheet.kind !== 'machine') {
    // Until a view has been made the panel has not been shown from here, so there is nothing to
    // hide. The view is kept for the next machine.
    if (ui.mach) ui.panel('ctMachine').hidden = true;
    return;
  }
  // Without a simulation live has no state, and the header, strip and view are all given that same
  // value.
  const [panel, live] = [ui.panel('ctMachine'), sim && runningState(sim.st, sheet)];
  // One view serves all machine sheets. Its area is an element of its own that lit-html places in
  // the template, so drawing the panel again does not rebuild the picture.
  const view = (ui.mach ??= new MachineView());
  panel.hidden = false;
  render(
    html`
      <section class="float" @contextmenu=${(event: Event) => event.preventDefault()}>
        ${header(sheet, live)}
        <p class="job scroll">${sheet.task ? html`<b>Your job:</b> ${sheet.task}` : OWN_JOB}</p>
        ${view.area}
        <footer>${strip(sheet, live)}</footer>
      </section>`,
    panel,
  );
  // Comes after render, so that the view's area is already in the panel when the machine is drawn.
  view.show(sheet, live);
}
