// Which fields an instruction's properties show, and what is stored of the text typed into each.
import {
  type BoxKind,
  type InstructionType,
  isField,
  operandNumber,
  operandProblem,
  presetKind,
  readValue,
  type TagNames,
  type LadderDevice,
  PHYS_OUT,
  TYPES,
  typedName,
  typeOf,
} from '../../../engine/controls';

/**
 * The key names the device field and also the input on the form. The type is left out because the
 * window has a list of its own for it.
 */
export type DeviceRow = [key: Exclude<keyof LadderDevice, 'type'>, label: string];

// biome-ignore format: one box to a line
const OPERANDS: Partial<Record<BoxKind, DeviceRow[]>> = {
  lbl: [['label', 'Label name']],
  counter: [['preset', 'Preset (count)']],
  cmp: [['a', 'Source A'], ['b', 'Source B']],
  lim: [['low', 'Low limit'], ['a', 'Test'], ['high', 'High limit']],
  math: [['a', 'Source A'], ['b', 'Source B'], ['dest', 'Dest']],
  mov: [['a', 'Source'], ['dest', 'Dest']],
  clr: [['dest', 'Dest']],
  scp: [['a', 'Input'], ['inMin', 'Input min'], ['inMax', 'Input max'], ['outMin', 'Scaled min'], ['outMax', 'Scaled max'], ['dest', 'Dest']],
  seq: [['preset', 'Steps']],
  pid: [['pv', 'Process value (PV)'], ['sp', 'Setpoint (SP)'], ['dest', 'Output (CV, 0–100)'], ['kp', 'Gain Kp'], ['ki', 'Integral Ki (/s)'], ['kd', 'Derivative Kd (s)']],
  jsr: [['routine', 'Routine']],
};

/**
 * Undefined means that the type has no tag row. A word in hasTag is put before "tag"; only without
 * hasTag does the box decide, so a timer asks for Timer.
 */
function tagLabel(type: string, { box, hasTag, tag }: InstructionType): string | undefined {
  if (hasTag) return hasTag === true ? 'Tag' : `${hasTag} tag`;
  if (!tag) return undefined;
  return box === 'timer' ? 'Timer' : box === 'counter' ? 'Counter' : type === 'ons' ? 'Storage bit' : 'Tag';
}

export function deviceRows(type: string): DeviceRow[] {
  const T = typeOf(type);
  const time =
    type === 'fls' ? 'On time = off time (ms)' : type === 'tp' ? 'Pulse length (ms)' : 'Preset (ms)';
  // An edge contact has no I/O address: nedge asks just for tag and description.
  const physical = isField(type) || PHYS_OUT.has(type) || type === 'coil' || (T.contact && !T.edge);
  // Gives a list of one row or none, so that a row not shown leaves no gap when spread.
  const when = (shown: unknown, ...row: DeviceRow) => (shown ? [row] : []);
  return [
    ...when(tagLabel(type, T), 'tag', tagLabel(type, T)!),
    ...when(T.box === 'timer', 'preset', time),
    ...(T.fields ?? []).map(
      ([key, label, what]): DeviceRow => [key, what === 'arr' ? `${label} (array tag)` : label],
    ),
    ...((T.box && OPERANDS[T.box]) ?? []),
    ...when(type === 'ss3', 'pos', 'Closed in position'),
    ...when(type === 'srcoil', 'reset', 'Reset button tag'),
    ['desc', 'Description'],
    ...when(physical, 'addr', 'I/O address'),
    ...when(type === 'light', 'color', 'Lens color'),
  ];
}

/** The types that can take this one's place with the same fields. */
export function alikeTypes(type: string): string[] {
  const { kind, box, edge } = typeOf(type);
  // Such a type can be changed into nothing else, so the list holds just itself.
  if (!kind || box === 'gen' || type === 'mcr') return [type];
  // Negating both sides makes a missing edge equal to false, while edge contacts stay among
  // themselves.
  const alike = (other: InstructionType) => other.kind === kind && other.box === box && !other.edge === !edge;
  return Object.keys(TYPES).filter(key => key !== 'mcr' && alike(TYPES[key]));
}

/**
 * Names are not tested as operands, so a label 7 raises no problem.
 */
const NAMES = new Set(['tag', 'label', 'reset', 'dest']);
const FREE = new Set(['routine', 'desc', 'addr', 'expr', 'color', 'pos']);

/** Why a typed text cannot be stored. */
export function fieldProblem(key: DeviceRow[0], text: string, type: string, names: TagNames) {
  if (key === 'preset') return readValue(text, presetKind(type)).problem;
  return NAMES.has(key) || FREE.has(key) ? undefined : operandProblem(text, names);
}

/**
 * Gives a value for refused text too: a preset that cannot be read, such as abc, becomes 0.
 */
export function storedValue(key: DeviceRow[0], typed: string, type = 'tof'): string | number {
  const text = typed.trim();
  // Picked from the list of sheet names, so it is kept to the letter, blanks included.
  if (key === 'routine') return typed;
  if (key === 'desc' || key === 'addr' || key === 'expr') return text;
  if (key === 'preset') return readValue(text, presetKind(type)).value || 0;
  // These are names even when they are made of digits.
  if (key === 'tag' || key === 'label' || key === 'reset') return typedName(text);
  // A number is tried first: 10 is stored as a number, n1 as the name N1. With ?? a typed 0 stays
  // the number 0 and is not taken for a name.
  return operandNumber(text) ?? typedName(text);
}
