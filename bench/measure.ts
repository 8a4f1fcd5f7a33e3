/** How many milliseconds a call takes. */
export function timeOf(run: () => void): number {
  const begun = performance.now();
  run();
  return performance.now() - begun;
}

/** The median time of `runs` calls, in milliseconds, after one call that is not counted. */
export function median(run: () => void, runs = 9): number {
  run();
  const times = Array.from({ length: runs }, () => timeOf(run));
  return times.sort((a, b) => a - b)[runs >> 1];
}

/** One printed line of a benchmark. */
export function report(what: string, ...figures: string[]): void {
  console.log(`  ${what.padEnd(56)} ${figures.join('   ')}`);
}

export const ms = (time: number): string => `${time.toFixed(time < 10 ? 2 : 0)} ms`;
