// What regeneration is busy with. Feature code reads it through the functions below, so that it
// need not know regeneration itself. One feature is evaluated at a time.
import { roundTo } from '../../base/numbers';
import type { Vec3 } from '../../base/vec';
import type { BodyRecord, FeatureRecord, KernelShape, PickFingerprint, Ride } from './types';

export interface CurrentFeature {
  f: FeatureRecord;
  /** Fingerprints of the picks found so far, by the key of their point. */
  refs: Record<string, PickFingerprint>;
  /** Picks that were found at another place than the record says: [old, new]. */
  remap: [Vec3, Vec3][];
  /** The bodies that a join has taken in because it touches them. */
  joined?: string[];
  /** Those that it touches in other components. */
  apart?: string[];
  /** Bodies that a cut met without taking anything away. */
  spared?: string[];
  /** The bodies that a hole was put on, or a sketch. */
  home?: string[];
  /** How what it stands on has been moved: the face under a sketch or a plane. */
  ride?: Ride;
  /** The body on which a point, an edge or a face was picked, the first where there are several. */
  picked?: string;
  /** How many walls of those a hole without a depth runs through. */
  walls?: number;
  /** It takes material from whatever it meets: nobody has named the bodies. */
  unasked?: boolean;
  /** Picks that were not found on one of the bodies. */
  lost?: Vec3[];
  /** The feature has told of those itself. */
  toldLost?: boolean;
  /** By the keys of picked points, where the pieces of what was picked are. */
  pieces?: Record<string, Vec3[]>;
  /** What it joins to other bodies, cuts from them or intersects with them. */
  tools?: KernelShape[];
  /** Fields of the record that say where a pick lies now. */
  now?: Record<string, unknown>;
  warn?: string[];
  /** When its evaluation began, by `performance.now()`. */
  since?: number;
}

export const evaluation = {
  /** The feature being regenerated; null at all other times, when lookups neither note nor heal. */
  CUR: null as CurrentFeature | null,
  /** The only bodies that the feature may cut; null for any. */
  opTargets: null as string[] | null,
  /** New bodies go into this component. */
  component: null as string | null,
  /** Those that it is evaluated against. */
  bodies: [] as readonly BodyRecord[],
  /** Of those that were meshes once, by their keys: how they lay when the feature began. */
  marks: new Map<string, Record<string, Vec3>>(),
  bodyCounter: 0,
  /** Whether long mesh work is left to the caller of the regeneration. */
  defer: false,
  /** What the user calls the bodies that have been renamed, by key. */
  names: {} as Record<string, string>,
  /** The timeline that is regenerated. */
  features: [] as readonly FeatureRecord[],
};

/** Fields of its record that have followed the model. What is built inside an inserted design has no record here. */
export function keepInRecord(f: Pick<FeatureRecord, 'id'>, fields: Record<string, unknown>): void {
  const current = evaluation.CUR;
  if (current?.f === f) current.now = { ...current.now, ...fields };
}

/** For a sentence that the user reads. In an assembly the numbers of bodies tell little. */
export function calledBody({ key, name, comp }: Pick<BodyRecord, 'key' | 'name' | 'comp'>): string {
  const home = comp && evaluation.features.find(({ id }) => id === comp)?.name;
  return evaluation.names[key] || (home && name ? `${home} › ${name}` : name || 'the body');
}

/** Adds a warning to the feature being regenerated. */
export function warn(text: string): void {
  const current = evaluation.CUR;
  if (current) (current.warn ??= []).push(text);
}

/** For a feature that works without something that was picked. */
export function warnLost(text: string): void {
  warn(text);
  if (evaluation.CUR) evaluation.CUR.toldLost = true;
}

/**
 * A size that the record lacks is a standard one. So is a 0, which a parameter may bring, an empty text, or a null,
 * which is how a file keeps what was no number, but never in silence.
 */
export function sizeOr(value: unknown, standard: number, name: string): number {
  if (value === undefined) return standard;
  const size = Number(value);
  if (size) return size;
  warn(`The ${name} is ${noNumber(value) ?? '0'}, so ${roundTo(standard, 3)} is built instead`);
  return standard;
}

const noNumber = (value: unknown): string | undefined =>
  value === '' || value === null ? 'empty' : Number.isNaN(Number(value)) ? 'no number' : undefined;

/** An offset or an angle, which may be 0, and is where the record lacks it. What is no number is 0 too, but never in silence. */
export function orZero(value: unknown, name: string): number {
  const is = value === undefined ? undefined : noNumber(value);
  if (is) warn(`The ${name} is ${is}, so it counts as 0`);
  return is ? 0 : Number(value ?? 0);
}

/** For what may be left out, such as a clearance or a rounding. */
export const orNone = (value: unknown, name: string): number => atLeast(0, orZero(value, name), name);

/** For sizes that nothing can be built with below 0. */
export function lengthOr(value: unknown, standard: number, name: string): number {
  const size = sizeOr(value, standard, name);
  if (size < 0) throw new Error(`The ${name} must be more than 0`);
  return size;
}

/** For sizes that count as the least that can be built where they are smaller. */
export function atLeast(least: number, size: number, name: string): number {
  if (size < least) warn(`The ${name} cannot be ${roundTo(size, 4)}, so ${least} is built instead`);
  return Math.max(least, size);
}

/** "Body1", "Body2" and so on, in timeline order. */
export const nextBodyName = (): string => 'Body' + ++evaluation.bodyCounter;
