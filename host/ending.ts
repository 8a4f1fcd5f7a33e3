// What the host lets go of before its process ends, also for a restart.
import { log } from './log';

/** A part of the host that holds something outside the process, such as a lock, adds its release here. */
export const releases: (() => unknown)[] = [];

export async function releaseAll(): Promise<void> {
  for (const release of releases) {
    try {
      await release();
    } catch (error) {
      log('could not release', error);
    }
  }
}
