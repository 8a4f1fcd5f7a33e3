// What the writers of Structured Text and of rung text need to know of an instruction.
import { baseTag, type LadderDevice, parseRef, type RungCell, typeOf } from '../controls';

export const mnemonic = (e: LadderDevice): string => typeOf(e.type).mn ?? e.type.toUpperCase();

/** A fuse is drawn as a plain wire, but it too conducts while its tag (blown) is off. */
export const isInverted = ({ e, T }: RungCell): boolean => !!T.closed || e.type === 'fuse';

export const contactTag = ({ e, T }: RungCell): string => (T.timed ? `${baseTag(e.tag)}.DN` : e.tag);

/** Runs of what a name cannot hold become one "_". */
export const asName = (text: string): string => text.replace(/\W+/g, '_');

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
