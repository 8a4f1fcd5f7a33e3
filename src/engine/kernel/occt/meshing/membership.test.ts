/*
 * Sets eight boxes around the origin and compares the skin's count for each point, from above and
 * below, with plain bounds checks.
 */
import { expect, test } from 'vitest';
import type { Vec3 } from '../../../../base/vec';
import { boxMesh } from '../../../meshops/samples.test-kit';
import { Skin } from './membership';

test('a point whose line of sight runs along a wall or through a corner lies on one side', () => {
  // One millimetre below the corner of eight boxes, seen askew as the skin is.
  const points = [0.0371, 2, -2].flatMap(x => [0.0523, 2, -2].map((y): Vec3 => [x, y, -1]));
  // Lean cancels here: 0.0371 + 0.0371 * -1 = 0, so that sight line meets the shared corner's
  // edges.
  const corners = [0, -4].flatMap(x => [0, -4].flatMap(y => [0, -4].map((z): Vec3 => [x, y, z])));
  const wrong = corners.flatMap(at => {
    const skin = new Skin(boxMesh([4, 4, 4], at));
    const turns = (p: Vec3) => Number(p.every((v, i) => v > at[i] && v < at[i] + 4));
    // Seen from below, an inside point counts -1, hence the minus; -0 still equals 0.
    return points
      .filter(p => skin.turnsAround(p) !== turns(p) || -skin.turnsAround(p, true) !== turns(p))
      .map(p => `${p} in the box at ${at}`);
  });
  expect(wrong).toEqual([]);
});
