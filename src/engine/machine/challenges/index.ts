// The challenges, one for each ready-made machine, and how a program is marked against them.
import type { ControlProject, MachineSheet } from '../../controls/types';
import { conveyor, sorter } from './belts';
import { door, lift } from './hoists';
import { fan, starter, table } from './motors';
import { press } from './press';
import { oven, tank } from './process';
import { type Challenge, type ChallengeCheck, Fail, Rig } from './rig';
import { traffic } from './traffic';

export { type Challenge, Fail, Rig } from './rig';
export { sharedTags } from './shared-tags';

/** By the key of the preset. */
export const CHALLENGES: ReadonlyMap<string, Challenge> = new Map(
  Object.entries({ starter, conveyor, tank, traffic, door, fan, oven, sorter, table, lift, press }),
);

/** Easiest first. */
export const ORDER: string[] = [...CHALLENGES].sort(([, a], [, b]) => a.level - b.level).map(([key]) => key);

export interface CheckResult {
  name: string;
  pass: boolean;
  why: string;
}

export interface ChallengeResult {
  results: CheckResult[];
  passed: number;
  total: number;
  stars: number;
}

export function stars(passed: number, total: number): number {
  const share = total ? passed / total : 0;
  return [0.4, 0.7, 1].filter(least => share >= least).length;
}

function runCheck([name, script]: ChallengeCheck, rig: Rig): CheckResult {
  try {
    script(rig);
    return { name, pass: true, why: '' };
  } catch (error) {
    const { message } = error as Error;
    return { name, pass: false, why: error instanceof Fail ? message : `The check itself broke: ${message}` };
  }
}

/** Only reads the project. Null for a machine without a challenge. */
export function runChallenge(project: ControlProject, sheet: MachineSheet): ChallengeResult | null {
  const challenge = CHALLENGES.get(sheet.preset ?? '');
  if (!challenge) return null;
  const results = challenge.checks.map(check => runCheck(check, new Rig(project, sheet)));
  const [passed, total] = [results.filter(result => result.pass).length, results.length];
  return { results, passed, total, stars: stars(passed, total) };
}

export const scoreOf = ({ scores = {} }: ControlProject, preset = '') =>
  Object.hasOwn(scores, preset) ? scores[preset] : undefined;

/** Keeps the result if it is the best so far, and says how it compares. */
export function keepScore(
  project: ControlProject,
  preset: string,
  { stars, passed, total }: ChallengeResult,
): 'first' | 'better' | 'no better' {
  const best = scoreOf(project, preset);
  if (best && passed <= best.passed) return 'no better';
  (project.scores ??= {})[preset] = { stars, passed, total };
  return best ? 'better' : 'first';
}
