// The schedule: the panel's particulars, and its circuits in two columns.
import { html, nothing } from 'lit-html';
import {
  type Holder,
  newCircuit,
  occupancy,
  type Panel,
  type PanelCircuit,
  type PanelCheck,
  phaseOfSlot,
  rowsOf,
  SPACES,
  SYSTEMS,
} from '../../engine/panel/board';
import { box, list, numberBox } from './boxes';
import { addCircuit, POLES, setPoles, setSpaces, slotMenu } from './circuits';
import { edit, printPanel } from './panels';

const counts = (numbers: number[]) => numbers.map((n): [number, string] => [n, String(n)]);
const captioned = (caption: string, control: unknown) =>
  html`<label><span>${caption}</span>${control}</label>`;

export function particulars(panel: Panel) {
  const words = (caption: string, key: 'name' | 'fedFrom' | 'location' | 'aic') =>
    captioned(
      caption,
      box(key, caption, panel[key], text => (panel[key] = text)),
    );
  const amps = (caption: string, key: 'mainAmps' | 'busAmps') =>
    captioned(
      caption,
      numberBox(key, caption, panel[key], 'A', value => (panel[key] = value)),
    );
  const chosen = (caption: string, key: 'system' | 'main' | 'mounting', options: [string, string][]) =>
    captioned(
      caption,
      list(caption, options, panel[key], value => edit(() => (panel[key] = value))),
    );
  return html`
    <section class="plate">
      <header>
        <h2>${panel.name}</h2><small class="faint grow">Panel schedule</small>
        ${POLES.map(poles => html`<button class="btn" @click=${() => addCircuit(poles)}>+ ${poles}-pole</button>`)}
        <button class="btn primary" @click=${printPanel}>Print</button>
      </header>
      <div class="particulars">
        ${words('Panel', 'name')}
        ${chosen(
          'System',
          'system',
          SYSTEMS.map(({ id, label }) => [id, label]),
        )}
        ${chosen('Main', 'main', [
          ['main', 'Main breaker'],
          ['mlo', 'Main lugs only'],
        ])}
        ${amps(panel.main === 'mlo' ? 'Lugs A' : 'Main A', 'mainAmps')}
        ${amps('Bus A', 'busAmps')}
        ${captioned('Spaces', list('Spaces', counts(SPACES), panel.spaces, setSpaces))}
        ${words('Fed from', 'fedFrom')}
        ${words('Location', 'location')}
        ${words('AIC', 'aic')}
        ${chosen('Mounting', 'mounting', [
          ['Surface', 'Surface'],
          ['Flush', 'Flush'],
          ['Outdoor', 'Outdoor (3R)'],
        ])}
      </div>
    </section>`;
}

/** The spaces that have been typed in since the last full drawing: their load shows even when it is 0. */
export const typedIn = new Set<number>();

function circuitCells(panel: Panel, n: number) {
  const circuit = panel.circuits[n];
  const store = (key: keyof PanelCircuit) => (value: string | number) => {
    typedIn.add(n);
    panel.circuits[n] ??= newCircuit();
    Object.assign(panel.circuits[n], { [key]: value });
  };
  const words = (key: 'desc' | 'wire', label: string) =>
    html`<td class=${key}>${box(`${n}:${key}`, `${label} of circuit ${n}`, circuit?.[key] ?? '', store(key))}</td>`;
  const figure = (key: 'va' | 'amps', label: string, unit: string, value: number | '' = '') =>
    html`<td class=${key}>${numberBox(`${n}:${key}`, `${label} of circuit ${n}`, value, unit, store(key))}</td>`;
  const poles =
    circuit && list(`Poles of circuit ${n}`, counts(POLES), circuit.poles, count => setPoles(n, count));
  return [
    words('desc', 'Description'),
    figure('va', 'VA', 'VA', circuit?.va || typedIn.has(n) ? circuit?.va : ''),
    figure('amps', 'Breaker', 'A', circuit?.amps),
    html`<td>${poles}</td>`,
    words('wire', 'Wire'),
  ];
}

/** From the outer edge to the middle. */
function side(panel: Panel, n: number, held: Holder | undefined, warned: boolean) {
  if (n > panel.spaces) return [html`<td colspan="6"></td>`];
  const menu = (event: MouseEvent) => slotMenu(n, event);
  const number = html`<td class="number" title="Right-click for options" aria-invalid=${warned || nothing}
    @click=${menu} @contextmenu=${menu}>${n}</td>`;
  if (!held || held.start === n) return [number, ...circuitCells(panel, n)];
  const words = `↳ circuit ${held.start} (${held.circuit.poles}-pole)`;
  return [number, html`<td colspan="5" class="held faint" @contextmenu=${menu}>${words}</td>`];
}

const COLUMNS = [
  ['Ckt', 30],
  ['Description', 0],
  ['VA', 58],
  ['Brkr A', 44],
  ['P', 42],
  ['Wire', 54],
] as const;
const HEADS = [...COLUMNS, ['Ph', 26], ...COLUMNS.toReversed()].map(
  ([name, width]) => html`<th style=${width ? `width:${width}px` : nothing}>${name}</th>`,
);

export function schedule(panel: Panel, findings: PanelCheck[]) {
  const held = occupancy(panel);
  const warned = new Set(findings.filter(({ level }) => level === 'warn').map(({ slot }) => slot));
  const cells = (n: number) => side(panel, n, held.get(n), warned.has(n));
  const row = (n: number) => {
    const phase = phaseOfSlot(panel, n);
    return html`<tr>${cells(n)}<td data-phase=${phase}>${phase}</td>${cells(n + 1).reverse()}</tr>`;
  };
  return html`
    <section class="plate">
      <table><thead><tr>${HEADS}</tr></thead><tbody>${rowsOf(panel).map(row)}</tbody></table>
      <p class="faint">
        Type in any row to add a circuit. Enter moves to the next box. Right-click a circuit number to move, clear or
        mark it spare. VA is the load on that circuit.
      </p>
    </section>`;
}
