// A motion study: joint values between keyframes, and where a playing study stands.
import type { Keyframe, MotionStudy } from './types';

const PASS_SECONDS = 4;

/** Linear between keyframes, level before the first and after the last. They are sorted by step. */
export function keyedValue(keys: Keyframe[], position: number): number {
  let value = keys[0][1];
  for (let i = 1; i < keys.length; i++) {
    const [[s0, v0], [s1, v1]] = [keys[i - 1], keys[i]];
    if (s0 <= position && position <= s1)
      return s1 === s0 ? v1 : v0 + ((position - s0) / (s1 - s0)) * (v1 - v0);
    if (position > s1) value = v1;
  }
  return value;
}

export function studyPosition({ steps, mode }: Pick<MotionStudy, 'steps' | 'mode'>, seconds: number) {
  const gone = (seconds * steps) / PASS_SECONDS;
  if (mode === 'once') return { position: Math.min(gone, steps), ended: gone >= steps };
  const backwards = mode === 'pingpong' && Math.floor(gone / steps) % 2 === 1;
  return { position: backwards ? steps - (gone % steps) : gone % steps, ended: false };
}
