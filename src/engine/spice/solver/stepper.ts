// Carries a circuit through time in steps as long as its error allows: the trapezoidal rule on smooth
// stretches, and backward Euler, which cannot ring, after a corner of a source or a step that was cut.
import { clamp } from '../../../base/numbers';
import { nextCorner } from '../sources';
import type { SourceSpec } from '../types';
import { fmtEng } from '../values';
import { newton, solveAfresh } from './newton';
import { type AssemblyMode, DC, driveAt, heldAt, type System } from './system';

/** The error allowed in one step: a share of the largest value so far, and a floor in volts or amperes. */
const RELATIVE = 2e-5;
const FLOOR = { volts: 1e-6, amperes: 1e-9 };
/** The junctions' capacitances are only watched so closely that no step leaps over a switching. */
const PARASITIC_VOLTS = 0.02;
/** After a corner nothing is known of the error, so the first step is this share of the usual one. */
const FIRST_STEP = 1e-3;
/** The shortest step as a share of the usual one, and how far it may grow while the circuit clings to a brink. */
const SHORTEST = { least: 1e-7, most: 1e-3, growth: 1.5 };
const EULER_STEPS = 2;
const STEPS_PER_SINE = 20;
const MOST_TRIALS = 24;
const MOST_STEPS = 500_000;

/** The last divided differences of what a store holds. */
interface Trend {
  slope: number;
  bend: number;
  peak: number;
}

export class Stepper {
  x: Float64Array;
  /** The last accepted step. */
  mode: AssemblyMode = DC;
  cuts = 0;
  private sys: System;
  private eulerOnly: boolean;
  private sources: SourceSpec[];
  private trends: Trend[];
  private longest: number;
  /** Times closer than this are one. */
  private instant: number;
  private corner = 0;
  private next = 0;
  /** Steps since the last corner, and the lengths of the last two. */
  private known = 0;
  private before = [0, 0];
  private eulerLeft = 0;
  private shortestShare = SHORTEST.least;

  constructor(sys: System, x: Float64Array, step: number, tstop: number, eulerOnly: boolean) {
    this.sys = sys;
    this.x = x;
    this.eulerOnly = eulerOnly;
    for (const store of sys.stores) store.held = heldAt(store, x);
    this.trends = sys.stores.map(() => ({ slope: 0, bend: 0, peak: 0 }));
    // A circuit without memory does not care what its sources did between two outputs.
    this.sources = sys.stores.length ? sys.elems.flatMap(e => ('src' in e ? [e.src] : [])) : [];
    const sines = this.sources.flatMap(src => (src.type === 'sin' ? [1 / src.freq / STEPS_PER_SINE] : []));
    this.longest = Math.min(step, tstop, ...sines);
    this.instant = 1e-14 * tstop;
  }

  advanceTo(target: number): void {
    for (let steps = 0; this.mode.t < target - this.instant; steps++) {
      if (steps > MOST_STEPS) throw new Error('The simulation is taking too many steps');
      if (this.mode.t >= this.corner - this.instant) this.turnCorner();
      this.step(this.corner < target - this.instant ? this.corner : target);
    }
  }

  private turnCorner(): void {
    const now = this.mode.t;
    this.corner = Math.min(...this.sources.map(src => nextCorner(src, now + 2 * this.instant)));
    this.next = Math.max(this.instant, FIRST_STEP * Math.min(this.longest, this.corner - now));
    this.known = 0;
    this.eulerLeft = EULER_STEPS + 1;
  }

  /** One accepted step towards `end`. */
  private step(end: number): void {
    const now = this.mode.t;
    const rest = end - now;
    // A jump that no store slows down, such as an op-amp's, has the same error at any step.
    const shortest = Math.max(this.instant, this.shortestShare * this.longest);
    for (let trial = 0; trial < MOST_TRIALS; trial++) {
      // Two even steps rather than a long one and a sliver.
      const h = rest <= this.next * 1.001 ? rest : Math.min(this.next, rest / 2);
      const mode = { ...DC, h, t: h === rest ? end : now + h, trap: !this.eulerOnly && !this.eulerLeft };
      // Where everything jumps, as when the power comes on, a shorter step brings the solution no nearer.
      const jumps = now === 0 || h <= shortest;
      const x = (newton(this.sys, this.x, mode, 80) ?? (jumps ? solveAfresh(this.sys, mode) : null))?.x;
      if (x && mode.trap && this.rings(x, mode)) {
        this.eulerLeft = EULER_STEPS;
        continue;
      }
      const error = x ? this.errorOf(x, mode) : Infinity;
      const growth = 0.8 * error ** (mode.trap ? -1 / 3 : -1 / 2);
      if (x && (error <= 1 || h <= shortest)) {
        this.next = clamp(Math.min(h * growth, 4 * Math.max(h, this.next / 2)), shortest, this.longest);
        // A comparator about to trip can be held back for ever by ever shorter steps.
        if (trial && h <= shortest)
          this.shortestShare = Math.min(SHORTEST.most, this.shortestShare * SHORTEST.growth);
        else if (h > 100 * shortest) this.shortestShare = SHORTEST.least;
        this.accept(x, mode);
        return;
      }
      this.cuts++;
      this.next = x ? Math.max(shortest, h * clamp(growth, 0.05, 0.5)) : h / 4;
      // An error that is only a little too large is no sign of a kink.
      if (error > 4) this.eulerLeft = EULER_STEPS;
      if (this.next < this.instant) break;
    }
    throw new Error(
      `The simulation stopped at ${fmtEng(now)}s: the circuit could not be solved there. Try a smaller step`,
    );
  }

  /** The local truncation error of the worst store, as a share of what is allowed. */
  private errorOf(x: Float64Array, { h, trap }: AssemblyMode): number {
    if (this.known < 2) return 0;
    const [h1, h2] = this.before;
    const { stores } = this.sys;
    const ofTrap = (h * h * h) / (2 * (h + h1 + h2));
    let worst = 0;
    for (let k = 0; k < stores.length; k++) {
      const store = stores[k];
      const trend = this.trends[k];
      const held = heldAt(store, x);
      const bend = ((held - store.held) / h - trend.slope) / (h + h1);
      const error = trap && !store.parasitic ? ofTrap * (bend - trend.bend) : h * h * bend;
      const allowed = store.parasitic
        ? PARASITIC_VOLTS
        : RELATIVE * Math.max(trend.peak, Math.abs(held)) + (store.br ? FLOOR.amperes : FLOOR.volts);
      worst = Math.max(worst, Math.abs(error) / allowed);
    }
    return worst;
  }

  /** Whether the rule gave some store a rate that its values do not bear out: it would swing for ever. */
  private rings(x: Float64Array, mode: AssemblyMode): boolean {
    const { h } = mode;
    return this.sys.stores.some((store, k) => {
      if (store.parasitic) return false;
      const held = heldAt(store, x);
      const slope = (held - store.held) / h;
      const seen = store.size * (slope + (h * (slope - this.trends[k].slope)) / (h + this.before[0]));
      const drive = driveAt(store, held, mode);
      const floor = 100 * (store.br ? FLOOR.volts : FLOOR.amperes);
      return Math.abs(drive - seen) > 0.1 * Math.max(Math.abs(drive), Math.abs(store.drive)) + floor;
    });
  }

  private accept(x: Float64Array, mode: AssemblyMode): void {
    const { stores } = this.sys;
    for (let k = 0; k < stores.length; k++) {
      const store = stores[k];
      const trend = this.trends[k];
      const held = heldAt(store, x);
      const slope = (held - store.held) / mode.h;
      trend.bend = (slope - trend.slope) / (mode.h + this.before[0]);
      trend.slope = slope;
      trend.peak = Math.max(trend.peak, Math.abs(held));
      store.drive = driveAt(store, held, mode);
      store.held = held;
    }
    this.before = [mode.h, this.before[0]];
    this.known++;
    if (this.eulerLeft) this.eulerLeft--;
    this.x = x;
    this.mode = mode;
  }
}
