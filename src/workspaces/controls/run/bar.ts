// The bar that floats over the sheet while the simulator runs.
import { html, nothing, render } from 'lit-html';
import { ui } from '../core';
import { toggleTrend } from './trend';

/**
 * The number is both what setSimSpeed receives and what the running speed is compared with to
 * light a button, so a speed set elsewhere to another value lights none.
 */
const SPEEDS = [
  ['1×', 1],
  ['¼×', 0.25],
  ['Slow', 0.05],
] as const;

/**
 * The bar is drawn again after the action, so that captions and lit buttons follow it. Without
 * `lit` the aria-pressed attribute is left out; false is written as "false", which marks a toggle
 * that is off.
 */
function button(caption: string, tip: string, act: () => void, lit?: boolean) {
  const click = () => {
    act();
    renderSimBar();
  };
  return html`<button title=${tip} aria-pressed=${lit ?? nothing} @click=${click}>${caption}</button>`;
}

export function renderSimBar(): void {
  const [panel, { sim }] = [ui.panel('ctSimBar'), ui];
  // The panel is hidden before the early return, so calling this after a run has ended puts the
  // bar away. Its old contents stay in it until the next run draws over them.
  panel.toggleAttribute('hidden', !sim);
  if (!sim) return;
  // Taken from the simulator at every drawing, since a reset or a step changes them. The time
  // st.ms is in milliseconds: 2340 shows as 2.3 s.
  const { paused, speed, st, why } = sim;
  // The bar lies over the sheet's own fault banner.
  const fault = st.fault && html` · <b role="alert" title=${st.fault}>FAULT: ${st.fault}</b>`;
  render(
    html`
      <span class="seg">
        ${button(paused ? '▶ Resume' : '❚❚ Pause', 'Pause or resume the PLC scan', () => ui.pauseSim(), paused)}
        ${button('Step 1 scan', 'Run exactly one scan, then pause', () => ui.stepSim())}
      </span>
      <span class="seg">
        ${SPEEDS.map(([caption, v]) => button(caption, 'Simulation speed', () => ui.setSimSpeed(v), v === speed))}
      </span>
      <span class="seg">
        ${button('∿ Trend', 'Show the trend chart', () => toggleTrend(), ui.trendOn)}
        ${button('Reset', 'Clear every tag, timer and counter', () => ui.resetSim())}
      </span>
      <span class="dim">scan ${st.scans} · ${(st.ms / 1000).toFixed(1)} s${why && html` · <b>paused: ${why}</b>`}${fault}</span>`,
    panel,
  );
}
