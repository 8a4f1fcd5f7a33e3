// The card beside the schedule: the load on each phase, and the findings of the checks.
import { html, nothing } from 'lit-html';
import { openTab } from '../../app/shell/toolbar/toolbar';
import {
  fmtVA,
  occupancy,
  type Panel,
  type PanelCheck,
  ratingLimit,
  sysOf,
  totals,
} from '../../engine/panel/board';
import { focusCircuit, slotMenu } from './circuits';

function phaseBar(phase: string, va: number, amps: number, limit: number) {
  const percent = (amps / limit) * 100;
  const level = percent > 100 ? 'over' : percent > 80 ? 'high' : nothing;
  return html`
    <b data-phase=${phase}>${phase}</b>
    <span class="gauge"><i data-level=${level} style=${`width:${Math.min(100, Math.max(0, percent))}%`}></i></span>
    <span>${fmtVA(va)} VA · ${amps.toFixed(1)} A</span>`;
}

function finding({ slot, level, msg }: PanelCheck) {
  const words = `${level === 'warn' ? '⚠' : 'ℹ'} ${msg}`;
  if (!slot) return html`<p class=${`finding ${level}`}>${words}</p>`;
  const show = () => {
    openTab('panel', 'SCHEDULE');
    focusCircuit(slot);
  };
  return html`<button class=${`finding ${level}`} @click=${show}
    @contextmenu=${(event: MouseEvent) => slotMenu(slot, event)}>${words}</button>`;
}

export function summary(panel: Panel, findings: PanelCheck[]) {
  const [{ phases }, { perVA, amps, total, lineAmps, imbalance }] = [sysOf(panel), totals(panel)];
  const fact = (name: string, value: string) => html`<dt>${name}</dt><dd>${value}</dd>`;
  const free = panel.spaces - occupancy(panel).size;
  return html`
    <aside class="plate">
      <h3 class="caps">LOAD SUMMARY</h3>
      <div class="phases">${phases.map(phase => phaseBar(phase, perVA[phase], amps[phase], ratingLimit(panel)))}</div>
      <dl>
        ${fact('Connected load', `${fmtVA(total)} VA`)}
        ${fact('Line current', `${lineAmps.toFixed(1)} A`)}
        ${phases.length > 1 ? fact('Phase imbalance', `${Math.round(imbalance)} %`) : nothing}
        ${fact(panel.main === 'mlo' ? 'Lugs / bus' : 'Main / bus', `${panel.mainAmps || '—'} A / ${panel.busAmps || '—'} A`)}
        ${fact('Circuits', `${Object.keys(panel.circuits).length} · ${free} spaces free`)}
      </dl>
      <h3 class="caps">CHECKS</h3>
      <div>${findings.length ? findings.map(finding) : html`<p class="finding sound">✓ Nothing to flag</p>`}</div>
      <p class="faint">
        Connected load only, no demand factors. Wire checks use copper at 75 °C. Always confirm sizes with the NEC and
        your inspector.
      </p>
    </aside>`;
}
