// Texts typed where a program takes a number or a tag.
import { pointed } from '../../../base/commas';
import { type NumberKind, readNumber } from '../../../base/typed-number';
import { Unread } from '../../../base/unread';
import { isNumeric } from '../../plcst';
import type { TagNames } from '../tags/names';
import { typeOf } from './instructions';

/** The number that the text is; undefined for the name of a tag. Throws where a comma can mean two things. */
function plainNumber(text: string): number | undefined {
  const point = pointed(text.trim().replace('−', '-'), 'refused');
  return point && isNumeric(point) && Number.isFinite(Number(point)) ? Number(point) : undefined;
}

/** As `plainNumber`, for a text that has been accepted before. */
export function operandNumber(text: string): number | undefined {
  try {
    return plainNumber(text);
  } catch (error) {
    if (error instanceof Unread) return undefined;
    throw error;
  }
}

/** Why a text can be neither number nor tag: what begins like a number is one, unless a device is called so. */
export function operandProblem(text: string, names: TagNames): string | undefined {
  if (!/^\s*[-−+]?[\d.,]/.test(text) || names.knows(text)) return undefined;
  try {
    return plainNumber(text) === undefined
      ? `${text.trim()} is no number, and no tag is called so`
      : undefined;
  } catch (error) {
    if (error instanceof Unread) return error.message;
    throw error;
  }
}

/** A time in milliseconds, or a count. */
export const presetKind = (type: string): NumberKind => ({
  whole: true,
  least: 0,
  most: Number.MAX_SAFE_INTEGER,
  ...(typeOf(type).box === 'timer' && { unit: 'ms' }),
});

/** What an operator or a tester gives a tag. */
export const readValue = (text: string, kind: NumberKind = {}) => readNumber(text, kind);
export const valueProblem = (text: string): string | undefined => readValue(text).problem;
