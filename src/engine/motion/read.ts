// Motion links and the motion study as they come from a design file.
import type { Keyframe, MotionLink, MotionStudy } from './types';

const numbers = (list: unknown): list is number[] => Array.isArray(list) && list.every(Number.isFinite);

const texts = (record: unknown): boolean =>
  Object.values((record ?? {}) as object).every(text => typeof text === 'string');

export const readLinks = (list: (Partial<MotionLink> | null)[]): MotionLink[] =>
  list.filter(
    (link): link is MotionLink =>
      typeof link?.j1 === 'string' &&
      typeof link.j2 === 'string' &&
      numbers(link.table ?? []) &&
      texts(link.exprs),
  );

export const studySteps = (given: unknown): number => Math.max(2, Number(given) || 100);

/** The whole pairs of a list, by step. */
export const keyframesOf = (list: unknown): Keyframe[] =>
  (Array.isArray(list) ? list : [])
    .filter((pair): pair is Keyframe => numbers(pair) && pair.length === 2)
    .sort((a, b) => a[0] - b[0]);

export function readStudy({ steps, joints, mode, pos }: Partial<MotionStudy>): MotionStudy {
  return {
    steps: studySteps(steps),
    joints: Object.fromEntries(Object.entries(joints ?? {}).map(([id, keys]) => [id, keyframesOf(keys)])),
    mode: mode === 'loop' || mode === 'pingpong' ? mode : 'once',
    pos: Number.isFinite(pos) ? pos : undefined,
  };
}
