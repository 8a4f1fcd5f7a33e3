import type { SolidHole } from './board';

const LEAST_DRILL = 0.05;

/** A via on a pad is drilled once: copies in one place can stop the kernel. */
export const drilledOnce = (holes: readonly SolidHole[]): SolidHole[] => [
  ...new Map(
    holes.filter(({ d }) => d > LEAST_DRILL).map(hole => [[hole.x, hole.y, hole.d].join(), hole]),
  ).values(),
];
