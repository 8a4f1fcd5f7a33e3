// The state after every position of the timelines regenerated before. Entries share the kernel
// shapes with results and with each other; everything else is copied on the way in and out.
import type { SheetMetalState } from '../../sheetmetal/types';
import { evaluation } from '../evaluation';
import { forgetMeshWork } from '../mesh-work';
import { onKernelReplaced } from '../occt';
import type { BodyRecord, FeatureRecord, RegenResult } from '../types';
import { forgetHalts, forgetSpared, SPARED } from './halted';
import { callAnew } from './renamed';
import { sameSignature, sameTrail, sigOf, type Trail } from './signature';

/** What grows while a timeline is walked. */
export type RegenState = Pick<
  RegenResult,
  | 'bodies'
  | 'sketches'
  | 'errors'
  | 'warnings'
  | 'notes'
  | 'planes'
  | 'axes'
  | 'points'
  | 'drilled'
  | 'held'
  | 'rides'
  | 'comps'
> & { sm: SheetMetalState };

/** What the evaluation of a feature found out for its record. */
export type Said = { [Key in 'refs' | 'remaps' | 'moved']?: RegenResult[Key][string] };

interface Entry {
  id: string;
  trail: Trail;
  state: RegenState;
  said: Said;
  counter: number;
  /** It went through thousands of faces. */
  isLong: boolean;
}

let cache: Entry[] = [];
/**
 * The timeline that the latest change has replaced, where building it takes long: Cancel and Undo bring it back. One alone,
 * since it may hold some hundred megabytes.
 */
let replaced: Entry[] = [];

/** Everything is computed again, also the features that were stopped. */
export function clearRegenCache(): void {
  cache = [];
  replaced = [];
  forgetHalts();
  forgetMeshWork();
}

/** The next regeneration also builds what was left out after a Stop. */
export function buildSpared(): void {
  forgetSpared();
  for (const entries of [cache, replaced]) {
    const at = entries.findIndex(({ id, state }) => state.errors[id] === SPARED);
    if (at >= 0) entries.length = at;
  }
}

onKernelReplaced(() => {
  cache = [];
  replaced = [];
});

/**
 * How many records from the start are known, with their state; `trail` leads on from there. `isBack`: others were built
 * since.
 */
export function lookUp(head: Trail, features: FeatureRecord[], upto: number) {
  const here = follow(cache, head, features, upto);
  const before = follow(replaced, head, features, here.known < upto ? upto : 0);
  const found = before.known > here.known ? before : here;
  if (found.known < upto || found === before) {
    const known = found.entries.slice(0, found.known);
    replaced = [cache, replaced].find(entries => isWorthKeeping(entries, known, features)) ?? [];
    cache = [...found.entries];
  }
  const { known, trail } = found;
  if (known) evaluation.bodyCounter = cache[known - 1].counter;
  return { known, trail, isBack: found === before, state: known ? copyState(cache[known - 1].state) : null };
}

/** Whether it holds long work that would have to be done again, and is of the same design. */
function isWorthKeeping(entries: Entry[], known: Entry[], features: FeatureRecord[]): boolean {
  const last = entries.findLast(({ isLong }) => isLong);
  return !!last && !known.includes(last) && entries.some(({ id }) => features.some(f => f.id === id));
}

function follow(entries: Entry[], head: Trail, features: FeatureRecord[], upto: number) {
  let trail = head;
  let known = 0;
  for (; known < upto; known++) {
    const entry = entries[known];
    if (!entry || !sameSignature(entry.trail, sigOf(features[known], features))) break;
    if (!sameTrail(entry.trail.before, trail) || !isCalled(features[known], entries, known)) break;
    // Linked to the new trail, so that the next comparison ends at once.
    entry.trail.before = trail;
    trail = entry.trail;
  }
  return { entries, known, trail };
}

/** Whether the states from here on go by the name that a feature has now. */
function isCalled({ id, name }: FeatureRecord, entries: Entry[], position: number): boolean {
  const { trail } = entries[position];
  if (trail.name === name) return true;
  const states = entries.slice(position).map(({ state }) => state);
  if (!callAnew(states, { id, from: trail.name, to: name })) return false;
  trail.name = name;
  return true;
}

/** For a record that is built for the first time, as when a design is opened again: it knows no names yet. */
export const saidBefore = (position: number): Said => cache[position].said;

export function store(
  position: number,
  { id }: FeatureRecord,
  trail: Trail,
  state: RegenState,
  said: Said,
  isLong: boolean,
): void {
  // What followed another record here can hardly be met again, and holds the shapes of a closed design.
  cache.length = position;
  cache[position] = { id, trail, state: copyState(state), said, counter: evaluation.bodyCounter, isLong };
}

const copyState = (s: RegenState): RegenState => ({
  bodies: s.bodies.map((b): BodyRecord => ({ ...b })),
  sketches: { ...s.sketches },
  errors: { ...s.errors },
  warnings: { ...s.warnings },
  notes: { ...s.notes },
  planes: { ...s.planes },
  axes: { ...s.axes },
  points: { ...s.points },
  drilled: { ...s.drilled },
  held: { ...s.held },
  rides: { ...s.rides },
  comps: { list: s.comps.list.map(c => ({ ...c })), active: s.comps.active },
  sm: { ...s.sm },
});
