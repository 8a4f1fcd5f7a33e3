// One feeder for each motor, made larger until its voltage drop is within the limit. Runs are in feet.
import { type ControlProject, hasSixLeads, highOverload, type Motor } from '../../controls';
import { CMIL, plainSize, SIZES, sizeMark } from '../conductors';
import { inTag, printPage, ruledTable } from '../paper';
import { fuseAmps } from '../ratings';
import { motorsOf } from './motor';
import { motorHints, NO_WIRE_SIZE, protectionFor, wireTooSmall } from './sizing';

/** NEC Table 250.122, copper: the equipment ground for protection up to so many amperes. */
// biome-ignore format: a table
const GND: [amps: number, size: string][] = [
  [15, '14'], [20, '12'], [60, '10'], [100, '8'], [200, '6'], [300, '4'], [400, '3'], [500, '2'], [600, '1'],
  [800, '1/0'], [Infinity, '2/0'],
];

/** Of copper, in ohm-circular-mils per foot. */
const RESISTIVITY = 12.9;

export interface Feeder {
  amps: number;
  feet: number;
  awg: string;
  volts: number;
  /**
   * Three where it is left out. Any other value is reckoned as single phase, with the current
   * going out and back over the full length.
   */
  phase?: number;
}

/**
 * Null means that the drop is not known, not that it is zero: the size is not in the copper table,
 * or the current, length or voltage is missing.
 */
function voltageDrop({ amps, feet, awg, volts, phase = 3 }: Feeder): { volts: number; pct: number } | null {
  const area = CMIL.get(awg);
  if (!area || !amps || !feet || !volts) return null;
  // 20 A over 500 ft of 12 AWG at 460 V, three-phase: 1.732 × 12.9 × 20 × 500 / 6530 is 34.2 V, or
  // 7.4 %.
  const drop = ((phase === 3 ? 1.732 : 2) * RESISTIVITY * amps * feet) / area;
  return { volts: drop, pct: (drop / volts) * 100 };
}

export interface CableScheduleRow {
  id: string;
  tag: string;
  desc: string;
  from: string;
  to: string;
  conductors: number;
  /** Empty where no single conductor carries the current. */
  size: string;
  /**
   * The size before any increase for voltage drop; the ground is scaled from it.
   */
  base: string;
  ground: string;
  amps: number;
  /**
   * The motor's own voltage; the drop is in `vdVolts`.
   */
  volts: number;
  feet: number;
  vd: number | null;
  vdVolts: number | null;
  upsized: boolean;
  /** The motor's own wire carries less than 125 % of its current. */
  tooSmall: boolean;
}

/** It grows with the phase conductors (250.122 B), and is never larger than they are. */
function groundFor(rating: number, base: string, size: string): string {
  // The first row that reaches the rating applies, so 30 A falls under the row of 60. The last
  // row, without an upper end, makes sure that one is found.
  const table = GND.find(([amps]) => amps >= rating)![1];
  const area = CMIL.get(size);
  if (!area) return table;
  // With protection of 100 A and phases grown from 3 to 1/0, the 16510 of size 8 becomes about
  // 33130, and the next size up is 4. The cap at the phase area also guarantees that the search
  // below finds a size.
  const needed = Math.min(area, (CMIL.get(table)! * area) / CMIL.get(base)!);
  return SIZES.find(one => CMIL.get(one)! >= needed)!;
}

function cableOf(motor: Motor, maxPct: number): CableScheduleRow {
  const hints = motorHints(motor);
  // A typed size wins over the proposed one. The `??` lets an empty proposal through, which ends
  // up as "no size" in the schedule; 14 stands in only where there are no hints at all.
  const base = plainSize(motor.wire) || (hints?.wire ?? '14');
  const run = { amps: motor.fla ?? 0, volts: motor.volts || 460, feet: motor.runFt || 0 };
  const dropOn = (awg: string) => voltageDrop({ ...run, awg });
  // A known drop on the base proves that the size is in `SIZES`, so the slice starts at the right
  // place and no later drop is null. At 20 A, 500 ft and a limit of 3 %, 12 gives 7.4 %, 10 gives
  // 4.7 % and 8 gives 2.9 %, so 8 is taken. If no size is enough, the largest is used and its drop
  // stays over the limit.
  const size = dropOn(base)
    ? (SIZES.slice(SIZES.indexOf(base)).find(awg => dropOn(awg)!.pct <= maxPct) ?? SIZES.at(-1)!)
    : base;
  // The typed fuse or breaker size comes first, then the one worked out from the hints, then 15 A.
  const rating = fuseAmps(motor.fuseSize) || (hints ? protectionFor(hints, motor.prot) : 15);
  // The cable starts at the last device before the motor: the drive, else the overload, else the
  // contactor.
  const feeder = motor.vfd ? motor.starter : motor.ol || motor.starter;
  return {
    id: motor.id,
    tag: motor.tag,
    desc: motor.desc,
    from: [feeder || 'Panel', highOverload(motor)].filter(Boolean).join(', '),
    to: motor.tag,
    conductors: hasSixLeads(motor) ? 6 : 3,
    size,
    base,
    ground: groundFor(rating, base, size),
    ...run,
    vd: dropOn(size)?.pct ?? null,
    vdVolts: dropOn(size)?.volts ?? null,
    upsized: size !== base,
    tooSmall: wireTooSmall({ fla: motor.fla, wire: size }),
  };
}

/**
 * Pass the same limit to `cableTexts`, or the red marks will not agree with the sizes chosen here.
 */
export const cableSchedule = (project: ControlProject, maxPct = 3): CableScheduleRow[] =>
  motorsOf(project).map(motor => cableOf(motor, maxPct));

/**
 * In the order of the cells that `cablesHTML` puts in a row.
 */
export const CABLE_HEADS = ['Cable', 'From', 'To', 'Conductors', 'Run (ft)', 'Amps', 'Volt drop', 'Note'];

/** What window and print say of a cable. `wrong` is shown in red. */
export function cableTexts(row: CableScheduleRow, maxPct: number) {
  const notes = [
    row.upsized && `upsized from ${sizeMark(row.base)} for voltage drop`,
    row.tooSmall && 'wire is below 125 % of the FLA',
    !row.size && NO_WIRE_SIZE,
  ];
  // Only a missing run asks for input. With a run entered and the drop still unknown, as for an
  // aluminum size, the cell stays empty.
  const noDrop = row.feet ? '' : 'enter run';
  return {
    name: `C-${row.tag}`,
    to: `${row.to} ${row.desc}`,
    conductors: {
      text: row.size ? `${row.conductors} × ${sizeMark(row.size)} + ${sizeMark(row.ground)} G` : 'no size',
      wrong: row.tooSmall || !row.size,
    },
    drop: {
      text: row.vd === null ? noDrop : `${row.vd.toFixed(1)} % (${row.vdVolts!.toFixed(1)} V)`,
      wrong: (row.vd ?? 0) > maxPct,
    },
    note: notes.filter(Boolean).join('; '),
  };
}

export function cablesHTML(project: ControlProject, maxPct: number): string {
  const marked = ({ text, wrong }: { text: string; wrong: boolean }) =>
    wrong ? { text, style: 'color:#c00;font-weight:700' } : text;
  const rows = cableSchedule(project, maxPct).map(row => {
    const { name, to, conductors, drop, note } = cableTexts(row, maxPct);
    return [name, row.from, to, marked(conductors), row.feet || '', row.amps || '', marked(drop), note];
  });
  const head =
    inTag('h1', `${project.name} — Cable schedule`) +
    inTag('p', `Copper THHN, voltage drop limit ${maxPct} %.`);
  return printPage(`${project.name} cable schedule`, 'landscape', head + ruledTable(CABLE_HEADS, rows));
}
