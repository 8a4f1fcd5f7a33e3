// The test rig: a fresh machine and a fresh run of the user's program, stepped together as fast as they go.
import { learnNames } from '../../controls/lists/names';
import { simulate } from '../../controls/scan';
import { newSimState } from '../../controls/tags/state';
import type { ControlProject, MachineSheet } from '../../controls/types';
import { isOperator, type MachinePart, PARTS2, type PartOf, type PartType, partsOf } from '../parts';
import { bit } from '../physics/signals';
import { step } from '../physics/step';
import { type MachinePartState, type MachineState, newState, stateOf } from '../state';

/** Seconds. */
export const RIG_STEP = 0.02;
/** Some waits follow a part's travel time; one typed absurdly long must not hang the window. */
const LONGEST_WAIT = 600;
const REMAKE = 'Make the machine again from the Machine menu.';

/** A requirement that is not met; the message is for the learner. */
export class Fail extends Error {}

export type ChallengeCheck = [name: string, script: (rig: Rig) => void];

export interface Challenge {
  /** 1 is the easiest. */
  level: number;
  learn: string;
  /** A check that something stops or never happens also expects the motion, or doing nothing would pass it. */
  checks: ChallengeCheck[];
}

type Test = () => unknown;
type Slot<Part> = { [F in keyof Part]: Part[F] extends string ? F : never }[keyof Part];

const stepsIn = (seconds: number) => Math.round(Math.min(seconds, LONGEST_WAIT) / RIG_STEP);

export class Rig {
  readonly proj: ControlProject;
  readonly sh: MachineSheet;
  readonly st = newSimState();
  readonly ms: MachineState;
  t = 0;
  readonly binned: { tall: boolean; bin: string }[] = [];
  /** Boxes on the floor. */
  lost = 0;
  private readonly seen = new Set<number>();
  /** Run after every step. */
  private readonly rules: (() => void)[] = [];

  constructor(proj: ControlProject, sheet: MachineSheet) {
    this.proj = proj;
    this.sh = sheet;
    this.ms = newState(sheet);
    learnNames(proj, this.st);
  }

  parts<K extends PartType>(type: K): PartOf<K>[] {
    return partsOf(this.sh, type);
  }

  part<K extends PartType>(type: K, i = 0): PartOf<K> {
    const part = this.parts(type)[i];
    if (part) return part;
    const kind = PARTS2[type].name.toLowerCase();
    throw new Fail(`This machine has no ${kind} any more, so it cannot be checked. ${REMAKE}`);
  }

  S(part: MachinePart): MachinePartState {
    return stateOf(this.ms, part);
  }

  btn(text: string): MachinePart {
    const button = this.sh.parts.find(part => isOperator(part) && part.text.toUpperCase() === text);
    if (button) return button;
    throw new Fail(`The ${text} button is missing from this machine. ${REMAKE}`);
  }

  /** Whether the program drives that output of the part. */
  out<Part extends MachinePart>(part: Part, slot: Slot<Part>): boolean {
    return bit(this.st, part[slot] as string);
  }

  lamp(i: number): boolean {
    return this.out(this.part('lamp', i), 'tag');
  }

  step(dt = RIG_STEP): void {
    step(this.sh, this.ms, this.st, dt);
    simulate(this.proj, this.st, dt * 1000);
    this.t += dt;
    if (this.st.fault) throw new Fail(`The PLC stopped with a fault: ${this.st.fault}`);
    for (const { id, gone, taken, tall, binned } of this.ms.boxes) {
      if (!gone || taken || this.seen.has(id)) continue;
      this.seen.add(id);
      if (binned) this.binned.push({ tall, bin: binned });
      else this.lost++;
    }
    for (const rule of this.rules) rule();
  }

  /** `afterEach` looks at the machine after every step. */
  run(seconds: number, afterEach?: () => void): void {
    for (let n = stepsIn(seconds); n > 0; n--) {
      this.step();
      afterEach?.();
    }
  }

  until(test: Test, timeout: number): boolean {
    for (let n = stepsIn(timeout); n > 0 && !test(); n--) this.step();
    return !!test();
  }

  press(...texts: string[]): void {
    for (const text of texts) this.S(this.btn(text)).pressed = true;
  }

  release(...texts: string[]): void {
    for (const text of texts) this.S(this.btn(text)).pressed = false;
  }

  tap(text: string, hold = 0.2): void {
    this.press(text);
    this.run(hold);
    this.sw(text, false);
  }

  sw(text: string, on: boolean): void {
    this.S(this.btn(text)).pressed = on;
    this.run(0.06);
  }

  must(condition: unknown, message: string): void {
    if (!condition) throw new Fail(message);
  }

  always(test: Test, message: string): void {
    this.rules.push(() => this.must(test(), message));
  }

  /** Tells, later on, whether the test has held after any step since now. */
  ever(test: Test): () => boolean {
    let held = false;
    this.rules.push(() => (held ||= !!test()));
    return () => held;
  }
}

export const near = (value: number, to: number, within: number): boolean => Math.abs(value - to) <= within;
export const boxes = (n: number, sort = ''): string => `${n} ${sort}${sort && ' '}box${n === 1 ? '' : 'es'}`;
