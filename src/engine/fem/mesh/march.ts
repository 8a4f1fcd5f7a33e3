// When a front that starts at some elements reaches each of the others: first-order fast marching.
import type { Neighbours } from './neighbours';

/** The elements at the front, earliest first: a binary heap that knows where each of them is. */
class Front {
  size = 0;
  readonly elements: Int32Array;
  readonly times: Float64Array;
  private readonly places: Int32Array;

  constructor(count: number) {
    this.elements = new Int32Array(count);
    this.times = new Float64Array(count);
    this.places = new Int32Array(count).fill(-1);
  }

  /** Adds the element, or moves it forward if this is earlier. */
  offer(element: number, time: number): void {
    const { elements, times, places } = this;
    let at = places[element];
    if (at < 0) at = this.size++;
    else if (times[at] <= time) return;
    for (let up = (at - 1) >> 1; at > 0 && times[up] > time; at = up, up = (at - 1) >> 1)
      this.put(at, elements[up], times[up]);
    this.put(at, element, time);
  }

  dropFirst(): void {
    const { elements, times } = this;
    const last = --this.size;
    let at = 0;
    for (let down = 1; down < last; at = down, down = 2 * at + 1) {
      if (down + 1 < last && times[down + 1] < times[down]) down++;
      if (times[down] >= times[last]) break;
      this.put(at, elements[down], times[down]);
    }
    this.put(at, elements[last], times[last]);
  }

  private put(at: number, element: number, time: number): void {
    this.elements[at] = element;
    this.times[at] = time;
    this.places[element] = at;
  }
}

export interface Arrival {
  /** Infinite where the front never comes, and in one more entry that stands for every missing neighbour. */
  times: Float64Array;
  /** The elements that it reaches, earliest first. */
  order: Int32Array;
}

/** `speed` is in mm per unit of time for each element; without it the times are the lengths of the paths. */
export function march(
  { beside, count, steps: [hx, hy, hz] }: Neighbours,
  speed: Float64Array | null,
  sources: number[],
): Arrival {
  const times = new Float64Array(count + 1).fill(Infinity);
  const order = new Int32Array(count);
  const front = new Front(count);
  for (const source of sources) front.offer(source, 0);
  let reached = 0;
  while (front.size) {
    const e = (order[reached++] = front.elements[0]);
    times[e] = front.times[0];
    front.dropFirst();
    for (let side = 6 * e; side < 6 * e + 6; side++) {
      const m = beside[side];
      if (m === count || times[m] < Infinity) continue;
      const x = Math.min(times[beside[6 * m]], times[beside[6 * m + 1]]);
      const y = Math.min(times[beside[6 * m + 2]], times[beside[6 * m + 3]]);
      const z = Math.min(times[beside[6 * m + 4]], times[beside[6 * m + 5]]);
      front.offer(m, upwind(x, hx, y, hy, z, hz, speed ? 1 / speed[m] : 1));
    }
  }
  return { times, order: order.subarray(0, reached) };
}

/** The t with Σ ((t − a) / h)² = slowness², over those axes whose neighbour was reached before t. */
function upwind(
  a: number,
  ha: number,
  b: number,
  hb: number,
  c: number,
  hc: number,
  slowness: number,
): number {
  if (b < a) return upwind(b, hb, a, ha, c, hc, slowness);
  if (c < b) return upwind(a, ha, c, hc, b, hb, slowness);
  if (a + ha * slowness <= b) return a + ha * slowness;
  // Counted from a, so that late times lose no digits.
  let A = 1 / (ha * ha) + 1 / (hb * hb);
  let B = (b - a) / (hb * hb);
  let C = B * (b - a) - slowness * slowness;
  const t = a + (B + Math.sqrt(Math.max(0, B * B - A * C))) / A;
  if (t <= c) return t;
  A += 1 / (hc * hc);
  B += (c - a) / (hc * hc);
  C += ((c - a) / hc) ** 2;
  return a + (B + Math.sqrt(Math.max(0, B * B - A * C))) / A;
}
