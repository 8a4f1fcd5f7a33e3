// The instruction boxes of the PLC look: a heading, operand rows with live values, and status marks.
import { line, rect, stroked } from '../../../base/svg';
import { clamp } from '../../../base/numbers';
import { presetOf } from '../ladder/instructions';
import { type Span, textWidth } from '../sheet-drawing';
import type { StateRecord } from '../tags/state';
import type { Operand } from '../types';
import { CW, TEXT_W, XR } from './grid';
import { PLC, type PlcCell, plcWire } from './plc-style';
import { BOLD, MONO, centredText, cut, leftText, rightText, within } from './lettering';
import { liveValue, recordOf } from './sim-view';

/** A plain row shows no live value. */
type OperandRow = [label: string, operand: Operand | undefined, plain?: boolean];

/**
 * `fill` and `bold` apply to the operand only; the label is set in ink and regular weight.
 */
type RowStyle = { size: number; fill: string; bold: boolean };

interface Box {
  title: string;
  rows: OperandRow[];
  /** Without it the box is as high as its rows. */
  height?: number;
  /** The status bits shown at its right; null leaves a place free. */
  marks?: (keyof StateRecord | null)[];
}

const { ink, soft, paper, blue, green } = PLC;

/**
 * Keyed by instruction type, because one kind of box serves several types. A type newly given a
 * timer or counter box needs an entry here.
 */
const TIMED_TITLES: Record<string, string> = {
  tcoil: 'Timer On Delay',
  tof: 'Timer Off Delay',
  rto: 'Retentive On',
  tp: 'Pulse Timer',
  fls: 'Flasher',
  ctu: 'Count Up',
  ctd: 'Count Down',
};

/**
 * Used only when a row is tight. Labels not listed just lose "Source ", so "Source A" becomes "A",
 * and the empty entry drops its label altogether.
 */
const SHORT_LABELS: Record<string, string> = {
  Timer: 'Tag',
  Counter: 'Tag',
  Control: 'Tag',
  Sequencer: 'Tag',
  Source: 'Src',
  Routine: '',
};

const isShift = (type: string) => type === 'bsl' || type === 'bsr';
const range = (from: Operand = '', to: Operand = '') => `${from}..${to}`;

/**
 * Builds a box from the type's own field list, for types that have no case in `boxOf`. Such a type
 * must have fields and a title.
 */
function genericBox({ e, T }: PlcCell): Box {
  // Free texts are left out, except the label.
  const fields = T.fields!.filter(([key, , what]) => what !== 'text' || key === 'label');
  const rows = fields.map(
    ([key, label, what]): OperandRow => [
      label,
      e[key],
      what === 'arr' || what === 'text' || what === 'count',
    ],
  );
  // Without a tag there is no record to take status bits from, so the box gets no marks. Otherwise
  // `hasTag` is either true or the caption of the tag row.
  if (!T.hasTag) return { title: T.title!, rows };
  return {
    title: T.title!,
    rows: [[T.hasTag === true ? 'Tag' : T.hasTag, e.tag, true], ...rows],
    marks: isShift(e.type) ? ['en', 'ul'] : ['dn', 'em'],
  };
}

// biome-ignore format: one box to a line
function boxOf(cell: PlcCell): Box {
  const { e, T, view } = cell;
  // A dash while stopped; 0 while running as long as the tag has no record yet.
  const position = view.st ? (recordOf(view, e)?.pos ?? 0) : '—';
  switch (T.box) {
    // `rows` stays empty because `timedRows` draws the three lines, so the height must be given:
    // the default would be 16.
    case 'timer': return { title: TIMED_TITLES[e.type], height: 38, rows: [], marks: ['en', e.type === 'tp' || e.type === 'fls' ? 'tt' : 'dn'] };
    case 'counter': return { title: TIMED_TITLES[e.type], height: 38, rows: [], marks: [e.type === 'ctu' ? 'cu' : 'cd', 'dn'] };
    case 'cmp': return { title: T.short, height: 32, rows: [['A', e.a], ['B', e.b]] };
    case 'lim': return { title: 'Limit Test', height: 38, rows: [['Low', e.low], ['Test', e.a], ['High', e.high]] };
    case 'math': return { title: T.short, height: 38, rows: [['Source A', e.a], ['Source B', e.b], ['Dest', e.dest]] };
    case 'mov': return { title: 'Move', height: 32, rows: [['Source', e.a], ['Dest', e.dest]] };
    case 'clr': return { title: 'Clear', height: 24, rows: [['Dest', e.dest]] };
    case 'scp': return { title: 'Scale', rows: [['Input', e.a], ['In', range(e.inMin, e.inMax), true], ['Out', range(e.outMin, e.outMax), true], ['Dest', e.dest]] };
    // The null keeps the upper place free, which puts the done mark 12 units lower, where timers
    // and counters have theirs.
    case 'seq': return { title: 'Sequencer', rows: [['Sequencer', e.tag, true], ['Steps', presetOf(e)], ['Position', position, true]], marks: [null, 'dn'] };
    case 'pid': return { title: 'PID', rows: [['PV', e.pv], ['SP', e.sp], ['CV', e.dest]] };
    case 'jsr': return { title: 'Subroutine', rows: [['Routine', e.routine || '?', true]] };
    default: return genericBox(cell);
  }
}

/** A label and its operand. A long operand gets a shorter label, and is never cut. */
function row(x1: number, x2: number, y: number, label: string, operand: Span[], style: RowStyle): string {
  const { size, fill, bold } = style;
  const wide = (text: string) => textWidth(text, { size });
  // The operand may shrink to about 70 % before the label is shortened. In 50 units, a label of 20
  // with an operand of 40 needs 20 + 2 + 28 = 50 and stays; an operand of 45 needs 53.5 and
  // shortens it.
  const tight = wide(label) + 2 + 0.7 * textWidth(operand, style) > x2 - x1;
  const caption = tight ? (SHORT_LABELS[label] ?? label.replace('Source ', '')) : label;
  // Measured with the label really used, so a shorter one gives its space to the operand.
  const room = x2 - x1 - wide(caption) - 2;
  return leftText(x1, y, caption, size, ink) + rightText(x2, y, operand, size, fill, within(room, { bold }));
}

function operandRows({ view }: PlcCell, rows: OperandRow[], x1: number, x2: number, top: number): string[] {
  return rows.map(([label, operand = '', plain], i) => {
    // The first row lies 19 units below the top, under the heading line at 11. Rounding to tenths
    // keeps floating-point tails out of the markup.
    const y = Math.round(10 * (top + 19 + 7.6 * i)) / 10;
    const value = plain ? null : liveValue(view, operand, 2);
    // The value is a second span of the same text, so it is fitted together with the operand.
    const spans = [String(operand), ...(value === null ? [] : [{ text: ` ${value}`, fill: green }])];
    return row(x1, x2, y, label, spans, { size: 6.2, fill: blue, bold: true });
  });
}

/**
 * The preset is shown stopped or running. The accumulator is 0 in ink without a record, and turns
 * green and bold with one.
 */
function timedRows({ e, T, view }: PlcCell, x1: number, x2: number, top: number): string[] {
  const record = recordOf(view, e);
  const at = (y: number, label: string, value: string | number, fill: string, bold: boolean) =>
    row(x1, x2, top + y, label, [String(value)], { size: 6.5, fill, bold });
  return [
    at(19, T.box === 'timer' ? 'Timer' : 'Counter', e.tag, blue, true),
    at(27, 'Preset', presetOf(e), ink, false),
    at(35.5, 'Accum', Math.round(record?.acc ?? 0), record ? green : ink, !!record),
  ];
}

/** The line under a box: a formula, or what a shift register or a queue holds. */
function contents({ e, view }: PlcCell): string {
  // A formula does not depend on a run, so it is returned before the check for one.
  if (e.type === 'cpt') return e.expr ?? '';
  const { st } = view;
  if (!st) return '';
  // Reads the first `n` elements, with 0 for a missing array or element. The count is truncated
  // and kept within 0 to 64: 3.7 gives 3 values and 100 gives 64.
  const values = (name: Operand | undefined, n: number) =>
    Array.from(
      { length: clamp(Math.trunc(n), 0, 64) },
      (_, i) => st.arrays.get(st.names.baseOf(name))?.[i] ?? 0,
    );
  // One digit for each place and no separators: values 1, 0 and 5 read "101".
  if (isShift(e.type))
    return values(e.dest, presetOf(e))
      .map(value => (value ? 1 : 0))
      .join('');
  // Loading fills the array named in `dest` and unloading empties the one in `a`, so the two boxes
  // look in different operands. The record's position tells how many elements are held.
  const loads = e.type === 'ffl' || e.type === 'lfl';
  if (!loads && e.type !== 'ffu' && e.type !== 'lfu') return '';
  return `[${values(loads ? e.dest : e.a, recordOf(view, e)?.pos ?? 0).join(', ')}]`;
}

/** A long line grows to the left, where the rail does not strike it through. */
function underBox(cell: PlcCell, right: number, y: number): string {
  const text = cut(contents(cell), 26);
  // Up to 58 units the text is centred on an output box. At 80 units half is 40, so it still ends
  // at the right edge and the excess goes left.
  const half = Math.max(29, textWidth(text, { size: 6.4, mono: true }) / 2);
  return centredText(right - half, y, text, 6.4, cell.e.type === 'cpt' ? ink : green, MONO);
}

function labelBox({ e, x0, cx, y, left, right }: PlcCell): string[] {
  return [
    plcWire(x0, cx - 20, y, left),
    plcWire(cx + 20, x0 + CW, y, right),
    rect([cx - 20, y - 10, 40, 20], stroked(ink, 1.2, paper)),
    centredText(cx, y - 2, 'LBL', 6, soft),
    centredText(cx, y + 7, e.label || '?', 8, blue, within(36, BOLD)),
  ];
}

function titledBox(cell: PlcCell): string[] {
  const { e, T, x0, cx, y, view, left, right } = cell;
  // The default height reads `rows`, which must therefore be unpacked before it. Three rows give
  // 16 + 22.8 = 38.8.
  const { title, rows, height = 16 + 7.6 * rows.length, marks = [] } = boxOf(cell);
  const timed = T.box === 'timer' || T.box === 'counter';
  // Timers and counters are not tinted by their truth; their marks and accumulator show the state.
  const lit = cell.lit && !timed;
  // An input box is centred in its cell. An output box begins one unit left of its cell, so its
  // left wire has no length and `plcWire` draws nothing, while space is left at the right for the
  // marks.
  const [x, top, width] = T.kind === 'in' ? [cx - 28, y - 14, 56] : [cx - 33, y - 12, 58];
  const [x1, x2, edge] = [x + 3, x + width - 3, lit ? green : ink];
  const record = recordOf(view, e);
  // In the last column the rail would strike the marks through.
  const marksAt = x0 + CW === XR ? XR + 2 : x2 + 6;
  // An empty place draws nothing but still counts in `i`, so the next mark keeps its height.
  const mark = (bit: keyof StateRecord | null, i: number) => {
    const bold = !!(bit && record?.[bit]);
    return bit
      ? leftText(marksAt, y - 3 + 12 * i, `-(${bit.toUpperCase()})`, 6.5, bold ? green : ink, { bold })
      : '';
  };
  // The wire leaving an input box is live only if the box itself is true, since a parallel branch
  // can power the right node alone. The frame comes after the wires and the texts after the frame,
  // so that its fill does not cover them.
  return [
    plcWire(x0, x, y, left),
    T.kind === 'in' ? plcWire(x + width, x0 + CW, y, lit && right) : plcWire(x + width, XR, y),
    rect([x, top, width, height], {
      ...stroked(edge, 1.2, lit ? green : paper),
      'fill-opacity': lit ? 0.16 : undefined,
    }),
    line(x, top + 11, x + width, top + 11, stroked(edge, 0.8)),
    leftText(x1, top + 8.5, T.mn!, 7.5, ink, BOLD),
    rightText(
      x2,
      top + 8.5,
      title,
      5.6,
      soft,
      within(x2 - x1 - 2 - textWidth(T.mn!, { size: 7.5, bold: true })),
    ),
    ...(timed ? timedRows(cell, x1, x2, top) : operandRows(cell, rows, x1, x2, top)),
    ...marks.map(mark),
    underBox(cell, x + width, top + height + 8),
  ];
}

export function plcBox(cell: PlcCell): string {
  const { e, T, cx, y } = cell;
  const shapes = T.box === 'lbl' ? labelBox(cell) : titledBox(cell);
  // The centre of an output box is cx - 33 + 29, hence the shift by 4.
  return (
    shapes.join('') +
    centredText(T.kind === 'in' ? cx : cx - 4, y - 18, cut(e.desc ?? '', 18), 7.5, soft, within(TEXT_W))
  );
}
