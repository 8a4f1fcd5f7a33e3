// Features that hung or crashed the kernel. Each fails at once from then on, until it is changed.
import { evaluation } from '../evaluation';
import { onKernelCrash, onKernelReplaced, shapeInHand } from '../occt';
import type { BodyRecord, FeatureRecord, KernelShape } from '../types';
import { kernelText } from './failure';
import { sigOf } from './signature';

interface Halt {
  /** A crash is over in a moment, so it is also tried again when anything before it has changed. */
  crash: boolean;
  /** Nothing was wrong with it, but what it had built went with the kernel. */
  isSpared: boolean;
  /** The records that it was seen with. */
  records: string;
}

const STOPPED = 'Stopped because it took too long — change its values, or use Compute All to try it again';
export const SPARED =
  'Left out since the Stop, as it takes a while — it comes back with the next long work, or with Compute All';

const halts = new Map<string, Halt[]>();
const makers = new WeakMap<KernelShape, FeatureRecord>();
let timeline: readonly FeatureRecord[] = [];

function recordsOf(f: FeatureRecord, crash: boolean): string {
  const at = crash && f.type !== 'import' ? timeline.findIndex(other => other.id === f.id) : 0;
  const before = timeline.slice(0, Math.max(0, at));
  const built = [...before, f].map(({ name, group, exprs, ...values }) => values as FeatureRecord);
  return built.map(record => sigOf(record, timeline).text).join();
}

/** Undo may bring back values that were halted before, so all of them are kept. */
function halt(f: FeatureRecord, crash: boolean, isSpared = false): void {
  halts.set(f.id, [...(halts.get(f.id) ?? []), { crash, isSpared, records: recordsOf(f, crash) }]);
}

const haltOf = (f: FeatureRecord) =>
  halts.get(f.id)?.find(({ crash, records }) => records === recordsOf(f, crash));

/** Regeneration says which timeline it walks. */
export function watchTimeline(features: readonly FeatureRecord[]): void {
  timeline = features;
}

export const isInTimeline = (id: string): boolean => timeline.some(f => f.id === id);

/** A shape that hangs the kernel only when it is drawn or measured is its maker's fault. */
export function noteMaker(f: FeatureRecord, bodies: readonly BodyRecord[]): void {
  for (const { shape } of bodies) if (shape && !makers.has(shape)) makers.set(shape, f);
}

/** Why the feature is not tried, if it is not. */
export function haltText(f: FeatureRecord): string | undefined {
  const found = haltOf(f);
  if (found?.isSpared) return SPARED;
  return found && (found.crash ? kernelText(f.type) : STOPPED);
}

export interface Work {
  f: FeatureRecord;
  /** Milliseconds that the kernel has spent on it. */
  ms: number;
}

/** What the kernel is busy with, or was when it was broken off: then no `finally` has run. */
export function workInHand(): Work | null {
  const { CUR } = evaluation;
  const { shape, since } = shapeInHand;
  const f = CUR?.f ?? (shape && makers.get(shape));
  return f ? { f, ms: performance.now() - (CUR?.since ?? since) } : null;
}

/** `features` is the timeline that it stands in. */
export function markStopped(f: FeatureRecord, features = timeline): void {
  timeline = features;
  halt(f, false);
}

/** After a Stop of other work: it waits until somebody asks for work that takes long. */
export function spare(f: FeatureRecord, features: readonly FeatureRecord[]): void {
  timeline = features;
  halt(f, false, true);
}

export function forgetSpared(): void {
  for (const [id, list] of halts)
    halts.set(
      id,
      list.filter(({ isSpared }) => !isSpared),
    );
}

export function stoppedAmong(features: readonly FeatureRecord[]): FeatureRecord[] {
  timeline = features;
  return features.filter(f => haltText(f) === STOPPED);
}

export const forgetHalts = (): void => halts.clear();

onKernelCrash(() => {
  const work = workInHand();
  if (work) halt(work.f, true);
});
onKernelReplaced(() => {
  evaluation.CUR = null;
  evaluation.opTargets = null;
});
