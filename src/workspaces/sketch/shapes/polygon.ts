import type { Vec2 } from '../../../base/vec';
import { polar, TAU } from '../../../base/vec2';
import type { CircleEntity, LineEntity } from '../../../engine/sketchcore';
import { circle, construction, joined, ref, type Shape, sidesOf, tie } from './shape';

/**
 * A regular polygon about a construction circle of radius `r`. `circumscribed`: the sides touch the
 * circle, and the direction `rot` points at the middle of one; else the corners lie on it, one at `rot`.
 */
export function makePolygon(
  centre: Vec2,
  r: number,
  rot: number,
  n: number,
  circumscribed: boolean,
): Shape & { sides: LineEntity[]; circle: CircleEntity } {
  const half = Math.PI / n;
  const far = circumscribed ? r / Math.cos(half) : r;
  const first = circumscribed ? rot + half : rot;
  const sides = sidesOf(Array.from({ length: n }, (_, i) => polar(centre, far, first + (i * TAU) / n)));
  const round = construction(circle(centre, r));
  return {
    sides,
    circle: round,
    ents: [...sides, round],
    cons: [
      ...joined(sides),
      ...sides.map(side =>
        circumscribed
          ? tie('tangent', [ref(side), ref(round)])
          : tie('coincident', [ref(side, 'a'), ref(round)]),
      ),
      // An even number of equal sides can still squash into a rhombus about its circle.
      ...(circumscribed && n % 2 === 0
        ? [
            tie(
              'polygon',
              sides.map(side => ref(side)),
            ),
          ]
        : sides.slice(1).map(side => tie('equal', [ref(sides[0]), ref(side)]))),
    ],
  };
}
