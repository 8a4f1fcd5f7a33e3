// The cost estimate, and the shop rates behind it.
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { safeName } from '../../base/file-names';
import { type CostRow, costCSV, totalOf } from '../../engine/dfm/cost';
import { PROCESSES, type Process, type ShopRates, shopRates } from '../../engine/dfm/tables';
import { choice, field, typed } from '../../ui/form';
import { closeModal, modal, toast } from '../../ui/messages';
import { orSay } from '../document/say';
import { markChanged } from '../document/title';
import { writeFile } from '../document/write';
import { A } from '../state';
import { costRows } from './reports';
import { visibleBodies } from './shown';

const numberBox = (id: string, value: number, step: number, min = 0) =>
  html`<span class="well"><input id=${id} type="number" min=${min} step=${step} .value=${live(String(value))}></span>`;

function setRates(rates: ShopRates): void {
  A.costRates = rates;
  markChanged();
  showCost();
}

export function showCost(): void {
  const rates = shopRates(A.costRates);
  const qty = Math.max(1, rates.qty);
  const rows = costRows(visibleBodies(), A.costProcess, rates);
  const money = (amount: number) => rates.currency + amount.toFixed(2);
  const line = (label: string, amount: number, kind: string) =>
    html`<tr class=${kind}><td>${label}</td><td class="num">${money(amount)}</td></tr>`;
  const lines = rows.map(row => [
    line(`${row.body} (${row.material}, ${row.process})`, row.each, 'sum'),
    row.lines.map(([label, cost]) => line(label, cost, 'part')),
  ]);
  const chosen = (event: Event) => {
    A.costProcess = typed('costProcess') as Process;
    if ((event.target as Element).id !== 'costQty') showCost();
    else setRates({ ...rates, qty: Math.max(1, Math.round(Number(typed('costQty'))) || 1) });
  };
  const processes = Object.entries(PROCESSES).filter(([key]) => key !== 'molding');
  modal(
    'COST ESTIMATE',
    html`
      <div class="mbody scroll findings" @change=${chosen}>
        <div class="pairs">
          ${field('Made by', choice('costProcess', processes, A.costProcess))}
          ${field('Quantity', numberBox('costQty', qty, 1, 1))}
        </div>
        ${rows.length ? '' : html`<p>No bodies.</p>`}
        <table class="table costs">
          ${lines}${line('Each set', totalOf(rows), 'sum')}
          ${line(`${qty} ${qty === 1 ? 'set' : 'sets'}`, totalOf(rows) * qty, 'sum')}
        </table>
        <p class="dim">Ballpark from shop rates you can change (machine ${money(rates.machineHr)}/h, setup
          ${money(rates.setup)}, laser ${money(rates.laserPerM)}/m, printer ${money(rates.printerHr)}/h) and material
          prices per kg. Not a quote.</p>
      </div>
      <footer class="mfoot">
        <button class="btn" @click=${() => showRates(rates)}>Rates…</button>
        <button class="btn" @click=${() => exportCost(rows, qty)}>Export CSV</button>
        <button class="btn" @click=${closeModal}>Close</button>
      </footer>`,
  );
}

async function exportCost(rows: CostRow[], qty: number): Promise<void> {
  const filters = [{ name: 'CSV', extensions: ['csv'] }];
  const path = await orSay(writeFile(`${safeName(A.docName)} Cost.csv`, costCSV(rows, qty), filters));
  if (path) toast('Cost estimate exported');
}

const LABELS = {
  machineHr: 'Machine rate (per hour)',
  setup: 'Machining setup (each)',
  printerHr: 'Printer time (per hour)',
  printLabor: 'Print cleanup (each)',
  laserPerM: 'Laser cutting (per metre)',
  bend: 'Press brake bend (each)',
  smSetup: 'Sheet metal setup',
  cutEach: 'Saw cut (each)',
  weldPerM: 'Welding (per metre)',
  routePerM: 'Wire / conduit (per metre)',
  hardwareEach: 'Hardware (each)',
};

function showRates(rates: ShopRates): void {
  const keys = Object.keys(LABELS) as (keyof typeof LABELS)[];
  const materials = Object.keys(rates.material);
  const read = (names: string[], prefix: string) =>
    Object.fromEntries(names.map((name, i) => [name, Number(typed(prefix + i)) || 0]));
  const save = () => setRates({ ...rates, ...read(keys, 'rate'), material: read(materials, 'price') });
  modal(
    'SHOP RATES',
    html`
      <div class="mbody scroll findings rates">
        <div class="pairs">${keys.map((key, i) => field(LABELS[key], numberBox(`rate${i}`, rates[key], 0.01)))}</div>
        <h3>Material per kg</h3>
        <div class="pairs">
          ${materials.map((name, i) => field(name, numberBox(`price${i}`, rates.material[name], 0.01)))}
        </div>
      </div>
      <footer class="mfoot"><button class="btn primary" @click=${save}>Save</button></footer>`,
  );
}
