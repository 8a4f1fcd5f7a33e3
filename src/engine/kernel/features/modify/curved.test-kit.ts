// For tests: bodies with curved walls.
export const rod = (id: string, radius: number, height: number, more = {}) => ({
  id,
  type: 'cylinder',
  radius,
  height,
  ...more,
});

/** A body with curved walls, 10 high. */
export const drawn = (...entities: object[]) => [
  { id: 'k', type: 'sketch', plane: 'XY', entities: entities.map((e, i) => ({ id: `l${i}`, ...e })) },
  { id: 'c', type: 'extrude', sketch: 'k', distance: 10 },
];
export const oval = drawn({ t: 'ellipse', c: [0, 0], rx: 9, ry: 6 });
export const wave = { t: 'spline', pts: [[-20, 0], [-5, 12], [8, 9], [20, 0]] }; // biome-ignore format: a curve
export const dome = drawn(wave, { t: 'line', a: [-20, 0], b: [20, 0] });
