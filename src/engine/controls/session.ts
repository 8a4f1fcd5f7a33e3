// One run of the simulator: its state, and what is kept from scan to scan for charts, alarms and breaks.
import { alarmItems, trendTags } from './lists/screens';
import { sheetsOf } from './project';
import { type ScanResult, simulate } from './scan';
import { getBit, getNum, isBitRef } from './tags/access';
import { entryOf, newSimState, type PlcSimState } from './tags/state';
import type { ControlProject } from './types';

/** At simulated time `t`; `b` tells a bit. */
export interface TrendSample {
  t: number;
  v: number;
  b: boolean;
}

export interface PlcSimSession {
  st: PlcSimState;
  /** Null before the first scan. */
  res: ScanResult | null;
  paused: boolean;
  /** Simulated time per real time. */
  speed: number;
  /** By reference, oldest first. */
  hist: Map<string, TrendSample[]>;
  histAt: number;
  /** When each screen alarm that is on came on. */
  alarmAt: Map<string, number>;
  /** The values of the breaks after the scan before. */
  prev: Map<string, number> | null;
  /** The break that paused the run. */
  why: string;
  /** A practice fault hides the power flow. */
  blind?: boolean;
}

const SAMPLE_MS = 100;
const MAX_SAMPLES = 1200;

const memory = () => ({
  st: newSimState(),
  res: null,
  hist: new Map(),
  histAt: -1e9,
  alarmAt: new Map(),
  prev: null,
  why: '',
});

export const newSession = (): PlcSimSession => ({ ...memory(), paused: false, speed: 1 });

/** A practice fault stays. */
export function resetSession(sim: PlcSimSession): void {
  const { wfault } = sim.st;
  Object.assign(sim, memory());
  sim.st.wfault = wfault;
}

/** 1 or 0 for a bit. */
export const readingOf = (st: PlcSimState, ref: string): number =>
  isBitRef(st, ref) ? Number(getBit(st, ref)) : getNum(st, ref);

function sample(sim: PlcSimSession, refs: Set<string>): void {
  const { st, hist } = sim;
  sim.histAt = st.ms;
  for (const ref of hist.keys()) if (!refs.has(ref)) hist.delete(ref);
  for (const ref of refs) {
    const samples = entryOf(hist, ref, () => []);
    samples.push({ t: st.ms, v: readingOf(st, ref), b: isBitRef(st, ref) });
    if (samples.length > MAX_SAMPLES) samples.shift();
  }
}

function testBreaks(sim: PlcSimSession, breaks: ReadonlySet<string>): void {
  const now = new Map([...breaks].map(ref => [ref, readingOf(sim.st, ref)]));
  for (const [ref, value] of now) {
    const before = sim.prev?.get(ref) ?? value;
    if (before === value) continue;
    sim.paused = true;
    sim.why = `${ref} changed from ${before} to ${value}`;
  }
  sim.prev = now;
}

export function scanSession(
  project: ControlProject,
  sim: PlcSimSession,
  dtMs: number,
  breaks: ReadonlySet<string> = new Set(),
): void {
  const { st, alarmAt } = sim;
  sim.res = simulate(project, st, dtMs);
  const widgets = sheetsOf(project, 'hmi').flatMap(sheet => sheet.widgets);
  for (const { tag } of widgets.filter(({ type }) => type === 'alarms').flatMap(alarmItems)) {
    if (getBit(st, tag)) entryOf(alarmAt, tag, () => st.ms);
    else alarmAt.delete(tag);
  }
  if (st.ms - sim.histAt >= SAMPLE_MS) {
    const onScreens = widgets.filter(({ type }) => type === 'trend').flatMap(trendTags);
    sample(sim, new Set([...(project.trend ?? []), ...onScreens]));
  }
  testBreaks(sim, breaks);
}

/** Changes with whatever a sheet can show of the tags; timers count in tenths of a second. */
export function stateSignature(st: PlcSimState): string {
  const { bits, inputs, forces, nums, counters, arrays, stErr, strs } = st;
  return JSON.stringify([
    [bits, inputs, forces, nums, counters, arrays, stErr, strs].map(table => [...table]),
    [...st.timers].map(([name, { acc, pre, en, dn, tt }]) => [name, Math.round(acc / 100), pre, en, dn, tt]),
    [...st.udt.values()].map(members => [...members.values()]),
    st.fault,
  ]);
}
