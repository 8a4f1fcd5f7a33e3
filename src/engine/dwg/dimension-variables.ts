// The variables of a dimension style, between the library's names and ours.
import type * as cad from '@node-projects/acad-ts';
import { clamp } from '../../base/numbers';
import { styleChanges } from '../draft/dim-style';
import { present } from '../draft/document';
import type { DimStyle, Tolerance } from '../draft/types';
import { mtextOut, mtextPlain } from './codes';

/** A missing variable means this. */
const STANDARD = {
  postFix: '',
  scaleFactor: 1,
  arrowSize: 2.5,
  extensionLineOffset: 0.625,
  extensionLineExtension: 1.25,
  rounding: 0,
  plusTolerance: 0,
  minusTolerance: 0,
  generateTolerances: false,
  limitsGeneration: false,
  zeroHandling: 8,
  textHeight: 2.5,
  linearScaleFactor: 1,
  dimensionLineGap: 0.625,
  angularDecimalPlaces: -1,
  decimalPlaces: 2,
  decimalSeparator: '.',
};
/** Those of tolerances are as for the length where they are missing. */
type Field = keyof typeof STANDARD | 'toleranceDecimalPlaces' | 'toleranceZeroHandling';
export type DimVariables = Partial<Pick<cad.DimensionStyle, Field>>;

/** The group code of a variable in a style, its name in the header, and the library's. */
// biome-ignore format: a table
const VARIABLES: [code: number, header: string, field: Field][] = [
  [3, '$DIMPOST', 'postFix'], [40, '$DIMSCALE', 'scaleFactor'], [41, '$DIMASZ', 'arrowSize'],
  [42, '$DIMEXO', 'extensionLineOffset'], [44, '$DIMEXE', 'extensionLineExtension'], [45, '$DIMRND', 'rounding'],
  [47, '$DIMTP', 'plusTolerance'], [48, '$DIMTM', 'minusTolerance'], [71, '$DIMTOL', 'generateTolerances'],
  [72, '$DIMLIM', 'limitsGeneration'], [78, '$DIMZIN', 'zeroHandling'], [140, '$DIMTXT', 'textHeight'],
  [144, '$DIMLFAC', 'linearScaleFactor'], [147, '$DIMGAP', 'dimensionLineGap'],
  [179, '$DIMADEC', 'angularDecimalPlaces'], [271, '$DIMDEC', 'decimalPlaces'],
  [272, '$DIMTDEC', 'toleranceDecimalPlaces'], [278, '$DIMDSEP', 'decimalSeparator'],
  [284, '$DIMTZIN', 'toleranceZeroHandling'],
];

const POINT = 46;

function fromFile(field: Field, value: unknown): unknown {
  if (field === 'postFix') return String(value);
  if (field === 'decimalSeparator') return String.fromCharCode(Number(value) || POINT);
  return field === 'generateTolerances' || field === 'limitsGeneration' ? Number(value) > 0 : Number(value);
}

/** Of a list by group code or by header variable. */
export function variablesOf(list: Iterable<[key: number | string, value: unknown]>): DimVariables {
  const known = [...list].flatMap(([key, value]) => {
    const row = VARIABLES.find(([code, header]) => key === code || key === header);
    return row ? [[row[2], fromFile(row[2], value)]] : [];
  });
  return Object.fromEntries(known);
}

/** Its accessors as plain fields. */
export const variablesIn = (style: DimVariables): DimVariables =>
  Object.fromEntries(VARIABLES.map(([, , field]) => [field, style[field]]));

const TRAILING_ZEROS = 8;
const TRAILING_ANGLE_ZEROS = 2;
const isTrimmed = (zeros: number) => !!(zeros & TRAILING_ZEROS);
const places = (decimals: number) => clamp(Math.round(decimals) || 0, 0, 8);

/** Without what says the same as leaving it out. */
export function dimStyleIn(variables: DimVariables): DimStyle {
  const style = { ...STANDARD, ...present(variables) };
  const dec = places(style.decimalPlaces);
  const sizes: DimStyle = {
    h: style.textHeight || STANDARD.textHeight,
    arrow: style.arrowSize || STANDARD.arrowSize,
    ext: style.extensionLineExtension,
    off: style.extensionLineOffset,
    gap: Math.abs(style.dimensionLineGap),
    dec,
    scale: style.scaleFactor > 0 ? style.scaleFactor : 1,
  };
  const tolerance: Tolerance = {
    plus: style.plusTolerance,
    minus: style.minusTolerance,
    dec: places(style.toleranceDecimalPlaces ?? dec),
    trim: isTrimmed(style.toleranceZeroHandling ?? style.zeroHandling),
    limits: style.limitsGeneration,
  };
  const post = mtextPlain(style.postFix);
  const numbers: Partial<DimStyle> = {
    // A negative factor counts on paper only.
    lfac: style.linearScaleFactor > 0 ? style.linearScaleFactor : 1,
    trim: isTrimmed(style.zeroHandling),
    adec: style.angularDecimalPlaces < 0 ? dec : places(style.angularDecimalPlaces),
    round: Math.max(style.rounding, 0),
    sep: style.decimalSeparator,
    post: post.includes('<>') ? post : `<>${post}`,
    tol: style.generateTolerances || style.limitsGeneration ? tolerance : null,
  };
  return { ...sizes, ...styleChanges({ ...sizes, ...numbers }, sizes) };
}

export function dimStyleOut(style: DimStyle, narrow: boolean): Partial<cad.DimensionStyle> {
  const { dec, tol, trim = true, adec = Math.min(2, dec) } = style;
  const zeros = (trimmed = false) => (trimmed ? TRAILING_ZEROS : 0);
  return {
    textHeight: style.h,
    arrowSize: style.arrow,
    extensionLineExtension: style.ext,
    extensionLineOffset: style.off,
    dimensionLineGap: style.gap,
    decimalPlaces: dec,
    scaleFactor: style.scale || 1,
    linearScaleFactor: style.lfac || 1,
    zeroHandling: zeros(trim),
    angularDecimalPlaces: adec,
    angularZeroHandling: TRAILING_ANGLE_ZEROS,
    rounding: style.round ?? 0,
    decimalSeparator: style.sep || '.',
    postFix: mtextOut(style.post ?? '', narrow),
    generateTolerances: !!tol && !tol.limits,
    limitsGeneration: !!tol?.limits,
    ...(tol && {
      plusTolerance: tol.plus,
      minusTolerance: tol.minus,
      toleranceDecimalPlaces: tol.dec,
      toleranceZeroHandling: zeros(tol.trim),
    }),
  };
}
