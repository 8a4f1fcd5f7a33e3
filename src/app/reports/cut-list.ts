// The window CUT LIST.
import { html } from 'lit-html';
import { csvText } from '../../base/csv';
import type { CutListRow } from '../../engine/weldments';
import { micon } from '../../ui/icon';
import { row, table } from '../../ui/table';
import { showReport } from './report';

/**
 * Shows the pieces to cut with a total length for each profile, and hands `showReport` the text
 * for the CSV. The window gives lengths in both units, so 254 becomes `254.0 mm (10.000")`, while
 * the CSV has the plain millimetres. Doubts and totals appear in the window only.
 */
const inBoth = (mm: number): string => `${mm.toFixed(1)} mm (${(mm / 25.4).toFixed(3)}")`;

const cutListCsv = (rows: CutListRow[]): string =>
  [
    'Profile,Qty,Length (mm),End Cuts,Members',
    ...rows.map(({ label, qty, length, ends, bodies }) =>
      csvText([[label, qty, length, ends, bodies.join(' ')]]),
    ),
  ].join('\n');

/** `doubts` are sentences about lengths that cannot be right. */
export function showCutList(pieces: CutListRow[], doubts: string[]): void {
  // Keyed by label, so pieces of one profile add up whatever their length: 2 of 500 mm and 1 of
  // 300 mm make 1300 mm. The totals keep the order in which the profiles first appear.
  const totals = new Map<string, number>();
  for (const { label, length, qty } of pieces) totals.set(label, (totals.get(label) ?? 0) + length * qty);
  const rows = [
    ...pieces.map(({ label, qty, length, ends, bodies }) =>
      row([label, qty, inBoth(length), ends, html`<span class="names">${bodies.join(', ')}</span>`]),
    ),
    ...[...totals].map(([label, length]) => row([`Total ${label}`, '', inBoth(length), '', ''], 'dim')),
  ];
  showReport({
    title: 'CUT LIST',
    tables: html`${doubts.map(text => html`<div class="message">${micon('warn', 14)}${text}</div>`)}${table(
      ['Profile', 'Qty', 'Length', 'End Cuts', 'Members'],
      rows,
      'No structural members yet — use Create › Structural Member.',
    )}`,
    csv: { suffix: 'Cut List', text: () => cutListCsv(pieces), saved: 'Cut list exported' },
  });
}
