// The text by which every language and screen names a value: NAME, NAME[index], NAME.MEMBER, or both.
import { remembering } from '../../plcst';

export interface TagRef {
  readonly b: string;
  readonly idx: string | null;
  readonly m: string | null;
}

const REFERENCE = /^([A-Za-z_][\w:]*)(?:\[([^\]]+)\])?(?:\.(\w+))?$/;

// A scan reads the same few thousand texts twenty times a second.
const parsed = remembering((text): TagRef | null => {
  const found = REFERENCE.exec(text.trim());
  return found && { b: found[1], idx: found[2] ?? null, m: found[3] ?? null };
}, 20_000);

export const parseRef = (text: string | number | null | undefined): TagRef | null =>
  typeof text === 'string' ? parsed(text) : null;

export const baseTag = (text: string | number | undefined): string => String(text ?? '').split('.')[0];
export const isSystem = (name: string): boolean => name === 'S' || name === 'CLK';
export const isBitNumber = (member: string | null): member is `${number}` =>
  member !== null && /^\d+$/.test(member);

/** A number has these many. */
export const BITS = 32;

/** The members of timer, counter and control records that are bits. */
export const BOOL_MEMBERS: ReadonlySet<string> = new Set('dn tt en cu cd ov un ul em eu'.split(' '));

/** Upper case, with "_" for whatever a name cannot hold. */
export const tagForm = (text: string): string => text.trim().toUpperCase().replace(/\W/g, '_');
