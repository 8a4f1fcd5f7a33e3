// What a person typed into a field for a number: the value, or why there is none. Never a default.
import { withUnit } from './bare-lengths';
import { type Commas, pointed } from './commas';
import { type Evaluated, evaluate, isPlain, type NamedValues, times } from './expr';
import { type Quantity, type Unit, unitNamed } from './quantities';
import { showLength, showNumber, unitMm } from './units';

/** What a field holds. */
export interface NumberKind {
  /** The unit of the value. A length in "mm" is typed and shown in the design's own unit. */
  unit?: string;
  /** A length that keeps its unit in every design. */
  fixed?: boolean;
  whole?: boolean;
  least?: number;
  most?: number;
  /** The value has to be larger than this. */
  above?: number;
  /** What an empty field stands for; without it there has to be a number. */
  empty?: number;
  /** What a typed 0 stands for, where it is no value of its own; an empty field says the same. */
  zero?: number;
  /** What a length across something round is: "ø8" and "R4" say the same there. */
  round?: 'diameter' | 'radius';
  /** A factor that may be given as a length: 1 in is 25.4, for a drawing whose unit is the inch. */
  lengths?: boolean;
  /** What 5,000 is; else 5 for lengths and angles, 5000 for whole numbers, and asked back elsewhere. */
  commas?: Commas;
}

/** The design's unit and its parameters. */
export interface Surroundings {
  unit?: string;
  params?: NamedValues;
}

export interface TypedNumber {
  /** NaN where there is a problem. */
  value: number;
  problem?: string;
  /** True when the text follows parameters, and so has to be kept beside its value. */
  named: boolean;
}

export const LENGTH: NumberKind = { unit: 'mm' };
export const ANGLE: NumberKind = { unit: 'deg' };

/** True for what is shown in the design's own unit. */
export const followsDesign = ({ unit, fixed }: NumberKind): boolean => unit === 'mm' && !fixed;

const commasOf = ({ commas, whole, unit = '' }: NumberKind): Commas => {
  if (commas) return commas;
  if (whole) return 'thousands';
  const quantity = unitNamed(unit)?.quantity;
  return quantity === 'length' || quantity === 'angle' ? 'decimal' : 'refused';
};

export function readNumber(typed: string, kind: NumberKind, around: Surroundings = {}): TypedNumber {
  const [text, share] = roundSize(withoutCaption(typed.trim(), kind.unit), kind, around.params);
  const none = kind.empty ?? kind.zero;
  if (!text && none !== undefined) return { value: none, named: false };
  const own = unitNamed(kind.unit ?? '');
  const inDesign = followsDesign(kind) && { quantity: 'length' as const, factor: unitMm(around.unit) };
  const style = { commas: commasOf(kind), anyCase: !inDesign, own: inDesign || own };
  const read = evaluate(clockTime(inUnitOf(around, text, kind), own), around.params, style);
  const { named } = read;
  const refuse = (problem: string) => ({ value: Number.NaN, problem, named });
  const misfit = read.problem ?? tubeSize(text, kind, around) ?? unfit(read, own, kind);
  if (misfit) return refuse(misfit);
  const value = share * inOwnUnit(read, own, kind, around);
  // A parameter that is 0 now may be more later.
  if (value === 0 && !named && kind.zero !== undefined) return { value: kind.zero, named };
  const beyond = outside(value, kind, around);
  return beyond ? refuse(beyond) : { value, named };
}

/** The millimetres that a typed length stands for, or NaN. */
export const readLength = (text: unknown, unit?: string, params: NamedValues = {}): number =>
  readNumber(String(text ?? ''), LENGTH, { unit, params }).value;

/** "50 %" and "$12": what the field says itself may be typed beside the number. */
function withoutCaption(text: string, unit?: string): string {
  const [typed, own] = [text.toLowerCase(), unit?.toLowerCase()];
  if (!own || unitNamed(unit!)) return text;
  if (typed.startsWith(own)) return text.slice(own.length).trimStart();
  return typed.endsWith(own) ? text.slice(0, -own.length).trimEnd() : text;
}

const ROUND = /^(?:[øØ⌀∅]|(R)(?=\s*[\d.]))\s*(?=\S)/i;

/** The text behind "ø" or "R", and what the field's own value is of it. A parameter may be called R5. */
function roundSize(text: string, { round }: NumberKind, params: NamedValues = {}): [string, number] {
  const [sign, radius] = (round && ROUND.exec(text)) || [];
  if (!sign || (radius && Object.hasOwn(params, /^\w+/.exec(text)![0]))) return [text, 1];
  const rest = text.slice(sign.length);
  if ((round === 'radius') === !!radius) return [rest, 1];
  return [rest, radius ? 2 : 0.5];
}

/** T#1m30s, as controllers write times; there "m" is a minute. */
function clockTime(text: string, own?: Unit): string {
  const [, given] =
    (own?.quantity === 'time' && /^(?:T|TIME)#((?:\d+(?:\.\d+)?(?:ms|[hms]))+)$/i.exec(text)) || [];
  if (!given) return text;
  return given
    .toLowerCase()
    .replace(/m(?!s)/g, 'min')
    .replace(/(?<=[a-z])(?=\d)/g, '+');
}

/** In a design in inches, 1-1/2 alone is as doubtful as with its unit. */
function tubeSize(text: string, kind: NumberKind, { unit }: Surroundings): string | undefined {
  const inches = followsDesign(kind) ? unit === 'in' : kind.unit === 'in';
  return inches && /^\d+-\d+\/\d+$/.test(text) ? evaluate(`${text} in`).problem : undefined;
}

const WANTED: Partial<Record<Quantity, string>> = { length: 'a length', angle: 'an angle', time: 'a time' };

function unfit({ of }: Evaluated, own: Unit | undefined, { unit, lengths }: NumberKind): string | undefined {
  if (lengths && of === 'length') return undefined;
  if (!isPlain(of)) return misfit(of, unit);
  return of === 'ratio' && own
    ? `This gives a plain number, not ${WANTED[own.quantity] ?? `a value in ${unit}`}`
    : undefined;
}

/** Why a value of this kind cannot stand for one in the unit. A plain number can. */
export function misfit(of: Evaluated['of'], unit?: string): string | undefined {
  const own = unitNamed(unit ?? '');
  if (isPlain(of) || of === own?.quantity || isTemperature(of, own)) return undefined;
  if (own && WANTED[own.quantity]) return `This needs ${WANTED[own.quantity]}`;
  return unit ? `This is a value in ${unit}` : 'This is a number without a unit';
}

const isTemperature = (of: Evaluated['of'], own?: Unit) =>
  of.startsWith('temperature') && !!own?.quantity.startsWith('temperature');

function inOwnUnit(read: Evaluated, own: Unit | undefined, kind: NumberKind, { unit }: Surroundings): number {
  const { value, of, bare } = read;
  if (!own) return value;
  if (isPlain(of)) {
    if (followsDesign(kind)) return bare ? times(value, unitMm(unit)) : value;
    return of === 'named' && own.quantity === 'length' ? times(value, 1 / own.factor) : value;
  }
  if (of !== own.quantity) return of === 'temperature' ? value * 1.8 + 32 : (value - 32) / 1.8;
  return own.factor === 1 ? value : times(value, 1 / own.factor);
}

function outside(value: number, kind: NumberKind, { unit }: Surroundings): string | undefined {
  const { whole, least = -Infinity, most = Infinity, above = -Infinity } = kind;
  const shown = (bound: number) =>
    followsDesign(kind)
      ? `${showLength(bound, unit, 3)} ${unit ?? 'mm'}`
      : `${showNumber(bound, 6)} ${kind.unit ?? ''}`.trim();
  if (whole && !Number.isInteger(value)) return 'This has to be a whole number';
  if (!(value > above)) return `This has to be more than ${shown(above)}`;
  if (value < least) return `This has to be at least ${shown(least)}`;
  return value > most ? `This can be at most ${shown(most)}` : undefined;
}

/** A plain number beside a parameter is in the design's unit. */
const inUnitOf = ({ unit = 'mm' }: Surroundings, text: string, kind: NumberKind): string =>
  followsDesign(kind) && unit !== 'mm' ? withUnit(text, unit) : text;

/** The text as it is kept beside a value: it is read again without its field, where a comma is a point. */
export function keptText(typed: string, kind: NumberKind, around: Surroundings): string {
  const [text, share] = roundSize(typed.trim(), kind, around.params);
  const plain = inUnitOf(around, pointed(text, commasOf(kind)), kind);
  return share === 1 ? plain : `(${plain}) * ${share}`;
}

/** A kept text as its field shows it: there a plain number would be in the design's unit. */
export const shownText = (kept: string, kind: NumberKind, { unit = 'mm' }: Surroundings): string =>
  followsDesign(kind) && unit !== 'mm' ? withOwnUnit(kept, 'mm') : kept;

/** A typed text that says the same when the design's unit has changed from this one. */
export const spelledOut = (typed: string, kind: NumberKind, around: Surroundings): string =>
  followsDesign(kind) ? withOwnUnit(keptText(typed, kind, around), around.unit ?? 'mm') : typed;

const withOwnUnit = (text: string, unit: string): string =>
  evaluate(text).bare ? `${text} ${unit}` : withUnit(text, unit);
