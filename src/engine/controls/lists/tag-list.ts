// The tag list. Nobody keeps it by hand: it is gathered from everything that names a tag.
import { fbdTags } from '../../fbd/check';
import { isNumeric, renamed, type Statement, tagsOf } from '../../plcst';
import { FIRED, sfcPseudo, stepName } from '../../sfc/chart';
import { dataOf, membersOf } from '../data/apply';
import type { DataDeclarations } from '../data/declarations';
import { ST_BLOCKS } from '../data/environment';
import { stProgram } from '../data/function-blocks';
import { exprOf } from '../ladder/execute';
import { isField, typeOf } from '../ladder/instructions';
import { devicesOf, type PlacedDevice, sheetsOf } from '../project';
import type { TagNames } from '../tags/names';
import { BOOL_MEMBERS, isBitNumber, isSystem } from '../tags/refs';
import { naturalOrder } from '../../../base/names';
import { entryOf } from '../tags/state';
import type { ControlProject, FbdSheet, Operand, SfcSheet, StSheet } from '../types';
import { inferBits, inferTexts } from './infer';
import { namesOf } from './names';
import { addressesOf } from './points';
import { machineTags, screenTags } from './screens';

/** Of two kinds met for one tag, the one of higher rank stays. */
const RANK = {
  bit: 1,
  number: 2,
  ons: 2,
  input: 3,
  array: 4,
  timer: 4,
  counter: 4,
  control: 4,
  text: 5,
  struct: 6,
};

export type TagKind = keyof typeof RANK;
export interface TagInfo {
  name: string;
  kind: TagKind;
  addr: string;
  /** Where nobody has described the tag, the name of a sheet that uses it. */
  desc?: string;
  /** The description alone. */
  given?: string;
  lines: number[];
}

export const isBitKind = (kind: TagKind): boolean => kind === 'bit' || kind === 'input' || kind === 'ons';
export const ascending = (lines: number[]): number[] => [...new Set(lines)].sort((a, b) => a - b);

interface SheetText {
  id: string;
  name: string;
  code: string;
}

const chartTexts = new WeakMap<SfcSheet, SheetText>();

/** A chart keeps one record for its text, because parses are cached by record. */
export function textOf(sheet: StSheet | SfcSheet): SheetText {
  if (sheet.kind === 'st') return sheet;
  const text = { id: sheet.id, name: sheet.name, code: sfcPseudo(sheet) };
  return Object.assign(
    entryOf(chartTexts as Map<SfcSheet, SheetText>, sheet, () => text),
    text,
  );
}

/** The trees of the text routines and charts that parse. */
export const textPrograms = (project: ControlProject): { name: string; ast: Statement[] }[] =>
  project.sheets.flatMap(sheet => {
    const program = sheet.kind === 'st' || sheet.kind === 'sfc' ? stProgram(textOf(sheet)) : null;
    return program?.ok && !program.fb ? [{ name: sheet.name, ast: program.ast }] : [];
  });

/** A sentence for each text sheet that does not parse, and so does not run. */
export const unreadTexts = (project: ControlProject): string[] =>
  sheetsOf(project, 'st').flatMap(sheet => {
    const program = stProgram(sheet);
    return program.ok ? [] : `${sheet.name} does not run: line ${program.line}: ${program.error}`;
  });

/** These widgets show a bit as well as a number, so they tell nothing of a tag that is known to be one. */
const SHOWING = ['trend', 'value', 'gauge', 'bar'];

const OWN_TAG: Record<string, TagKind> = { timer: 'timer', counter: 'counter', seq: 'counter', pid: 'bit' };

class Gatherer {
  tags = new Map<string, TagInfo>();

  constructor(
    private readonly data: DataDeclarations,
    private readonly names: TagNames,
  ) {}

  add(
    text: Operand | undefined,
    kind: TagKind,
    { desc, sheet, line }: { desc?: string; sheet?: string; line?: number },
  ): void {
    const ref = this.names.refOf(text);
    if (!ref || isSystem(ref.b)) return;
    if (ref.idx !== null) {
      kind = 'array';
      if (!isNumeric(ref.idx)) this.add(ref.idx, 'number', { line });
    } else if (isBitNumber(ref.m)) kind = 'number';
    else if (ref.m !== null)
      kind = membersOf(this.data, ref.b)
        ? 'struct'
        : kind === 'counter' || kind === 'control'
          ? kind
          : 'timer';
    const tag = entryOf(this.tags, ref.b, () => ({ name: ref.b, kind, addr: '', lines: [] }));
    if (RANK[kind] > RANK[tag.kind]) tag.kind = kind;
    if (desc) tag.given ??= desc;
    tag.desc ??= desc || sheet;
    if (line !== undefined) tag.lines.push(line);
  }

  knows(text: string | undefined): boolean {
    return this.tags.has(this.names.baseOf(text));
  }

  isBit(text: string): boolean {
    const tag = this.tags.get(this.names.baseOf(text));
    return !!tag && isBitKind(tag.kind);
  }

  private kindOf(text: string): TagKind | undefined {
    const ref = this.names.refOf(text);
    if (!ref || ref.idx !== null) return 'number';
    const kind = this.tags.get(ref.b)?.kind;
    if (ref.m === null) return kind && (isBitKind(kind) ? 'bit' : kind === 'text' ? kind : 'number');
    const type = membersOf(this.data, ref.b)?.find(({ n }) => n === ref.m)?.t;
    if (type === 'STRING') return 'text';
    return type === 'BOOL' || isBitNumber(ref.m) || BOOL_MEMBERS.has(ref.m.toLowerCase()) ? 'bit' : 'number';
  }

  diagrams(sheets: FbdSheet[]): void {
    const uses = sheets.flatMap(sheet => fbdTags(sheet).map(use => ({ ...use, sheet: sheet.name })));
    for (const { name, kind, sheet } of uses) if (kind) this.add(name, kind, { sheet });
    // What nothing tells of is what it gets from another tag, which may get that from a third.
    const copies = uses.filter(({ name, copies }) => copies && !this.knows(name));
    for (const _ of copies)
      for (const { name, copies: source, sheet } of copies) {
        const kind = this.knows(name) ? undefined : this.kindOf(source!);
        if (kind) this.add(name, kind, { sheet });
      }
    for (const { name, sheet } of uses) if (!this.knows(name)) this.add(name, 'bit', { sheet });
  }

  device({ e, line }: PlacedDevice): void {
    const { box, hasTag, fields = [] } = typeOf(e.type);
    const own = (kind: TagKind) => {
      this.add(e.tag, kind, { desc: e.desc, line });
      // A contact on C1.DN above the counter only guessed at a timer.
      const tag = box && kind !== 'bit' && this.tags.get(this.names.baseOf(e.tag));
      if (tag && tag.kind === 'timer') tag.kind = kind;
    };
    const numbers = (...operands: (Operand | undefined)[]) => {
      for (const operand of operands) this.add(operand, 'number', { line });
    };
    if (!box) {
      if (e.type !== 'mcr') own(isField(e.type) ? 'input' : e.type === 'ons' ? 'ons' : 'bit');
    } else if (OWN_TAG[box]) {
      own(OWN_TAG[box]);
      if (box === 'pid') numbers(e.pv, e.dest, e.sp);
    } else if (box === 'gen') {
      if (hasTag) own('control');
      for (const [key, , what] of fields) {
        if (what === 'arr') this.add(`${this.names.baseOf(e[key])}[0]`, 'array', { line });
        else if (what === 'bit') this.add(e[key], 'bit', { line });
        else if (what === 'num' || what === 'dest') numbers(e[key]);
      }
      const formula = e.type === 'cpt' ? exprOf(e.expr ?? '') : null;
      for (const use of formula?.ok ? tagsOf(formula.ast) : []) {
        if ('name' in use) numbers(use.name + (use.array ? '[0]' : '') + (use.mem ? `.${use.mem}` : ''));
      }
    } else if (box !== 'lbl') numbers(e.a, e.b, e.low, e.high, e.dest);
  }

  text(sheet: string, written: Statement[]): void {
    const ast = renamed(written, name => this.names.baseOf(name));
    const named = (fits: (kind: TagKind) => boolean) =>
      [...this.tags.values()].filter(tag => fits(tag.kind)).map(tag => tag.name);
    const [bits, texts] = [new Set(named(isBitKind)), new Set(named(kind => kind === 'text'))];
    inferBits(
      ast,
      this.data,
      bits,
      named(kind => !isBitKind(kind)),
    );
    inferTexts(ast, texts);
    for (const use of tagsOf(ast)) {
      if ('call' in use) {
        const kind = ST_BLOCKS.get(use.call);
        if (kind && use.first && !this.data.vars.get(use.call)?.fb) this.add(use.first, kind, { sheet });
      } else if (use.array) {
        if (use.mem === null || this.tags.has(use.name)) this.add(use.name, 'array', {});
      } else if (use.mem === null && use.name !== FIRED)
        this.add(use.name, texts.has(use.name) ? 'text' : bits.has(use.name) ? 'bit' : 'number', {});
    }
  }
}

export function tagList(project: ControlProject): TagInfo[] {
  const data = dataOf(project);
  const names = namesOf(project);
  const found = new Gatherer(data, names);
  for (const [name, { t }] of data.vars) {
    if (data.types.has(t)) found.add(name, 'struct', { desc: t });
    else found.add(name, t === 'STRING' ? 'text' : t === 'BOOL' ? 'bit' : 'number', {});
  }
  for (const device of devicesOf(project)) found.device(device);
  for (const chart of sheetsOf(project, 'sfc')) {
    for (const step of chart.steps) found.add(stepName(step), 'struct', { desc: `step of ${chart.name}` });
  }
  for (const { name, ast } of textPrograms(project)) found.text(name, ast);
  const addAll = <Sheet extends { name: string }>(
    sheets: Sheet[],
    usesOf: (sheet: Sheet) => { name: string; kind: TagKind }[],
  ) => {
    for (const sheet of sheets)
      for (const use of usesOf(sheet)) found.add(use.name, use.kind, { sheet: sheet.name });
  };
  const screensOf = (showing: boolean) =>
    sheetsOf(project, 'hmi').map(sheet => ({
      ...sheet,
      widgets: sheet.widgets.filter(({ type }) => SHOWING.includes(type) === showing),
    }));
  addAll(screensOf(false), screenTags);
  addAll(sheetsOf(project, 'machine'), machineTags);
  found.diagrams(sheetsOf(project, 'fbd'));
  addAll(screensOf(true), screen =>
    screenTags(screen).map(use => (found.isBit(use.name) ? { ...use, kind: 'bit' } : use)),
  );
  // The reset of a safety relay is pressed here where nothing else has that tag.
  for (const { e, line } of devicesOf(project))
    if (e.type === 'srcoil' && !found.knows(e.reset))
      found.add(e.reset, 'input', { desc: `resets ${e.tag}`, line });
  const addresses = addressesOf(project, tag => names.baseOf(tag));
  return [...found.tags.values()]
    .map(tag => ({
      ...tag,
      addr: addresses.get(tag.name) ?? project.addresses?.[tag.name] ?? '',
      lines: ascending(tag.lines),
    }))
    .sort((a, b) => naturalOrder(a.name, b.name));
}

export const declaredBits = (project: ControlProject): Set<string> =>
  new Set(
    tagList(project)
      .filter(tag => isBitKind(tag.kind))
      .map(tag => tag.name),
  );
