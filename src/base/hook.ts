/**
 * A call that has to go up a floor. The lower floor owns the hook and calls it;
 * the upper floor fills it at start-up. Until then the fallback answers.
 */
export type Hook<F extends (...args: any[]) => any> = F & { fill(fn: F): void };

export function hook<F extends (...args: any[]) => any>(fallback: F): Hook<F> {
  let current = fallback;
  const call = (...args: Parameters<F>) => current(...args);
  return Object.assign(call, {
    fill(fn: F) {
      current = fn;
    },
  }) as unknown as Hook<F>;
}
