// Undo and redo. Editors with documents of their own answer first; otherwise the timeline is put
// back. What is not on the timeline (looks, names, parameters) is not undone.
import type { FeatureRecord } from '../../engine/kernel/types';
import { UndoStack } from '../../base/undo-stack';
import { toast } from '../../ui/messages';
import { A } from '../state';
import { evaluateParams } from '../params/propagate';
import { rebuild } from './rebuild';
import type { PackedFeature, UndoSnapshot } from './state';
import { markChanged } from './title';

const STEPS = 300;

/** Texts longer than this are held by the record and its snapshots together. */
const LONG = 2000;

type Way = 'undo' | 'redo';

export interface UndoEditor {
  /** False when the design is meant: the editor has nothing open, or the next step that way is one of the design. */
  ready?(way?: Way): boolean;
  /** False when there was nothing to undo and the editor did not say so itself. */
  undo(): boolean | void;
  redo(): boolean | void;
  /** How many steps lie behind and ahead. */
  steps?(): [back: number, forth: number];
}

const editors: Record<string, UndoEditor> = {};

/** `place` is the workspace or the mode in which the editor answers; a workspace goes first. */
export function addUndoEditor(place: string, editor: UndoEditor): void {
  editors[place] = editor;
}

function editor(way?: Way): UndoEditor | undefined {
  return [A.workspace ?? 'design', A.mode]
    .map(place => editors[place])
    .find(e => e && e.ready?.(way) !== false);
}

/** Grows with each step of the design, also where the oldest are no longer kept. */
export const stepOfDesign = (): number => A.history.at(-1)?.n ?? 0;

/** Told which step came to nothing: the next one gets its number. */
export const stepDropped: ((n: number) => void)[] = [];

/** What is shown with the timeline and may have to go back with it. */
export const besideTimeline: {
  take(): unknown;
  restore(state: unknown, before: FeatureRecord[]): void;
}[] = [];

/** The parameter that was changed after the last step, or by a script within it. */
let parameter = '';
let isWithin = false;
export function parameterChanged(name: string, within = false): void {
  parameter = name;
  isWithin = within;
}

export function snapshot(): void {
  parameter = '';
  timelineSteps().push();
  markChanged();
}

/** Before a change that may come to nothing. The answer takes the step back if it has, steps to redo included. */
export function tentativeStep(): (touched: boolean) => void {
  const [future, dirty] = [[...A.future], A.dirty];
  snapshot();
  const step = A.history.at(-1);
  return touched => {
    const now = take();
    const same =
      now.m === step?.m && now.f.length === step.f.length && now.f.every((f, i) => f === step.f[i]);
    if (!same || A.history.at(-1) !== step) return;
    A.history.pop();
    for (const tell of stepDropped) tell(step.n);
    isWithin = false;
    A.future.push(...future);
    if (!touched) A.dirty = dirty;
  };
}

export function undo(): void {
  const other = editor('undo');
  if (other) {
    if (other.undo() === false) toast('Nothing to undo');
  } else if (!undoTimeline()) toast('Nothing to undo');
  else if (parameter)
    toast(
      `${isWithin ? 'The script' : 'The step before that'} was undone — parameters are not, and ${parameter} stays as it is`,
    );
  parameter = '';
}

/** Whichever editor is on show. False when there was nothing to undo. */
export const undoTimeline = (): boolean => timelineSteps().undo();

export function redo(): void {
  const other = editor('redo');
  if (other) other.redo();
  else timelineSteps().redo();
}

export function undoSteps(): [back: number, forth: number] {
  const other = editor();
  return other ? (other.steps?.() ?? [1, 1]) : timelineSteps().steps();
}

const timelineSteps = () => new UndoStack({ take, restore, limit: STEPS }, A.history, A.future);

function restore(shot: UndoSnapshot): void {
  const before = A.features;
  A.features = shot.f.map(unpack);
  showUnusedSketches(before);
  A.marker = shot.m;
  for (const [i, state] of shot.beside?.entries() ?? []) besideTimeline[i].restore(state, before);
  A.selection = [];
  // Parameters may have moved on since the snapshot.
  evaluateParams();
  markChanged();
  rebuild();
}

/** A command hides the sketch that it builds on; without its feature there may be nothing else to see. */
function showUnusedSketches(before: FeatureRecord[]): void {
  const [then, now] = [usedSketches(before), usedSketches(A.features)];
  for (const id of then) if (!now.includes(id)) A.hidden.sketches.delete(id);
  if (A.autoHideSketch === false) return;
  for (const id of now) if (!then.includes(id)) A.hidden.sketches.add(id);
}

/** The sketches that features are built on, in whichever field each names them. */
export function usedSketches(features: FeatureRecord[]): string[] {
  const sketches = new Set(features.flatMap(f => (f.type === 'sketch' ? [f.id] : [])));
  const named = (f: FeatureRecord) =>
    [f.sketch, f.sketch2, f.path, f.sketches, f.members].flat().map(item => item?.s ?? item);
  return features.flatMap(named).filter(id => sketches.has(id));
}

/** For what is not undone but named by the timeline: every step holds the new name. */
export function changeSnapshots(change: (f: FeatureRecord) => void): void {
  const known = new Map<PackedFeature, PackedFeature>();
  const changed = (item: PackedFeature) => {
    const f = unpack(item);
    change(f);
    known.set(item, pack(f));
    return known.get(item)!;
  };
  for (const shot of [...A.history, ...A.future])
    shot.f = shot.f.map(item => known.get(item) ?? changed(item));
}

function take(): UndoSnapshot {
  const before = new Map((A.history.at(-1) ?? A.future.at(-1))?.f.map(item => [item.text, item]));
  const f = A.features.map(feature => {
    const item = pack(feature);
    const same = before.get(item.text);
    return same?.long.every((text, i) => text === item.long[i]) ? same : item;
  });
  return { n: stepOfDesign() + 1, f, m: A.marker, beside: besideTimeline.map(part => part.take()) };
}

function pack(feature: FeatureRecord): PackedFeature {
  const long: string[] = [];
  const text = JSON.stringify(feature, (_key, value) =>
    typeof value === 'string' && value.length > LONG ? { $long: long.push(value) - 1 } : value,
  );
  return { text, long };
}

const unpack = ({ text, long }: PackedFeature): FeatureRecord =>
  long.length
    ? JSON.parse(text, (_key, value) =>
        value && typeof value.$long === 'number' ? long[value.$long] : value,
      )
    : JSON.parse(text);
