// What the writers of Structured Text and of rung text need to know of an instruction.
import {
  BOOL_MEMBERS,
  baseTag,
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
  const written = [output.tag, output.dest].map(text => parseRef(text)?.b);
  const read = [input.tag, input.a, input.b, input.low, input.high].map(parseRef);
  return read.some(ref => ref && (written.includes(ref.b) || written.includes(parseRef(ref.idx)?.b ?? '')));
}

export const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** The first line of a converted sheet. */
export const heading = (name: string, what: string): string =>
  `(* ${oneLine(name).replaceAll('*)', '* )')}: ${what}, written out as Structured Text *)`;
