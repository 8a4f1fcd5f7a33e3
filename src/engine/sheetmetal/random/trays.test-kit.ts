// For tests: random trays with a cut somewhere, and the volume of their blanks worked out by hand.
import { dice } from '../../../base/dice.test-kit';
import { toRadians } from '../../../base/numbers';
import type { Vec3 } from '../../../base/vec';
import { bendAllowance } from '../rules';
import { flange, sketch } from '../sheets.test-kit';

export function randomTray(seed: number) {
  const { next, between, pick } = dice(seed);
  const num = (low: number, high: number, step = 0.5) => between(low, high, step);

  const [w, d, t, radius, k] = [
    num(40, 120),
    num(40, 90),
    pick([0.8, 1, 1.5, 2, 2.5]),
    pick([0.5, 1, 2, 3]),
    pick([0.33, 0.44, 0.5]),
  ];
  const [height, angle, position] = [
    num(3 + radius + t, 25),
    pick([90, 90, 90, 60]),
    pick(['outside', 'inside', 'adjacent']),
  ];
  const tan = Math.tan(toRadians(angle / 2));
  const setback = { outside: 0, inside: (radius + t) * tan, adjacent: radius * tan }[position]!;
  const BA = bendAllowance(angle, radius, t, k);
  const length = BA + Math.max(0, height - (radius + t) * tan);

  // Each flange takes its setback off the edges beside it, and is notched where one stands there already.
  const left = { x: [0, w], y: [0, d] };
  const relief = 2.5;
  const notch = relief * Math.min(length, setback < BA ? BA : setback + 0.1);
  const made = { x: 0, y: 0 };
  const records: object[] = [
    sketch('s', 'XY', { t: 'rect', a: [0, 0], b: [w, d] }),
    { id: 'base', type: 'flange', sketch: 's', thickness: t },
  ];
  let walls = 0;
  for (const [axis, side] of [['y', 0], ['y', 1], ['x', 0], ['x', 1]] as const) {
    if (next() < 0.25) continue;
    const [low, high] = left[axis === 'x' ? 'y' : 'x'];
    const along = (low + high) / 2;
    const mid: Vec3 = axis === 'x' ? [side * w, along, t] : [along, side * d, t];
    records.push(flange(axis + side, [mid], { height, radius, k, position, angle }));
    walls += (high - low) * length - (setback ? made[axis === 'x' ? 'y' : 'x'] * notch : 0);
    made[axis]++;
    left[axis][side] += side ? -setback : setback;
  } // biome-ignore format: a table
  const blank = t * (walls + (left.x[1] - left.x[0]) * (left.y[1] - left.y[0]));

  const drill = (z: number, n: Vec3) => [
    { id: 'c', type: 'hole', p: [num(0, w), num(0, d), z], n, diameter: num(2, 12), through: true },
  ];
  const pocket = (plane: string, across: number, up: number) => {
    const a = [num(0, across), num(0, up)];
    const shape = pick([
      { t: 'circle', c: a, r: num(1, 6) },
      { t: 'rect', a, b: [a[0] + num(2, 20), a[1] + num(1, 12)] },
    ]);
    const distance = pick([500, num(0.2, 9, 0.1)]);
    return [
      sketch('k', plane, shape),
      { id: 'c', type: 'extrude', sketch: 'k', op: 'cut', distance, symmetric: true },
    ];
  };
  const cut = pick([
    () => drill(t, [0, 0, 1]),
    () => drill(0, [0, 0, -1]),
    () => pocket('XY', w, d),
    () => pocket('XZ', w, height),
    () => pocket('YZ', d, height),
  ])();
  /** How much larger or smaller a cut may be in the flat, if all of it lies in a bend. */
  const stretch = [(radius + k * t) / (radius + t), (radius + k * t) / radius];
  return { records, cut, blank, stretch };
}
