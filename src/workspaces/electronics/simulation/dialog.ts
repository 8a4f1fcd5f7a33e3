// The simulation window: the settings, which are stored with the design, and the last result, which is not.
import { html } from 'lit-html';
import { orSay } from '../../../app/document/say';
import { markChanged } from '../../../app/document/title';
import { exportFile } from '../../../app/document/write';
import { runJob } from '../../../app/jobs';
import { runCommand } from '../../../app/shell/run';
import { A } from '../../../app/state';
import type { StoredSimulation } from '../../../engine/elec/types';
import { elecSimCSV, probesOf } from '../../../engine/spice/readout';
import { settingsOf } from '../../../engine/spice/settings';
import { simulate } from '../../../engine/spice/simulate.job';
import type { CircuitSimResult } from '../../../engine/spice/types';
import { closeModal, modal, toast } from '../../../ui/messages';
import { fieldsReady } from '../../../ui/number-field';
import { simulationInput } from './circuit';
import { settingRows } from './fields';
import { drawPlot } from './plot';
import { plot, tables } from './results';
import './simulation.css';

/**
 * Adds the result to the type of the shared state. It is kept there and not in the design, so it
 * is not saved; null means that the notice is shown instead.
 */
declare module '../../../app/state' {
  interface AppState {
    elecSimResult: CircuitSimResult | null;
  }
}

/** What stands in place of a result. */
let notice = { text: '', kind: 'dim' };
let probes: string[] = [];
/**
 * Belongs to the latest run and stays set after it ends, when aborting it has no more effect.
 */
let running: AbortController | undefined;

const settings = () => settingsOf(A.elec.sim);
/**
 * Looks for the class that `draw` gives the window's body, so closing the window needs no flag of
 * its own.
 */
const isOpen = () => !!document.querySelector('.elec-sim');

function store(change: Partial<StoredSimulation>): void {
  A.elec.sim = { ...settings(), ...change };
  markChanged();
}

/**
 * Drops the result, because `draw` prefers one to the notice. The caller has to draw.
 */
function say(text: string, kind = 'dim'): void {
  A.elecSimResult = null;
  notice = { text, kind };
}

function startAfresh(): void {
  running?.abort();
  const isEmpty = !A.elec.sch.parts.length;
  say(isEmpty ? 'Draw a circuit on the schematic first.' : 'Press Run to work it out.');
  // Must come before `run`, which shows its outcome only in a window that is already open.
  draw();
  if (!isEmpty && settings().type === 'op') void run();
}

/**
 * Stores first, since what follows reads the settings back. A new type makes the old result
 * meaningless; a moved pot or switch recalculates an operating point at once; other changes keep
 * the last result until Run is pressed.
 */
function changeSetting(change: Partial<StoredSimulation>): void {
  store(change);
  if (change.type) startAfresh();
  else if ((change.pot || change.closed) && settings().type === 'op') void run();
  else draw();
}

/** Null when it was stopped. */
function runBeside(input: ReturnType<typeof simulationInput>, control: AbortController) {
  const slow = performance.now() + 700;
  const onProgress = (done: number) => {
    // Progress reports are also where a run notices that its window has gone.
    if (!isOpen()) return control.abort();
    // Until it has taken a while the last result stays, and the window keeps its size.
    if (A.elecSimResult && performance.now() < slow) return;
    say(`Working it out… ${Math.round(100 * done)} %`);
    draw();
  };
  // Shows 0 % at once when there is no earlier result to leave standing.
  onProgress(0);
  return runJob(simulate, input, { label: 'Simulating the circuit', signal: control.signal, onProgress });
}

async function run(): Promise<void> {
  running?.abort();
  // The local name matters after the wait: `running` may by then belong to a newer run, while
  // `control` is still this one's.
  const control = (running = new AbortController());
  try {
    // Inside the try because a circuit without ground or power throws, and the sentence is then
    // shown as the notice.
    const input = simulationInput();
    // The operating point is quick enough to follow a slider.
    const result = input.options.type === 'op' ? simulate(input) : await runBeside(input, control);
    // A run that was replaced or closed must not overwrite the newer state, nor draw.
    if (control.signal.aborted) return;
    if (result) {
      A.elecSimResult = result;
      probes = probesOf(result, settings().probes);
    } else say('Press Run to work it out.');
  } catch (error) {
    say((error as Error).message, 'failure');
  }
  // Drawing opens the window, so without this check a late result would bring back a closed one.
  if (isOpen()) draw();
}

const pressRun = () => fieldsReady(document.querySelector('.elec-sim')!) && run();

function chooseProbes(chosen: string[]): void {
  // Kept in the design for later runs and in `probes` for this drawing; the result itself needs no
  // new calculation.
  store({ probes: (probes = chosen) });
  draw();
}

function saveResults(): void {
  const [name, result] = ['simulation.csv', A.elecSimResult];
  if (!result) toast('Run the simulation first');
  else void orSay(exportFile({ name, data: elecSimCSV(result), said: `${name} saved` }));
}

function close(): void {
  // Stops the calculation first, so that its end finds the signal aborted and leaves the screen
  // alone.
  running?.abort();
  closeModal();
}

const shown = (result: CircuitSimResult) => html`
  ${result.warnings.map(warning => html`<p class="warning">⚠ ${warning}</p>`)}
  ${result.type === 'op' ? tables(result) : plot(result, probes, chooseProbes)}`;

/**
 * Builds the whole window from the stored settings and the result or notice, and serves both to
 * open and to refresh it.
 */
function draw(): void {
  const result = A.elecSimResult;
  modal(
    'CIRCUIT SIMULATION',
    html`
      <div class="mbody scroll elec-sim">
        ${settingRows(A.elec.sch, settings(), changeSetting)}
        <div class="result" aria-live="polite">${result ? shown(result) : html`<p class=${notice.kind}>${notice.text}</p>`}</div>
      </div>
      <footer class="mfoot">
        <button class="btn" @click=${saveResults}>Save Results</button>
        <button class="btn" @click=${() => runCommand('el_spice')}>SPICE Netlist</button>
        <span class="grow"></span>
        <button class="btn" @click=${close}>Close</button>
        <button class="btn primary" @click=${pressRun}>Run</button>
      </footer>`,
    // Enter in a field presses Run.
    'form',
  );
  // The canvas exists only once `modal` has rendered the template, so the curves are drawn last.
  // An operating point shows tables and has no canvas.
  if (result && result.type !== 'op') drawPlot(document.querySelector('.elec-sim canvas')!, result, probes);
}

export function elecSimulate(): void {
  closeModal();
  startAfresh();
}
