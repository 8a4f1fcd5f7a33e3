// The printable page from which an easyE4 program is entered: operands, notes, and a drawing of each rung.
import { escapeMarkup } from '../../base/escape';
import { naturalOrder } from '../../base/names';
import type { ControlProject } from '../controls';
import { label } from '../controls/sheet-drawing';
import { type EasyField, type EasyProgram, type EasyRung, toEasyE4 } from './easy';

const HINTS = [
  '¬ means a normally-closed (negated) contact. Ä is a contactor coil, S set, R reset, T a timer trigger, C a counter, RE reset.',
  "Enter each rung on the unit (OK → PROGRAM → circuit diagram) or in easySoft, then set each timer's mode and time in its function block.",
];

function fieldSVG({ txt, ok }: EasyField, x: number, y: number, isCoil: boolean): string {
  const w = isCoil ? 64 : 52;
  const box = `<rect x="${x - w / 2}" y="${y - 9}" width="${w}" height="18" rx="${isCoil ? 9 : 0}" fill="#fff" stroke="${ok ? '#000' : '#d97c22'}"/>`;
  return (
    box +
    label(x, y + 3.5, txt, {
      size: 10,
      bold: true,
      mono: true,
      anchor: 'middle',
      fill: ok || isCoil ? '#000' : '#b55d00',
    })
  );
}

export function easyRungSVG({ grid, links }: EasyRung): string {
  const height = 26 * Math.max(1, grid.length) + 16;
  const line = (path: string, width = 1) => `<path d="${path}" stroke="#000" stroke-width="${width}"/>`;
  const rows = grid.map(({ cells, coil }, i) => {
    const [y, used] = [14 + 26 * i, cells.findLastIndex(Boolean) + 1];
    const mine = links.filter(({ r }) => r === i || r === i - 1).map(({ b }) => b);
    // A branch is wired from its first link, not from the rail, and on to its last one.
    const first = cells.findIndex(Boolean);
    const from = !mine.length || (first >= 0 && first < Math.min(...mine)) ? 0 : Math.min(...mine);
    const wire = line(`M${30 + 66 * from} ${y}H${coil ? 304 : 30 + 66 * Math.max(used, ...mine)}`);
    return (
      wire +
      cells.map((cell, k) => (cell ? fieldSVG(cell, 63 + 66 * k, y, false) : '')).join('') +
      (coil ? fieldSVG(coil, 336, y, true) : '')
    );
  });
  const branches = links.map(({ r, b }) => line(`M${30 + 66 * b} ${14 + 26 * r}v26`));
  return `<svg xmlns="http://www.w3.org/2000/svg" width="390" height="${height}" viewBox="0 0 390 ${height}"><rect width="390" height="${height}" fill="#fff"/>${line(`M30 6V${height - 6}`, 1.5)}${branches.join('')}${rows.join('')}</svg>`;
}

function rungHTML(rung: EasyRung): string {
  const remark = (text: string) => text && `<div class="ezc">${escapeMarkup(text)}</div>`;
  const more =
    (rung.split ? ' (split to fit 4 contacts)' : '') +
    (rung.flag ? '<em> needs a function block or simplifying — see notes</em>' : '');
  const body = rung.tooWide ? remark('Too wide with branches — split this rung by hand.') : easyRungSVG(rung);
  return `<div class="ez"><div class="ezh"><b>Rung ${rung.n}</b> from line ${rung.line}${more}</div>${remark(rung.comment)}${body}</div>`;
}

export function easyHTML(project: ControlProject): { E: EasyProgram; html: string } {
  const E = toEasyE4(project);
  const operands = [...E.map]
    .sort((a, b) => naturalOrder(a[1] ?? '', b[1] ?? ''))
    .map(([tag, operand]) => `<tr><td><b>${operand ?? ''}</b></td><td>${escapeMarkup(tag)}</td></tr>`);
  const notes = [...(E.notes.length ? E.notes : ['Nothing to flag.']), ...HINTS].map(
    note => `<li>${escapeMarkup(note)}</li>`,
  );
  const left = `<h3>Operands</h3><table><tr><th>easyE4</th><th>Kelderon tag</th></tr>${operands.join('')}</table><h3>Notes</h3><ul>${notes.join('')}</ul>`;
  const right = `<h3>Circuit diagram</h3>${E.rungs.map(rungHTML).join('') || '<p>No rungs yet.</p>'}`;
  return {
    E,
    html: `<div class="ezwrap"><div class="ezcol">${left}</div><div class="ezcol wide">${right}</div></div>`,
  };
}
