// The state after every position of the timelines regenerated before. Entries share the kernel
// shapes with results and with each other; everything else is copied on the way in and out.
import type { SheetMetalState } from '../../sheetmetal/types';
import { evaluation } from '../evaluation';
import { forgetMeshWork } from '../mesh-work';
import { onKernelReplaced } from '../occt';
import type { BodyRecord, FeatureRecord, RegenResult } from '../types';
import { forgetHalts } from './halted';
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
  trail: Trail;
  state: RegenState;
  said: Said;
  counter: number;
}

let cache: Entry[] = [];

/** Everything is computed again, also the features that were stopped. */
export function clearRegenCache(): void {
  cache = [];
  forgetHalts();
  forgetMeshWork();
}
onKernelReplaced(() => {
  cache = [];
});

/** How many records from the start are known, with their state; `trail` leads on from there. */
export function lookUp(head: Trail, features: FeatureRecord[], upto: number) {
  let trail = head;
  let known = 0;
  for (; known < upto; known++) {
    const entry = cache[known];
    if (!entry || !sameSignature(entry.trail, sigOf(features[known], features))) break;
    if (!sameTrail(entry.trail.before, trail) || !isCalled(features[known], known)) break;
    // Linked to the new trail, so that the next comparison ends at once.
    entry.trail.before = trail;
    trail = entry.trail;
  }
  if (known) evaluation.bodyCounter = cache[known - 1].counter;
  return { known, trail, state: known ? copyState(cache[known - 1].state) : null };
}

/** Whether the states from here on go by the name that a feature has now. */
function isCalled({ id, name }: FeatureRecord, position: number): boolean {
  const { trail } = cache[position];
  if (trail.name === name) return true;
  const states = cache.slice(position).map(({ state }) => state);
  if (!callAnew(states, { id, from: trail.name, to: name })) return false;
  trail.name = name;
  return true;
}

/** For a record that is built for the first time, as when a design is opened again: it knows no names yet. */
export const saidBefore = (position: number): Said => cache[position].said;

export function store(position: number, trail: Trail, state: RegenState, said: Said): void {
  // What followed another record here can hardly be met again, and holds the shapes of a closed design.
  cache.length = position;
  cache[position] = { trail, state: copyState(state), said, counter: evaluation.bodyCounter };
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
