// The face of a panelboard with its breakers, and the printed directory.
import { escapeMarkup } from '../../../base/escape';
import { type Cell, inTag, printPage, ruledTable } from '../paper';
import { BOLD, DASHED, END, MIDDLE, SANS, sizeWithin, text } from '../lettering';
import { circle, group, line, rect, stroked } from '../../../base/svg';
import { fmtVA, totals } from './loads';
import { circuitsOf, type Holder, occupancy, type Panel, phaseOfSlot, rowsOf, sysOf } from './model';

const PAPER = { ink: '#111', soft: '#888', fill: '#fff' };
const SCREEN = { ink: 'var(--text)', soft: 'var(--text-3)', fill: 'var(--panel)' };
type Inks = typeof PAPER;

const ROW = 22;
const topOf = (n: number) => 120 + ROW * (Math.ceil(n / 2) - 1);
const LEFT = { breaker: 204, number: 198, handle: 210, amps: 238, desc: 178, tie: 218, anchor: END };
const RIGHT = { breaker: 270, number: 322, handle: 294, amps: 282, desc: 342, tie: 302, anchor: {} };
const sideOf = (n: number) => (n % 2 ? LEFT : RIGHT);

function main(panel: Panel, { ink, soft, fill }: Inks): string[] {
  const { phases } = sysOf(panel);
  if (panel.main === 'mlo') {
    const lugs = phases.map((phase, i) => {
      const x = 260 + 34 * (i - (phases.length - 1) / 2);
      return circle(x, 84, 9, stroked(ink, 1.5)) + text(x, 88, phase, 10, ink, MIDDLE);
    });
    return [...lugs, text(260, 108, `MAIN LUGS ${panel.mainAmps} A`, 10, soft, MIDDLE)];
  }
  const poles = phases.length === 3 ? 3 : 2;
  const width = 22 * poles + 10;
  return [
    rect([260 - width / 2, 66, width, 30, 3], { fill: ink }),
    rect([266 - width / 2, 76, width - 12, 10], { fill }),
    text(260, 110, `MAIN ${panel.mainAmps} A ${poles}P`, 10, soft, MIDDLE),
  ];
}

function space(n: number, held: Holder | undefined, { ink, soft, fill }: Inks): string {
  const [at, y] = [sideOf(n), topOf(n)];
  const number = text(at.number, y + 14, n, 9, soft, at.anchor);
  if (!held) return number + rect([at.breaker, y + 2, 46, 18, 2], { ...stroked(soft), ...DASHED });
  const block =
    rect([at.breaker, y + 2, 46, 18, 2], { fill: ink }) + rect([at.handle, y + 7, 16, 8], { fill });
  if (held.start !== n) return number + block;
  const { amps, desc } = held.circuit;
  const words = desc.slice(0, 26) || '(no description)';
  return [
    number,
    block,
    text(at.amps, y + 14.5, amps, 8, fill, BOLD, MIDDLE),
    text(at.desc, y + 14, words, sizeWithin(152, words, 10.5), desc ? ink : soft, at.anchor),
  ].join('');
}

function tieBar({ start, circuit }: Holder): string {
  const [x, y] = [sideOf(start).tie, topOf(start) + 11];
  const look = { ...stroked('#d9a12b', 4), 'stroke-linecap': 'round' };
  return circuit.poles > 1 ? line(x, y, x, y + ROW * (circuit.poles - 1), look) : '';
}

export function boardSVG(panel: Panel, forPrint = false): string {
  const inks = forPrint ? PAPER : SCREEN;
  const rows = rowsOf(panel).length;
  const height = 120 + ROW * rows + 70;
  const held = occupancy(panel);
  const facts = [sysOf(panel).label, `${panel.busAmps} A bus`, `${panel.aic} AIC`];
  if (panel.fedFrom) facts.push(`fed from ${panel.fedFrom}`);
  const face = group(
    SANS,
    rect([20, 10, 480, height - 20, 10], stroked(inks.ink, 2, inks.fill)),
    text(260, 34, panel.name, sizeWithin(464, panel.name, 16, true), inks.ink, BOLD, MIDDLE),
    text(260, 52, facts.join(' · '), sizeWithin(464, facts.join(' · '), 11), inks.soft, MIDDLE),
    main(panel, inks),
    rect([254, 114, 12, ROW * rows + 6], { fill: inks.soft, opacity: 0.35 }),
    Array.from({ length: panel.spaces }, (_, i) => space(i + 1, held.get(i + 1), inks)),
    circuitsOf(panel).map(tieBar),
  );
  const size = forPrint ? `width="520" height="${height}"` : 'width="100%"';
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 520 ${height}" ${size}>${face}</svg>`;
}

function printedSide(panel: Panel, n: number, held?: Holder): Cell[] {
  const number = n > panel.spaces ? '' : n;
  if (held?.start !== n) return [number, held ? `↳ ${held.start}` : '', '', '', '', ''];
  const { desc, va, amps, poles, wire } = held.circuit;
  return [number, desc, va ? fmtVA(va) : '', amps, poles, wire];
}

const labelled = (pairs: [label: string, value: unknown][]) =>
  `<p class="facts">${pairs.map(([label, value]) => `<span>${inTag('b', `${label}:`)} ${escapeMarkup(value)}</span>`).join(' ')}</p>`;

const STYLE = `
  .facts span { display: inline-block; margin-right: 16px }
  .ruled td:is(:nth-child(2), :nth-child(12)) { width: 26% }
  .face { break-before: page; text-align: center }
  .face svg { max-height: 190mm }`;

/** So that 84 spaces and their totals stay on one page. */
const CLOSE_ROWS = 'table.ruled td { padding-block: 1px }';

export function scheduleHTML(panel: Panel, date: string): string {
  const [system, held, { perVA, amps, total, lineAmps }] = [sysOf(panel), occupancy(panel), totals(panel)];
  const heads = ['Ckt', 'Description', 'VA', 'A', 'P', 'Wire'];
  const rows = rowsOf(panel).map(n => [
    ...printedSide(panel, n, held.get(n)),
    { text: phaseOfSlot(panel, n), style: 'background:#eee;font-weight:700;text-align:center' },
    ...printedSide(panel, n + 1, held.get(n + 1)).reverse(),
  ]);
  const facts: [string, unknown][] = [
    ['System', system.label],
    [panel.main === 'mlo' ? 'Main lugs' : 'Main breaker', `${panel.mainAmps} A`],
    ['Bus', `${panel.busAmps} A`],
    ['Spaces', panel.spaces],
    ['AIC', panel.aic],
    ['Mounting', panel.mounting],
  ];
  if (panel.fedFrom) facts.push(['Fed from', panel.fedFrom]);
  if (panel.location) facts.push(['Location', panel.location]);
  const body = [
    inTag('h1', `${panel.name} — Panel Schedule`),
    labelled(facts),
    ruledTable([...heads, 'Ph', ...heads.toReversed()], rows),
    labelled([
      ...system.phases.map((p): [string, string] => [
        `Phase ${p}`,
        `${fmtVA(perVA[p])} VA (${amps[p].toFixed(1)} A)`,
      ]),
      ['Total connected', `${fmtVA(total)} VA`],
      ['Line current', `${lineAmps.toFixed(1)} A`],
    ]),
    inTag('p', `Connected load, no demand factors applied. Printed from Kelderon ${date}.`),
    `<div class="face">${boardSVG(panel, true)}</div>`,
  ];
  return printPage(
    `${panel.name} schedule`,
    'landscape',
    body.join(''),
    STYLE + (panel.spaces > 60 ? CLOSE_ROWS : ''),
  );
}
