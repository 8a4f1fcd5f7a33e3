// The ladder sheets as the circuit diagram of an easyE4: operands for tags, and rungs of four contact fields.
import {
  type ControlProject,
  devicesOf,
  isBox,
  isField,
  isSystem,
  type LadderDevice,
  type LadderSheet,
  type Link,
  ladders,
  lineNo,
  namesOf,
  PHYS_OUT,
  presetOf,
  type Rung,
  type RungCell,
  type TagNames,
  wiringOf,
} from '../controls';
import { isInverted, mnemonic } from './operands';

/** A tag whose range is used up has null. */
export interface EasyOperandMap {
  names: TagNames;
  map: Map<string, string | null>;
  warn: string[];
}
/** Not `ok`: to be reworked by hand. `extra` tells the settings of a timer or counter. */
export interface EasyField {
  txt: string;
  ok: boolean;
  extra?: string;
}
export interface EasyRow {
  cells: (EasyField | null)[];
  coil: EasyField | null;
}
export interface EasyRung {
  n: number;
  line: number;
  comment: string;
  grid: EasyRow[];
  links: Link[];
  flag: boolean;
  split: boolean;
  tooWide: boolean;
}
export interface EasyProgram {
  map: EasyOperandMap['map'];
  rungs: EasyRung[];
  notes: string[];
}

const RANGES = { I: 8, Q: 4, M: 512, T: 32, C: 32 };
const FIELDS = 4;
const TIMERS = new Map([
  ['tcoil', 'on-delay'],
  ['tof', 'off-delay'],
  ['rto', 'on-delay retentive'],
]);
const COUNTERS = new Map([
  ['ctu', 'count up'],
  ['ctd', 'count down'],
]);

/** Hands out the lowest operand of a range that nothing holds. */
function operands(held: Iterable<string | null>) {
  const taken = new Set([...held].map(operand => operand?.replace(/^([IQ])0+/, '$1')));
  const counts = { I: 0, Q: 0, M: 0, T: 0, C: 0 };
  return (range: keyof typeof RANGES): string | null => {
    while (++counts[range] <= RANGES[range]) {
      const operand = range + String(counts[range]).padStart(range === 'I' || range === 'Q' ? 1 : 2, '0');
      if (!taken.has(operand)) return operand;
    }
    return null;
  };
}

export function easyMap(project: ControlProject): EasyOperandMap {
  const devices = devicesOf(project)
    .map(({ e }) => e)
    .filter(e => e.tag);
  const { map, warn, names }: EasyOperandMap = { map: new Map(), warn: [], names: namesOf(project) };
  const isAddressed = (e: LadderDevice) =>
    isField(e.type) ? /^I\d+$/.test(e.addr ?? '') : PHYS_OUT.has(e.type) && /^Q\d+$/.test(e.addr ?? '');
  // Addresses first: the live link drives these operands, so no other tag may be given one of them.
  for (const e of devices.filter(isAddressed)) if (!map.has(e.tag)) map.set(e.tag, e.addr!);
  const next = operands(map.values());
  const give = (fits: (type: string) => boolean, range: keyof typeof RANGES, whenFull?: string) => {
    for (const e of devices) {
      const tag = range === 'M' ? names.baseOf(e.tag) : e.tag;
      if (!fits(e.type) || map.has(tag) || isSystem(tag)) continue;
      const operand = next(range);
      if (!operand && whenFull) warn.push(`${tag}: ${whenFull}`);
      map.set(tag, operand ?? (whenFull ? next('M') : null));
    }
  };
  give(isField, 'I', 'no free input (I1–I8), used a marker');
  give(type => PHYS_OUT.has(type), 'Q', 'more than 4 outputs, used a marker (add an expansion module)');
  give(type => TIMERS.has(type), 'T');
  give(type => COUNTERS.has(type), 'C');
  give(type => !isBox(type), 'M');
  return { map, warn, names };
}

function fieldOf(cell: RungCell, { map, names }: EasyOperandMap): EasyField {
  const { e, T } = cell;
  const { b: base, m: member = null } = names.refOf(e.tag) ?? { b: e.tag };
  const m = map.get(base) ?? base;
  const [timer, counter] = [TIMERS.get(e.type), COUNTERS.get(e.type)];
  if (timer)
    return { txt: `T ${m}`, ok: true, extra: `${m}: ${timer}, ${(presetOf(e) / 1000).toFixed(2)} s` };
  if (counter) return { txt: `C ${m}`, ok: true, extra: `${m}: ${counter}, preset ${presetOf(e)}` };
  if (T.box || e.type === 'mcr') return { txt: mnemonic(e), ok: false };
  if (e.type === 'ons') return { txt: `edge(${m})`, ok: false };
  // These would be entered as a plain contact or coil, and then do something else.
  const ok = !T.edge && !['tgl', 'srcoil', 'ss3'].includes(e.type);
  if (T.kind === 'out')
    return { txt: `${{ otl: 'S', otu: 'R', res: 'RE' }[e.type] ?? 'Ä'} ${m}`, ok: ok && !member };
  const not = isInverted(cell) ? '¬' : '';
  if (member && member !== 'DN') return { txt: `${not}${m}.${member}`, ok: false };
  return { txt: not + m + (member || T.timed ? 'Q1' : ''), ok };
}

const rowOf = (cells: (EasyField | null)[], coil: EasyField | null): EasyRow => ({
  cells: Array.from({ length: FIELDS }, (_, k) => cells[k] ?? null),
  coil,
});

export function toEasyE4(project: ControlProject): EasyProgram {
  const operandMap = easyMap(project);
  const { map, warn: notes } = operandMap;
  const next = operands(map.values());
  const rungs: EasyRung[] = [];
  const translate = (sheet: LadderSheet, { rows, cells, ins, outs }: Rung) => {
    const line = lineNo(sheet, rows[0]);
    const add = (more: Partial<EasyRung>) =>
      rungs.push({
        n: rungs.length + 1,
        line,
        comment: sheet.comments?.[rows[0]] ?? '',
        grid: [],
        links: [],
        flag: false,
        split: false,
        tooWide: false,
        ...more,
      });
    const field = (cell: RungCell | undefined) => (cell ? fieldOf(cell, operandMap) : null);
    const columns = [...new Set(ins.map(cell => cell.c))].sort((a, b) => a - b);
    if (columns.length <= FIELDS) {
      const grid = rows.map(r =>
        rowOf(
          columns.map(c => field(ins.find(cell => cell.r === r && cell.c === c))),
          field(outs.find(cell => cell.r === r)),
        ),
      );
      const links = sheet.links
        .filter(({ r }) => rows.includes(r) && rows.includes(r + 1))
        .map(({ r, b }) => ({ r: r - rows[0], b: columns.filter(c => c < b).length }));
      add({
        grid,
        links,
        flag: outs.length > 1 || cells.some(({ T }) => T.box && T.box !== 'timer' && T.box !== 'counter'),
      });
    } else if (rows.length > 1) {
      notes.push(
        `Line ${line}: rung is wider than 4 contacts and has branches — split it into simpler rungs before entering it`,
      );
      add({ flag: true, tooWide: true });
      return;
    } else {
      // Three contacts at a time; a marker carries the result so far into the next piece.
      let carried: EasyField[] = [];
      for (let at = 0; at < ins.length; at += 3) {
        const contacts = [...carried, ...ins.slice(at, at + 3).map(field)];
        const isLast = at + 3 >= ins.length;
        const marker = isLast ? null : next('M');
        carried = [{ txt: marker ?? 'M?', ok: !!marker }];
        const coil = isLast ? field(outs[0]) : { txt: `Ä ${carried[0].txt}`, ok: !!marker };
        add({ grid: [rowOf(contacts, coil)], split: true, ...(at && { comment: '' }) });
      }
    }
    notes.push(...outs.flatMap(out => fieldOf(out, operandMap).extra ?? []));
  };
  for (const sheet of ladders(project))
    for (const rung of wiringOf(sheet).rungs) if (rung.outs.length) translate(sheet, rung);
  return { map, rungs, notes: [...new Set(notes)] };
}
