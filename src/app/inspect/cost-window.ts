// The cost estimate, and the shop rates behind it.
import { visibleBodies } from '../document/visible';
import { html } from 'lit-html';
import { safeName } from '../../base/file-names';
import { type CostRow, costCSV, totalOf } from '../../engine/dfm/cost';
import { PROCESSES, type Process, type ShopRates, shopRates } from '../../engine/dfm/tables';
import { CLOSE, choice, field, form, liveWindow } from '../../ui/form';
import { numberField, numberIn } from '../../ui/number-field';
import { orSay } from '../document/say';
import { markChanged } from '../document/title';
import { exportFile } from '../document/write';
import { A } from '../state';
import { costRows } from './reports';

const SETS = { whole: true, least: 1, zero: 1 };
const price = ({ currency }: ShopRates) => ({ unit: currency, least: 0, commas: 'thousands' }) as const;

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
  const choose = (process: string) => {
    A.costProcess = process as Process;
    showCost();
  };
  const processes = Object.entries(PROCESSES).filter(([key]) => key !== 'molding');
  liveWindow(
    'COST ESTIMATE',
    'findings',
    html`
        <div class="pairs">
          ${field('Made by', choice('costProcess', processes, A.costProcess, choose))}
          ${field(
            'Quantity',
            numberField('costQty', qty, SETS, typed => setRates({ ...rates, qty: typed })),
          )}
        </div>
        ${rows.length ? '' : html`<p>No bodies.</p>`}
        <table class="table costs">
          ${lines}${line('Each set', totalOf(rows), 'sum')}
          ${line(`${qty} ${qty === 1 ? 'set' : 'sets'}`, totalOf(rows) * qty, 'sum')}
        </table>
        <p class="dim">Ballpark from shop rates you can change (machine ${money(rates.machineHr)}/h, setup
          ${money(rates.setup)}, laser ${money(rates.laserPerM)}/m, printer ${money(rates.printerHr)}/h) and material
          prices per kg. Not a quote.</p>`,
    [
      ['Rates…', () => showRates(rates)],
      ['Export CSV', () => exportCost(rows, qty)],
      ['Close', CLOSE[1], true],
    ],
  );
}

const exportCost = (rows: CostRow[], qty: number) =>
  orSay(
    exportFile({
      name: `${safeName(A.docName)} Cost.csv`,
      data: costCSV(rows, qty),
      said: 'Cost estimate exported',
    }),
  );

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
  const amount = (id: string, value: number) => numberField(id, value, price(rates));
  const read = (names: string[], prefix: string) =>
    Object.fromEntries(names.map((name, i) => [name, numberIn(prefix + i)]));
  const save = () => {
    setRates({ ...rates, ...read(keys, 'rate'), material: read(materials, 'price') });
    return false; // the estimate has taken the place of this window
  };
  form(
    'SHOP RATES',
    html`
      <div class="pairs">${keys.map((key, i) => field(LABELS[key], amount(`rate${i}`, rates[key])))}</div>
      <h3>Material per kg</h3>
      <div class="pairs">${materials.map((name, i) => field(name, amount(`price${i}`, rates.material[name])))}</div>`,
    save,
    'Save',
    { style: 'scroll findings rates' },
  );
}
