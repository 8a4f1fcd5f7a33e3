// The playhead: played by the clock, or set by hand.
import { A } from '../../app/state';
import { hook } from '../../base/hook';
import { clamp } from '../../base/numbers';
import { animDuration } from '../../engine/storyboard/pose';
import { animApply, follow } from './stage';
import { animBoard } from './state';

/** The playhead has moved, begun to run, or stopped. */
export const onPlayhead = hook((): void => undefined);

let frame = 0;
let ended: ((whole: boolean) => void) | undefined;

export function animStop(whole = false): void {
  cancelAnimationFrame(frame);
  A.anim.playing = false;
  follow(undefined);
  onPlayhead();
  ended?.(whole);
  ended = undefined;
}

/** Settles when it stops: true at the end of the storyboard, false when something stopped it before. */
export function animPlay(): Promise<boolean> {
  animStop();
  // A recorder takes a moment to start, and the user may have left by then.
  if (!animBoard() || A.workspace !== 'animation') return Promise.resolve(false);
  A.anim.playing = true;
  const begun = performance.now() - 1000 * A.anim.time;
  const next = () => {
    const duration = animDuration(animBoard());
    A.anim.time = Math.min(duration, (performance.now() - begun) / 1000);
    animApply();
    if (A.anim.time === duration) return animStop(true);
    onPlayhead();
    frame = requestAnimationFrame(next);
  };
  frame = requestAnimationFrame(next);
  return new Promise(done => (ended = done));
}

export function animSeek(time: number): void {
  A.anim.time = clamp(Number(time) || 0, 0, animDuration(animBoard()));
  animStop();
  animApply();
}

export function playOrPause(): void {
  if (A.anim.playing) return void animStop();
  if (A.anim.time > animDuration(animBoard()) - 1e-6) A.anim.time = 0;
  void animPlay();
}
