// Every call into the kernel goes through its table of functions. Here a crash is noticed, whoever
// catches it later, and a lost kernel is kept from running: even freeing a shape could take for ever.

import { brokenOff } from './patience';

export interface Life {
  lost: boolean;
  onCrash?(): void;
}

export function guardCalls(functions: WebAssembly.Table, life: Life): void {
  const get = functions.get.bind(functions);
  functions.get = index => {
    const call = get(index);
    return call && guarded(call, life);
  };
}

const guarded =
  (call: (...values: unknown[]) => unknown, life: Life) =>
  (...values: unknown[]): unknown => {
    if (life.lost) {
      // Destructors take one value. The garbage collector calls them, and could do nothing with a failure.
      if (values.length === 1) return 0;
      throw new WebAssembly.RuntimeError('the kernel is being replaced');
    }
    try {
      return call(...values);
    } catch (error) {
      const broken = brokenOff(values);
      if (broken) throw broken;
      // A RangeError is a stack that ran over.
      if (!(error instanceof WebAssembly.RuntimeError || error instanceof RangeError)) throw error;
      life.lost = true;
      life.onCrash?.();
      throw error instanceof RangeError ? new WebAssembly.RuntimeError(error.message) : error;
    }
  };
