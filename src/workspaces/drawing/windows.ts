// The small windows of a drawing: tolerance, feature control frame, weld symbol and table.
import { html } from 'lit-html';
import { GDT_FORM, GDT_SYMBOLS } from '../../engine/drawing/compose/signs';
import { FIT_CLASSES } from '../../engine/drawing/fits';
import { subtracted } from '../../engine/drawing/measure';
import type { ControlFrame, Tolerance, Weld } from '../../engine/drawing/types';
import { choice, field, form, tick, ticked, typed } from '../../ui/form';
import { toast } from '../../ui/messages';
import type { NumberKind } from '../../base/typed-number';
import { checkedField, numberField, numberIn, readTyped, shownNumber } from '../../ui/number-field';

type Options = [value: string, caption: string][];

const plain = (values: string[]): Options => values.map(value => [value, value || '—']);
const note = (text: string) => html`<p class="faint">${text}</p>`;

/** A form that is drawn again for each value of its choice `id`. */
function changingForm(
  title: string,
  id: string,
  value: string,
  rows: (value: string) => unknown,
  onOk: () => unknown,
): void {
  const changed = () => typed(id) !== value && changingForm(title, id, typed(id), rows, onOk);
  form(title, html`<div class="drawing-rows" @change=${changed}>${rows(value)}</div>`, onOk);
}

/** It keeps what was typed while it is not shown. */
const shownIf = (shown: boolean, row: unknown) =>
  html`<div class="drawing-rows" ?hidden=${!shown}>${row}</div>`;

const TOLERANCE_TYPES: Options = [
  ['none', 'None'],
  ['sym', 'Symmetric (±)'],
  ['dev', 'Deviation (+ / −)'],
  ['limits', 'Limits (max / min)'],
  ['basic', 'Basic (boxed, exact)'],
  ['fit', 'Fit (ISO 286)'],
];

/**
 * The lower limit, of which a tolerance keeps what is subtracted. Below the nominal size is where it is meant, with
 * or without its sign; a plus puts it above.
 */
const lowerText = (minus: number, kind: NumberKind) =>
  `${minus < 0 ? '+' : ''}${shownNumber(Math.abs(minus), kind)}`;
function lowerIn(text: string, kind: NumberKind): number {
  const { value } = readTyped(text, kind);
  return text.trim().startsWith('+') ? -value : Math.abs(value);
}

/** `unit` is that of the dimension. */
export function dimTolerance(
  old: Tolerance | null | undefined,
  unit: string,
  done: (tol: Tolerance | null) => void,
): void {
  const amount = { unit, fixed: true };
  const { type: first = 'none', fit = 'H7', prec = 2 } = old ?? {};
  const plus = old?.plus ?? 0.1;
  const minus = old?.minus == null ? 0.1 : subtracted(old);
  const lower = checkedField(
    { id: 'tolMinus', unit },
    lowerText(minus, amount),
    text => readTyped(text, amount).problem,
  );
  const rows = (type: string) => html`
    ${field('Type', choice('tolType', TOLERANCE_TYPES, first))}
    ${shownIf(['sym', 'dev', 'limits'].includes(type), field('Upper (+)', numberField('tolPlus', plus, amount)))}
    ${shownIf(['dev', 'limits'].includes(type), field('Lower (−)', lower))}
    ${shownIf(type === 'fit', field('Fit Class', choice('tolFit', plain(FIT_CLASSES), fit)))}
    ${field('Decimals', numberField('tolPrec', prec, { whole: true, least: 0, most: 4 }))}
    ${note('Fits: capital letters are holes (H7), small letters are shafts (g6). A common sliding fit is H7/g6, a press fit H7/p6.')}`;
  changingForm('DIMENSION TOLERANCE', 'tolType', first, rows, () => {
    const type = typed('tolType') as Tolerance['type'];
    const text = typed('tolMinus');
    const below = text === lowerText(minus, amount) ? minus : lowerIn(text, amount);
    // A type that does not show an amount leaves it as it was, whatever is in its box.
    const kept = (amount: number, before: number) => (Number.isFinite(amount) ? amount : before);
    const amounts = {
      plus: kept(numberIn('tolPlus'), plus),
      minus: kept(below, minus),
      fit: typed('tolFit'),
    };
    if (['dev', 'limits'].includes(type) && amounts.plus < -below) {
      toast('The upper limit lies below the lower one', 'err');
      return false;
    }
    done(type === 'none' ? null : { type, ...amounts, prec: numberIn('tolPrec') });
  });
}

const CONDITIONS: Options = [['', 'RFS'], ...plain(['Ⓜ', 'Ⓛ'])];
const RANKS = ['Primary', 'Secondary', 'Tertiary'];

export function fcfDialog(datums: string[], unit: string, done: (frame: ControlFrame) => void): void {
  const letters = plain([...new Set(['', ...datums, ...'ABC'])]);
  const signs: Options = GDT_SYMBOLS.map(([sign, name]) => [sign, `${sign}  ${name}`]);
  const line = (label: string, ...controls: unknown[]) =>
    html`<div class="field"><span>${label}</span><span class="drawing-controls">${controls}</span></div>`;
  const datumRows = RANKS.map((rank, i) =>
    line(`${rank} datum`, choice(`fcf${rank}`, letters, 'ABC'[i]), choice(`fcf${rank}At`, CONDITIONS)),
  );
  const rows = (sign: string) => html`
    ${field('Characteristic', choice('fcfSym', signs, '⌖'))}
    ${line('Tolerance', html`<label>${tick('fcfZone', true)}⌀ zone</label>`, numberField('fcfTol', 0.1, { unit, fixed: true, above: 0 }), choice('fcfTolAt', CONDITIONS, 'Ⓜ'))}
    ${shownIf(!GDT_FORM.has(sign), datumRows)}
    ${note('Ⓜ = at maximum material condition, Ⓛ = least material condition. Flatness, straightness, circularity and cylindricity have no datums.')}`;
  changingForm('FEATURE CONTROL FRAME', 'fcfSym', '⌖', rows, () => {
    const sym = typed('fcfSym');
    const chosen = GDT_FORM.has(sym) ? [] : RANKS.filter(rank => typed(`fcf${rank}`));
    done({
      kind: 'fcf',
      sym,
      tol: `${ticked('fcfZone') ? '⌀' : ''}${numberIn('fcfTol')} ${typed('fcfTolAt')}`.trim(),
      datums: chosen.map(rank => `${typed(`fcf${rank}`)} ${typed(`fcf${rank}At`)}`.trim()),
    });
  });
}

const WELD_TYPES: Options = [
  ['fillet', 'Fillet'],
  ['vgroove', 'V-groove'],
  ['bevel', 'Bevel groove'],
  ['square', 'Square groove'],
  ['plug', 'Plug / slot'],
  ['spot', 'Spot'],
];
const WELD_SIDES: Options = [
  ['arrow', 'Arrow side (below the line)'],
  ['other', 'Other side (above)'],
  ['both', 'Both sides'],
];

export function dwgWeld(old: Weld, done: (weld: Weld) => void): void {
  const box = (id: string, value = '', example = '') =>
    html`<span class="well"><input id=${id} .value=${value} placeholder=${example} spellcheck="false" autocomplete="off"></span>`;
  const rows = [
    field('Weld', choice('weldType', WELD_TYPES, old.wtype)),
    field('Side', choice('weldSide', WELD_SIDES, old.side)),
    field('Size', box('weldSize', old.size)),
    field('Length / pitch', box('weldLength', old.length, 'e.g. 50-150')),
    field('Weld all around', tick('weldAround', old.allAround)),
    field('Field weld', tick('weldField', old.field)),
    field('Tail note', box('weldTail', old.tail, 'process, e.g. GMAW')),
    note('Then click the joint on a view, and click again where the symbol goes.'),
  ];
  const place = () => {
    const [wtype, side, size, length, tail] = ['Type', 'Side', 'Size', 'Length', 'Tail'].map(id =>
      typed(`weld${id}`).trim(),
    );
    done({
      kind: 'weld',
      wtype,
      side,
      size,
      length,
      tail,
      allAround: ticked('weldAround'),
      field: ticked('weldField'),
    });
  };
  form('WELD SYMBOL', rows, place, 'Place');
}

export function dwgTable(done: (cells: string[][]) => void): void {
  const place = () => {
    const lines = typed('tableRows')
      .split(/\r?\n/)
      .filter(line => line.trim());
    if (lines.length) done(lines.map(line => line.split(/[\t,]/).map(cell => cell.trim())));
    else toast('Type at least one row', 'err');
    return lines.length > 0;
  };
  const rows = html`
    ${note('One row per line; separate the columns with commas or tabs. The first line is the header.')}
    <textarea id="tableRows" class="drawing-table" rows="8" spellcheck="false"
      .value=${`Rev,Date,Description\nA,${new Date().toLocaleDateString()},First issue`}></textarea>`;
  form('TABLE', rows, place, 'Place');
}
