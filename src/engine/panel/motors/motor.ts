// Power sheets and the motor circuits on them.
import { type NumberKind, readNumber } from '../../../base/typed-number';
import {
  type ControlProject,
  type ControlTransformer,
  devicesOf,
  ladders,
  type Motor,
  newId,
  nextTag,
  type PowerSheet,
  secondStarter,
  sheetsOf,
  TRANSFORMER,
  wiringOf,
} from '../../controls';
import { flaFor, motorHints } from './sizing';

export const MOTORS_ON_A_SHEET = 4;

/**
 * The transformer is a copy, because `nextPowerSheet` sets `on` in it, and the shared default must
 * not change with it.
 */
export const newPowerSheet = (n = 1): PowerSheet => ({
  id: newId('sh'),
  kind: 'power',
  name: `Power ${n}`,
  supply: '480 VAC, 3Φ',
  motors: [],
  xfmr: { ...TRANSFORMER },
});

/** A second transformer would feed the same rails, and keep them live when the first is disconnected. */
export function nextPowerSheet(project: ControlProject): PowerSheet {
  const before = sheetsOf(project, 'power').length;
  const sheet = newPowerSheet(before + 1);
  sheet.xfmr.on = !before;
  return sheet;
}

export const motorsOf = (project: ControlProject): Motor[] =>
  sheetsOf(project, 'power').flatMap(sheet => sheet.motors);

/**
 * These are copies with the tag filled in, so a change to one does not reach the sheet. `feedOf`
 * takes the first as the source of the rails.
 */
export const transformersOf = (project: ControlProject): ControlTransformer[] =>
  sheetsOf(project, 'power').flatMap(({ xfmr }) => (xfmr.on ? [{ ...xfmr, tag: xfmr.tag || 'T1' }] : []));

/**
 * The current follows the overridden power and voltage: `{ hp: 10 }` gets that of 10 hp at 460 V
 * unless `fla` is given too. The overrides are spread last, so a key that is present but undefined
 * would wipe out its default.
 */
export function newMotor(project: ControlProject, overrides: Partial<Motor> = {}): Motor {
  const { hp = 5, volts = 460 } = overrides;
  return {
    id: newId('mt'),
    tag: nextTag(project, 'MTR'),
    desc: 'MOTOR',
    hp,
    volts,
    fla: flaFor(hp, volts),
    disc: '',
    prot: 'fuse',
    fuseTag: nextTag(project, 'FU'),
    fuseSize: '',
    starter: nextTag(project, 'M'),
    ol: '',
    vfd: false,
    wire: '',
    ...overrides,
  };
}

/**
 * Each tag once, in the order in which the ladder first has it.
 */
export const starterCoils = (project: ControlProject): string[] => [
  ...new Set(devicesOf(project).flatMap(({ e }) => (e.type === 'mcoil' && e.tag ? [e.tag] : []))),
];

/**
 * Timer coils do not count.
 */
const TYPES_COIL = ['coil', 'mcoil', 'otl', 'srcoil'];
export const hasCoil = (project: ControlProject, tag: string): boolean =>
  devicesOf(project).some(({ e }) => e.tag === tag && TYPES_COIL.includes(e.type));

/** The overload contact in the rung of a starter's coil. */
export function overloadOf(project: ControlProject, starter: string): string | undefined {
  // Only the first rung that drives the starter is searched, and the first tagged overload contact
  // in it is taken. Without such a rung or contact the result is undefined.
  const rungs = ladders(project).flatMap(sheet => wiringOf(sheet).rungs);
  const own = rungs.find(({ outs }) => outs.some(({ e }) => e.type === 'mcoil' && e.tag === starter));
  return own?.ins.find(({ e }) => e.type === 'ol' && e.tag)?.e.tag;
}

/** A whole circuit, sized. It takes the first starter coil of the ladder that drives no motor yet. */
export function proposeMotor(project: ControlProject): Motor {
  const motors = motorsOf(project);
  // A coil also counts as used when it is the second starter of a reversing or two-speed motor.
  const drawn = starterCoils(project).find(
    tag => !motors.some(m => m.starter === tag || secondStarter(m) === tag),
  );
  // The starter is passed only when a coil was found, as an undefined one would replace the tag
  // that `newMotor` proposes.
  const motor = newMotor(project, { disc: nextTag(project, 'DS'), ...(drawn && { starter: drawn }) });
  const own = drawn && overloadOf(project, drawn);
  // Without an overload in the rung, the tag takes the number of the starter: M3 gives OL3.
  const ol = own || `OL${motor.starter.replace(/^\D+/, '')}`;
  const others = starterCoils(project).filter(tag => tag !== drawn);
  // The tag is taken if another motor has it, if it was derived from the number but stands in the
  // rung of another starter, or if no coil was found and some device in the ladder bears it
  // already. A new tag is then drawn instead.
  const taken =
    motors.some(m => m.ol === ol) ||
    (!own && others.some(tag => overloadOf(project, tag) === ol)) ||
    (!drawn && devicesOf(project).some(({ e }) => e.tag === ol));
  // This relies on `motorHints` having an answer for the default power and voltage of `newMotor`;
  // keep that true when changing those defaults.
  const { wire, fuseAllowed } = motorHints(motor)!;
  return { ...motor, ol: taken ? nextTag(project, 'OL') : ol, wire, fuseSize: fuseAllowed };
}

export const AMPS: NumberKind = { unit: 'A', above: 0, commas: 'thousands' };
/**
 * Text that gives no number becomes 0, so callers can fall back with a plain `||`.
 */
export const ampsIn = (text: string | number): number => readNumber(String(text), AMPS).value || 0;

/** "20 A" for 20; any other text is the maker's or the user's own. */
export const fuseText = ({ fuseSize }: Pick<Motor, 'fuseSize'>): string =>
  /^[\d.,]+$/.test(String(fuseSize)) ? `${fuseSize} A` : String(fuseSize);
