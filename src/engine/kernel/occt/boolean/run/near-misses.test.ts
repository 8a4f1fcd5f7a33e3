import { beforeAll, expect, test } from 'vitest';
import type { Vec2, Vec3 } from '../../../../../base/vec';
import * as K from '../..';
import { loadKernel } from '../../node';

beforeAll(loadKernel);

const GAPS = [3e-7, 4e-7, 1.4e-6, 9e-6, 1.3e-5].flatMap(gap => [gap, -gap]);

function block([x, y]: Vec2, [right, back]: Vec2, low: number, height: number) {
  const corners: Vec3[] = [[x, y, low], [right, y, low], [right, back, low], [x, back, low]]; // biome-ignore format: points
  return K.extrude(K.polygonFace(corners), [0, 0, height]);
}
const plate = () => block([-10.3, -3.37], [12.25, 3.41], 1.17 - 4, 4);

test('a hardly different height or radius changes neither what is cut nor what is joined', () => {
  const section = Math.PI * 2 ** 2;
  const weights = GAPS.map(gap => {
    const whole = plate();
    const pocket = K.cylinder(2, 3, [0, 0, 1.17 + gap - 3], [0, 0, 1]);
    // Out at two sides, where corners lie beside corners.
    const slot = block([-1, -9], [1, 9], 1.17 + gap - 3, 3);
    const bored = K.cut(whole, [K.cylinder(2, 9, [0, 0, -6], [0, 0, 1])]);
    const drill = K.cylinder(2 + gap, 9, [0, 0, -6], [0, 0, 1]);
    const size = K.volume(whole);
    return [
      size - K.volume(K.cut(whole, [pocket])) - 3 * section,
      size - K.volume(K.cut(whole, [slot])) - 6 * 6.78,
      K.volume(K.fuse([whole, slot])) - size - 6 * (18 - 6.78),
      K.volume(K.cut(bored, [drill])) - K.volume(bored),
    ].map(off => Math.abs(off) < 0.01);
  });
  expect(weights).toEqual(GAPS.map(() => [true, true, true, true]));
});

test('a post that stands a rounding error above a plate is one with it', () => {
  const pieces = GAPS.filter(gap => Math.abs(gap) < 1e-5).map(gap => {
    const post = K.cylinder(2, 5, [3, 0, 1.17 + gap], [0, 0, 1]);
    return K.solidsOf(K.fuse([plate(), post])).length;
  });
  expect(pieces).toEqual(pieces.map(() => 1));
});
