/** A binary min-heap of states by estimate. Only strictly smaller estimates move, which settles ties. */
export class Heap {
  /**
   * Entry k of both arrays belongs together, and its children are at 2k + 1 and 2k + 2. Both must
   * change in step.
   */
  private estimates: number[] = [];
  private states: number[] = [];

  push(estimate: number, state: number): void {
    const { estimates, states } = this;
    let at = states.length;
    // Larger parents slide down until the place for the new entry is found. `at` stops the loop at
    // the root, which has no parent.
    for (let parent = (at - 1) >> 1; at && estimates[parent] > estimate; parent = (at - 1) >> 1) {
      estimates[at] = estimates[parent];
      states[at] = states[parent];
      at = parent;
    }
    estimates[at] = estimate;
    states[at] = state;
  }

  pop(): number | undefined {
    const { estimates, states } = this;
    const least = states[0];
    // The last entry refills the root and sinks from there. An empty heap gives undefined.
    const [estimate, state] = [estimates.pop()!, states.pop()!];
    if (!states.length) return least;
    let at = 0;
    for (let child = 1; child < states.length; child = 2 * at + 1) {
      if (child + 1 < states.length && estimates[child + 1] < estimates[child]) child++;
      if (estimates[child] >= estimate) break;
      estimates[at] = estimates[child];
      states[at] = states[child];
      at = child;
    }
    estimates[at] = estimate;
    states[at] = state;
    return least;
  }
}
