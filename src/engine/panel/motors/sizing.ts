// Wire, protection and overload of a three-phase motor, from its full-load current.
import type { Motor } from '../../controls';
import { BREAKER_SIZES, nextStd, plainSize, prevStd, STD_FUSE, WIRES, wireAmps } from '../conductors';

export const MOTOR_VOLTS = [208, 230, 460, 575];

/** NEC Table 430.250: amperes by horsepower, in the order of the voltages. */
const FLA_TABLE = new Map([
  [0.5, [2.4, 2.2, 1.1, 0.9]],
  [0.75, [3.5, 3.2, 1.6, 1.3]],
  [1, [4.6, 4.2, 2.1, 1.7]],
  [1.5, [6.6, 6, 3, 2.4]],
  [2, [7.5, 6.8, 3.4, 2.7]],
  [3, [10.6, 9.6, 4.8, 3.9]],
  [5, [16.7, 15.2, 7.6, 6.1]],
  [7.5, [24.2, 22, 11, 9]],
  [10, [30.8, 28, 14, 11]],
  [15, [46.2, 42, 21, 17]],
  [20, [59.4, 54, 27, 22]],
  [25, [74.8, 68, 34, 27]],
  [30, [88, 80, 40, 32]],
  [40, [114, 104, 52, 41]],
  [50, [143, 130, 65, 52]],
  [60, [169, 154, 77, 62]],
  [75, [211, 192, 96, 77]],
  [100, [273, 248, 124, 99]],
]);
export const HPS = [...FLA_TABLE.keys()];

export const flaFor = (hp: number, volts: number): number | null =>
  FLA_TABLE.get(hp)?.[MOTOR_VOLTS.indexOf(MOTOR_VOLTS.includes(volts) ? volts : 230)] ?? null;

export const NO_WIRE_SIZE = 'larger than this table, use parallel conductors';

export interface MotorSizing {
  wireAmps: number;
  /** Empty where no single conductor carries it. */
  wire: string;
  fuseLimit: number;
  fuse: number;
  fuseAllowed: number;
  breaker: number;
  olLow: number;
  olHigh: number;
}

export function motorHints({ fla }: Pick<Motor, 'fla'>): MotorSizing | null {
  if (!fla || fla < 0 || !Number.isFinite(fla)) return null;
  const percent = (share: number) => (fla * share) / 100;
  return {
    wireAmps: percent(125),
    wire: WIRES.find(([, amps]) => amps >= percent(125))?.[0] ?? '',
    fuseLimit: percent(175),
    fuse: prevStd(percent(175), STD_FUSE),
    fuseAllowed: nextStd(percent(175), STD_FUSE),
    breaker: prevStd(percent(250), BREAKER_SIZES),
    olLow: percent(115),
    olHigh: percent(125),
  };
}

/** The largest size that is allowed for the chosen protection. */
export const protectionFor = (hints: MotorSizing, prot: string): number =>
  prot === 'breaker' ? hints.breaker : hints.fuseAllowed;

/** The wire is one of the table, and carries less than 125 % of the full-load current. */
export const wireTooSmall = (motor: Pick<Motor, 'fla' | 'wire'>): boolean =>
  (wireAmps(plainSize(motor.wire)) ?? Infinity) < (motorHints(motor)?.wireAmps ?? 0);
