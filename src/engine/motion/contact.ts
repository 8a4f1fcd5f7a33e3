// Moves a drive in small steps, so that a part stops where it first touches another and never jumps through it.
import { clamp, roundTo } from '../../base/numbers';
import type { Drive } from './types';

const STEP = { angle: 2, dist: 0.5 };
const MOST_STEPS = 80;

/** `touches` puts the parts in their places for a drive and tells whether any have met. */
export function driveToContact(from: Drive, to: Drive, touches: (drive: Drive) => boolean) {
  const [angle, dist] = [to.angle - from.angle, to.dist - from.dist];
  const steps = clamp(
    Math.ceil(Math.max(Math.abs(angle) / STEP.angle, Math.abs(dist) / STEP.dist)),
    1,
    MOST_STEPS,
  );
  let drive = from;
  for (let k = 1; k <= steps; k++) {
    const next = {
      angle: roundTo(from.angle + (angle * k) / steps, 2),
      dist: roundTo(from.dist + (dist * k) / steps, 2),
    };
    if (touches(next)) return { drive, stopped: true };
    drive = next;
  }
  return { drive, stopped: false };
}
