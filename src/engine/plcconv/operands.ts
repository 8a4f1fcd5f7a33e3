// What the writers of Structured Text and of rung text need to know of an instruction.
import {
  BOOL_MEMBERS,
  baseTag,
  type BoxKind,
  type ControlProject,
  dataOf,
  exprOf,
  isBitKind,
  isBitNumber,
  type LadderDevice,
  membersOf,
  opensWhenOperated,
  parseRef,
  type RungCell,
  tagList,
  typeOf,
} from '../controls';
import { isNumeric } from '../plcst';

export const mnemonic = (e: LadderDevice): string => typeOf(e.type).mn ?? e.type.toUpperCase();

/**
 * The fields that an instruction's operands are, in the order of rung text. "[0]" stands behind an array, and 0 is
 * what a timer or a queue holds at the start.
 */
const ORDERS = new Map(
  Object.entries({
    'lbl jmp': 'label',
    mcr: '',
    lim: 'low a high',
    clr: 'dest',
    cpt: 'dest expr',
    scp: 'a inMin inMax outMin outMax dest',
    'mov neg abs sqr bnot': 'a dest',
    'bsl bsr': 'dest[0] tag a preset',
    'ffl lfl': 'a dest[0] tag preset 0',
    'ffu lfu': 'a[0] dest tag preset 0',
    cop: 'a[0] dest[0] preset',
    fll: 'a dest[0] preset',
  }).flatMap(([types, fields]) => types.split(' ').map(type => [type, fields] as const)),
);
const BOX_ORDERS: Partial<Record<BoxKind, string>> = {
  cmp: 'a b',
  math: 'a b dest',
  timer: 'tag preset 0',
  counter: 'tag preset 0',
  seq: 'tag preset 0',
};

/** Undefined for what has its tag alone. */
export const operandOrder = (type: string): string[] | undefined =>
  (ORDERS.get(type) ?? BOX_ORDERS[typeOf(type).box!])?.split(' ').filter(Boolean);

export const isInverted = ({ e }: RungCell): boolean => opensWhenOperated(e);

export const contactTag = ({ e, T }: RungCell): string => (T.timed ? `${baseTag(e.tag)}.DN` : e.tag);

/** Runs of what a name cannot hold become one "_". */
export const asName = (text: string): string => text.replace(/\W+/g, '_');

/** The tags that an instruction names, as they were typed. */
export const namesIn = (e: LadderDevice): string[] =>
  [e.tag, e.a, e.b, e.low, e.high, e.dest].filter(
    (text): text is string => typeof text === 'string' && !isNumeric(text),
  );

/** A pushbutton may be called E-STOP or 1PB, and a coil TO; in a text these mean something else. */
export function isTextName(text: string): boolean {
  const parsed = exprOf(text);
  return parsed.ok && parsed.ast.k === 'ref' && !!parseRef(text);
}

/** Tells the references that hold a number: AND and NOT would work on their bits. */
export function numberTest(project: ControlProject): (tag: string) => boolean {
  const [kinds, data] = [new Map(tagList(project).map(tag => [tag.name, tag.kind])), dataOf(project)];
  return tag => {
    const ref = parseRef(tag);
    if (!ref || isBitNumber(ref.m)) return false;
    const kind = kinds.get(ref.b);
    if (ref.m === null) return !!kind && !isBitKind(kind);
    const member = membersOf(data, ref.b)?.find(({ n }) => n === ref.m);
    return member
      ? member.t !== 'BOOL'
      : !!kind && kind !== 'struct' && !BOOL_MEMBERS.has(ref.m.toLowerCase());
  };
}

/** Whether executing `output` can change what `input` reads. */
export function disturbs(output: LadderDevice, input: LadderDevice): boolean {
  if (output.type === 'jsr' || output.type === 'fbc') return true;
  const emptied = ['ffu', 'lfu'].includes(output.type) ? output.a : undefined;
  const written = [output.tag, output.dest, emptied].map(text => parseRef(text)?.b);
  const read = [input.tag, input.a, input.b, input.low, input.high].map(parseRef);
  return read.some(ref => ref && (written.includes(ref.b) || written.includes(parseRef(ref.idx)?.b ?? '')));
}

export const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** The first line of a converted sheet. */
export const heading = (name: string, what: string): string =>
  `(* ${oneLine(name).replaceAll('*)', '* )')}: ${what}, written out as Structured Text *)`;
