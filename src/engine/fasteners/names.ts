// The families of standard parts, and what a part is called.
import { roundTo } from '../../base/numbers';
import { isInch } from './sizes';
import { teethOf } from './teeth';

interface Family {
  /** As the list of types shows it. */
  label: string;
  /** As it stands in the name of a body. */
  name: string;
}

/**
 * The keys are the type ids used everywhere else: a threaded type must be spelled like its column
 * in `THREADED`, or `sizesFor` finds no sizes for it. The order here is also the order of
 * `FASTENER_TYPES`.
 */
const FAMILIES = new Map<string, Family>([
  ['shcs', { label: 'Socket Head Cap Screw (ISO 4762 / ASME B18.3)', name: 'Socket Head Cap Screw' }],
  ['hex', { label: 'Hex Head Bolt (ISO 4017 / ASME B18.2.1)', name: 'Hex Bolt' }],
  ['flange', { label: 'Hex Flange Bolt (ISO 4162)', name: 'Hex Flange Bolt' }],
  ['button', { label: 'Button Head Screw (ISO 7380)', name: 'Button Head Screw' }],
  ['csk', { label: 'Countersunk Screw (ISO 10642)', name: 'Countersunk Screw' }],
  ['setscrew', { label: 'Socket Set Screw, flat point (ISO 4026)', name: 'Set Screw' }],
  ['nut', { label: 'Hex Nut (ISO 4032 / ASME B18.2.2)', name: 'Hex Nut' }],
  ['nylock', { label: 'Nylon Insert Lock Nut (ISO 7040)', name: 'Nylon Lock Nut' }],
  ['washer', { label: 'Flat Washer (ISO 7089 / SAE)', name: 'Washer' }],
  ['lockwasher', { label: 'Split Lock Washer (DIN 127)', name: 'Lock Washer' }],
  ['dowel', { label: 'Dowel Pin (ISO 2338)', name: 'Dowel Pin' }],
  ['key', { label: 'Parallel Key (DIN 6885 A)', name: 'Parallel Key' }],
  ['bearing', { label: 'Deep Groove Ball Bearing (ISO 15)', name: 'Ball Bearing' }],
  ['gear', { label: 'Spur Gear (20° involute)', name: 'Spur Gear' }],
  ['rack', { label: 'Gear Rack (20°)', name: 'Gear Rack' }],
]);

/** Key and label of every family. */
export const FASTENER_TYPES: [string, string][] = [...FAMILIES].map(([key, { label }]) => [key, label]);

/**
 * Being a Map, it yields undefined for an unknown type, even one like "constructor", so callers
 * can supply their own fallback word.
 */
export const NAMES: ReadonlyMap<string, string> = new Map(
  [...FAMILIES].map(([key, { name }]) => [key, name]),
);

/**
 * Lists the exceptions, so a new or unknown type counts as having a length until it is added here.
 */
export const hasLength = (type: string): boolean =>
  !['nut', 'nylock', 'washer', 'lockwasher', 'bearing', 'gear'].includes(type);

/** A length in millimetres, written in the unit of its size. */
export const fmtL = (size: string, length: number): string =>
  isInch(size) ? `${roundTo(length / 25.4, 4)}"` : String(length);

export function fastenerName(
  type: string,
  size: string,
  length: number,
  more: { teeth?: number } = {},
): string {
  const name = `${NAMES.get(type) ?? 'Fastener'} ${size}`;
  // The count goes through `teethOf`, which applies the limits a gear is built with: no count
  // reads z20, and 3 reads z6.
  if (type === 'gear') return `${name} z${teethOf(more.teeth)}`;
  // The length follows the unit of the size: 25.4 reads 1" for 1/4-20 but 25.4 for M5. For a nut
  // it is ignored.
  return hasLength(type) ? `${name} x ${fmtL(size, length)}` : name;
}
