import { BoxGeometry, Mesh } from 'three';
import { expect, test } from 'vitest';
import { gridExtent, gridLevels, GroundGrid } from './index';

test.each([
  // mm per pixel, half side, spacings, -> finest spacing, ratio, fade-in, pixels
  [0.5, 375, {}, [5, 5, 0.5, 10]],
  [0.1, 375, {}, [1, 5, 0.5, 10]],
  [0.02, 375, {}, [0.2, 5, 0.5, 10]],
  [4, 375, {}, [25, 5, 1, 6.25]], // 125 mm lines would be wider than a third of the square
  [4, 375, { fixed: true }, [5, 5, 1, 1.25]],
  [1, 375, { major: 10, minor: 10 }, [10, 2, 0.5, 10]],
])('at %f mm per pixel the grid is as fine as can be read', (wpp, half, steps, levels) => {
  const { s, r, t, px } = gridLevels({ ...new GroundGrid(), ...steps }, wpp, half);
  [s, r, t, px].forEach((value, i) => {
    expect(value).toBeCloseTo(levels[i], 9);
  });
});

test('the square stays put while the model is inside its inner half', () => {
  const body = (min: number, max: number) => {
    const mesh = new Mesh(new BoxGeometry(max - min, 10, 10).translate((min + max) / 2, 0, 0));
    return { mesh } as any;
  };
  const square = (...bodies: any[]) => {
    const { cx, cy, half } = gridExtent({ bodies, groundGrid: new GroundGrid() });
    return [cx, cy, half];
  };
  expect(square()).toEqual([0, 0, 375]);
  expect(square(body(-50, 180))).toEqual([100, 0, 375]);
  expect(square(body(150, 170))).toEqual([200, 0, 375]);
  expect(square(body(-400, 400))).toEqual([0, 0, 1875]);
});
