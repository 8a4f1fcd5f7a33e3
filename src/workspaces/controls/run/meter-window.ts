// The voltmeter's window: the reading, where the leads are, and how the practice stands.
import { html, nothing, render } from 'lit-html';
import { counted } from '../../../base/words';
import { isLadder, lineNo } from '../../../engine/controls';
import { isDirect } from '../../../engine/panel';
import { ui } from '../core';
import {
  bench,
  clearLeads,
  endTroubleshoot,
  LEADS,
  meterReading,
  startTroubleshoot,
  supplyVolts,
  type TroubleshootExercise,
  toggleGuessing,
  toggleMeter,
} from './meter';

/**
 * The action is called without arguments on purpose: startTroubleshoot takes a random function as
 * its first parameter and would otherwise receive the click event in its place.
 */
const button = (caption: string, act: () => void) =>
  html`<button class="btn" @click=${() => act()}>${caption}</button>`;

const help = (volts: number) => html`
  <p class="dim">Left rail is ${volts} V, right rail is neutral. Across a closed contact you read 0; across an open one with a load after it, ${volts}.</p>
  <footer>${button('Clear leads', clearLeads)}</footer>`;

/**
 * The first button turns guessing on and off, and its caption tells which state holds. "Show me"
 * marks the exercise done, after which the window shows the outcome instead.
 */
const searching = (ts: TroubleshootExercise) => html`
  <p>One thing in this circuit is broken. Work the buttons, measure, and find it.
    Measurements: <b>${ts.measures}</b> · wrong guesses: <b>${ts.wrong}</b></p>
  <footer>
    ${button(ts.guessing ? 'Now click the faulty device…' : 'I found it', () => toggleGuessing(ts))}
    ${button('Show me', () => endTroubleshoot(true))}${button('Clear leads', clearLeads)}
  </footer>`;

/**
 * The score appears only when the fault was found, not when it was shown. One wrong guess reads "1
 * wrong guess"; 0 and 2 take the plural.
 */
function outcome({ won, text, measures, wrong }: TroubleshootExercise) {
  const score = `${counted(measures, 'measurement')}, ${wrong} wrong guess${wrong === 1 ? '' : 'es'}.`;
  return html`
    <p><b>${won ? 'Found it.' : 'The fault was:'}</b> ${text} ${won ? score : ''}</p>
    <footer>${button('Another fault', startTroubleshoot)}</footer>`;
}

/**
 * Draws the window from `bench`, which it does not change. On a sheet that is not a ladder the
 * window is merely hidden, so leads and practice are not lost by looking at another sheet.
 */
export function renderMeter(): void {
  const [panel, { sheet }, { meter, ts }] = [ui.panel('ctMeter'), ui, bench];
  panel.toggleAttribute('hidden', !meter || !isLadder(sheet));
  if (!meter || !isLadder(sheet)) return;
  // This is null until both leads are placed and the simulator has a result, and dashes are shown
  // then. A reading of 0 is a real measurement and shows as 0, but unlit.
  const reading = meterReading(sheet);
  const leads = LEADS.map(({ lead, name, colour }) => {
    const point = meter[lead];
    // Boundaries count from 0 and are shown from 1, so boundary 0 reads as point 1.
    const where = point
      ? `line ${lineNo(sheet, point.r)}, point ${point.b + 1}`
      : `${name} lead: click a wire`;
    return html`<div class="lead"><i style="background:${colour}"></i>${where}</div>`;
  });
  // Without an exercise the lower part is the general help; with one it is the search, or the
  // outcome once `done` is set.
  render(
    html`
      <header>
        <b>${ts ? 'Troubleshooting practice' : 'Voltmeter'}</b>
        <button class="ibtn" title="Put the meter away" @click=${() => toggleMeter(false)}>✕</button>
      </header>
      <output class=${reading?.volts ? 'lit' : nothing}>${reading ? Math.round(reading.volts) : '– – –'} <small>V ${isDirect(ui.proj) ? 'DC' : 'AC'}</small></output>
      ${leads}
      ${reading?.short ? html`<p class="short">This rung has no load between the rails: a dead short.</p>` : nothing}
      ${!ts ? help(supplyVolts()) : ts.done ? outcome(ts) : searching(ts)}`,
    panel,
  );
}
