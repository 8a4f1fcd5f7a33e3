// How a lathe cuts the threads that the design has on a shaft.
import { dist } from '../../../base/vec2';
import { cylinderAt } from '../../turning/threading';
import type { MachiningContext, ShaftThread } from '../types';

/** From the front of its cylinder, or of the chamfer there, to its end. */
interface TurnedThread extends Pick<ShaftThread, 'pitch' | 'lefthand'> {
  start: number;
  stop: number;
  /** As long as the cylinder. */
  isWhole: boolean;
}

/** The front one first. */
export function turnedThreads({ bodies, latheProfile }: MachiningContext): TurnedThread[] {
  const { P, cx, cy } = latheProfile();
  const turned = bodies
    .flatMap(({ threads = [] }) => threads)
    .flatMap(({ at, pitch, length, lefthand }) => {
      const radius = dist([at[0], at[1]], [cx, cy]);
      for (const [front] of P.toReversed()) {
        const cylinder = cylinderAt(P, front, pitch);
        const { top, end } = cylinder;
        if (Math.abs(cylinder.radius - radius) > 0.05 || at[2] > top + 0.05 || at[2] < end - 0.05) continue;
        const isWhole = !length || length > top - end - 1e-3;
        const isBehind = !isWhole && at[2] < (top + end) / 2;
        const [start, stop] = isBehind ? [end + length, end] : [front, isWhole ? end : top - length];
        return [{ pitch, lefthand, start, stop, isWhole }];
      }
      return [];
    });
  return turned.sort((a, b) => b.start - a.start);
}
