// The connected load of a panelboard, without demand factors, and what is to be said about it.
import { roundTo } from '../../../base/numbers';
import { BREAKERS, isAluminum, sizeName, wireAmps, wireSize } from '../conductors';
import { interruptingProblem } from '../ratings';
import { circuitsOf, type Holder, type Panel, phaseOfSlot, type SupplySystem, slotsOf, sysOf } from './model';

/**
 * Records by phase letter with the sums taken from them; totals fills it and checks reads it. The
 * amounts in perVA add up to total, while amps need not follow from perVA on a three-phase panel.
 */
export interface PanelTotals {
  perVA: Record<string, number>;
  amps: Record<string, number>;
  total: number;
  /** Per cent. */
  imbalance: number;
  /**
   * The total spread evenly over the phases of the system, so it is lower than maxPhaseAmps on an
   * uneven panel.
   */
  lineAmps: number;
  maxPhaseAmps: number;
}

export interface PanelCheck {
  /** Absent where it is about the whole panel. */
  slot?: number;
  level: 'warn' | 'info';
  msg: string;
}

const breakersOf = (panel: Panel) => circuitsOf(panel).filter(({ circuit }) => circuit.kind === 'breaker');
/**
 * One phase for each pole, because slotsOf steps two spaces down the same column and so one row
 * on. A 3-pole breaker at space 1 takes 1, 3 and 5, which are A, B and C on a three-phase system.
 */
const phasesOf = (panel: Panel, { start, circuit }: Holder) =>
  slotsOf(start, circuit.poles).map(n => phaseOfSlot(panel, n));

/**
 * Amperes from volt-amperes at nominal voltage. At 120/208 V, 2,080 VA on two poles is 2,080 / 208
 * = 10 A, and 7,200 VA on three poles is 7,200 / (√3 × 208), about 20 A.
 */
function currentOf(va: number, poles: number, { phases, vln, vll }: SupplySystem): number {
  if (poles <= 1) return va / vln;
  return va / (poles === 3 && phases.length === 3 ? Math.sqrt(3) * vll : vll);
}

export function totals(panel: Panel): PanelTotals {
  const system = sysOf(panel);
  // Phases without a load must be present as zeros, or the imbalance would leave them out.
  const perVA = Object.fromEntries(system.phases.map(phase => [phase, 0]));
  let total = 0;
  for (const held of breakersOf(panel)) {
    const phases = phasesOf(panel, held);
    total += held.circuit.va;
    for (const phase of phases) perVA[phase] += held.circuit.va / phases.length;
  }
  const loads = Object.values(perVA);
  const amps = lineCurrents(panel, perVA);
  const mean = total / loads.length;
  return {
    perVA,
    amps,
    total,
    imbalance: mean ? ((Math.max(...loads) - Math.min(...loads)) / mean) * 100 : 0,
    lineAmps: currentOf(total, loads.length, system),
    maxPhaseAmps: Math.max(0, ...Object.values(amps)),
  };
}

type Phasor = [re: number, im: number];

/** The three voltages against neutral. A high-leg delta has its neutral in the middle between A and C. */
function voltagesOf({ vln, highLeg }: SupplySystem): Record<string, Phasor> {
  const high = Math.sqrt(3) * vln;
  // With vln 120, B stands at 207.8 V from neutral, A and C lie 240 V apart, and B is √(120² +
  // 207.8²) = 240 V from each of them.
  if (highLeg) return { A: [vln, 0], B: [0, high], C: [-vln, 0] };
  return { A: [vln, 0], B: [-vln / 2, -high / 2], C: [-vln / 2, high / 2] };
}

/**
 * Amperes in each supply line. A load between two of three phases draws VA ÷ the line voltage in
 * both, which is more than its share of VA tells; so currents are added as phasors, at one power factor.
 */
function lineCurrents(panel: Panel, perVA: Record<string, number>): Record<string, number> {
  const system = sysOf(panel);
  // With one or two phases the share of VA over the line-to-neutral voltage is exact: 4,800 VA on
  // two poles at 120/240 V gives 2,400 / 120 = 20 A in each line, the same as 4,800 / 240.
  if (system.phases.length < 3)
    return Object.fromEntries(system.phases.map(phase => [phase, perVA[phase] / system.vln]));
  const volts = voltagesOf(system);
  const lines: Record<string, Phasor> = { A: [0, 0], B: [0, 0], C: [0, 0] };
  for (const held of breakersOf(panel)) {
    const phases = phasesOf(panel, held);
    const single = phases.length === 1;
    // The point that the load's voltages are measured from: neutral for one pole, else the mean of
    // its phases. For two phases that is the midpoint, so their currents come out equal and
    // opposite.
    const star = [0, 1].map(i =>
      single ? 0 : phases.reduce((sum, p) => sum + volts[p][i], 0) / phases.length,
    );
    for (const phase of phases) {
      const across = [0, 1].map(i => volts[phase][i] - star[i]);
      const size = Math.hypot(...across);
      // A single pole uses the real voltage of its phase, which on the high leg is 207.8 V and not
      // vln.
      const amps = single ? held.circuit.va / size : currentOf(held.circuit.va, phases.length, system);
      // Dividing by size leaves only the direction, which amps then scales.
      for (const i of [0, 1]) lines[phase][i] += (amps * across[i]) / size;
    }
  }
  return Object.fromEntries(
    Object.entries(lines).map(([phase, line]) => [phase, roundTo(Math.hypot(...line), 9)]),
  );
}

/** The smaller of main and bus; Infinity where neither is given. */
export const ratingLimit = (panel: Panel): number =>
  Math.min(...[panel.mainAmps, panel.busAmps].filter(amps => amps > 0));

function circuitChecks(panel: Panel, { start, circuit }: Holder): PanelCheck[] {
  const system = sysOf(panel);
  const { wire, amps, poles, va } = circuit;
  const found: PanelCheck[] = [];
  const say = (level: PanelCheck['level'], words: string) =>
    found.push({ slot: start, level, msg: `Circuit ${start}: ${words}` });
  const ampacity = wireAmps(wire);
  const current = currentOf(va, poles, system);
  if (wire && !ampacity) say('info', `wire size "${wire}" not recognised (use 14, 12, 10 … 4/0, 250 …)`);
  // A breaker equal to the ampacity passes. Ampacity is falsy for a wire that is not recognised,
  // which gets the note above instead.
  if (ampacity && amps > ampacity) {
    const conductor = `${sizeName(wireSize(wire))} ${isAluminum(wire) ? 'aluminum' : 'copper'}`;
    say('warn', `${amps} A breaker on ${conductor} (good for ${ampacity} A at 75 °C). Check the wire size.`);
  }
  if (amps && !BREAKERS.includes(amps)) say('info', `${amps} A is not a standard breaker size`);
  // Exactly 80 % passes: 1,920 VA on one pole at 120 V is 16 A, the limit for a 20 A breaker. A
  // breaker of 0 A skips this and the size check.
  if (amps && current > 0.8 * amps)
    say('warn', `load ${current.toFixed(1)} A is over 80 % of the ${amps} A breaker`);
  if (poles > system.phases.length) say('warn', `a ${poles}-pole breaker needs ${poles} phases`);
  if (poles === 1 && phaseOfSlot(panel, start) === system.highLeg)
    say('warn', `single-pole circuit on the high leg (${system.highLeg}) — that's about 208 V to neutral`);
  return found;
}

export function checks(panel: Panel): PanelCheck[] {
  const found = breakersOf(panel).flatMap(held => circuitChecks(panel, held));
  if (interruptingProblem(panel.aic))
    found.push({
      level: 'info',
      msg: `Interrupting rating "${panel.aic}" not recognised (use 10,000, 22 kA …)`,
    });
  // Without a main or bus rating the limit is Infinity, so neither message about the busiest phase
  // can appear.
  const [limit, { total, imbalance, maxPhaseAmps: busiest }] = [ratingLimit(panel), totals(panel)];
  if (busiest > limit) {
    const word = panel.main === 'mlo' ? 'bus' : 'main';
    found.push({
      level: 'warn',
      msg: `Connected load on the busiest phase (${Math.round(busiest)} A) is over the ${limit} A ${word} rating`,
    });
  } else if (busiest > 0.8 * limit) {
    const share = Math.round((busiest / limit) * 100);
    found.push({ level: 'info', msg: `Busiest phase is at ${share} % of the ${limit} A rating` });
  }
  // Rounding keeps floating-point noise from lifting an exact 20 % over the limit. Loads of 1,100
  // and 900 VA have a mean of 1,000 and differ by 200, which is 20 % and gives no note.
  if (total > 0 && roundTo(imbalance, 9) > 20) {
    found.push({
      level: 'info',
      msg: `Phases are ${Math.round(imbalance)} % out of balance — moving a load to the lightest phase would even it out`,
    });
  }
  return found;
}

const WHOLE = new Intl.NumberFormat('en-US', { maximumFractionDigits: 0 });
/**
 * The fallback prints NaN as 0.
 */
export const fmtVA = (va: number): string => WHOLE.format(va || 0);
