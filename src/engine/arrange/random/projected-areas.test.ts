// Areas between own curves and the projected edges of a body. That moves and grows, its edges are deleted and projected
// again: what was picked stays on its side of the curves around it, or is said to be lost. Edges that are known again
// give the same curves as before, and hardly any area is lost then.
import { expect, test } from 'vitest';
import { type Dice, dice } from '../../../base/dice.test-kit';
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import type { SketchEntity } from '../../sketchcore';
import type { ProfilePick } from '../../sketchcore/types';
import { areasUsed, arrange } from '..';
import { idsAround } from '../areas/faces';
import { rebuildsOf, sketchOf } from './random-areas.test-kit';

/** `SKETCHES=2000 npm test -- projected-areas` for a longer run, `FROM=500` for others. */
const SKETCHES = Number(process.env.SKETCHES) || 100;
const FROM = Number(process.env.FROM) || 0;

/**
 * In these, a plate shrinks back from the line at which a strip of it was picked, a corner comes to lie between an arc
 * and its chords, an edge that was drawn again runs across a disc, or a lost area was found when it was built again.
 */
const FOUND = [3000647, 3000549, 3002279, 5301665];

/** A plate, maybe with a hole at a part of its width and height. */
interface Plate {
  at: Vec2;
  w: number;
  h: number;
  hole?: { u: number; v: number; r: number };
}

const plate = (d: Dice): Plate => ({
  at: [d.between(-10, 10), d.between(-10, 10)],
  w: d.between(40, 70),
  h: d.between(30, 50),
  hole:
    d.next() < 0.5 ? { u: d.between(0.25, 0.75), v: d.between(0.25, 0.75), r: d.between(3, 6) } : undefined,
});

function changed(now: Plate, d: Dice): Plate {
  const { at, w, h } = plate(d);
  return d.pick([
    { ...now, at },
    { ...now, w },
    { ...now, at, w, h },
  ]);
}

const middleOf = ({ at: [x, y], w, h, hole }: Plate): Vec2 => [x + hole!.u * w, y + hole!.v * h];

/** The first letter of an id says what the curve belongs to. */
function projected(body: Plate, time: number): SketchEntity[] {
  const { at, w, h, hole } = body;
  const [x, y] = at;
  const corners: Vec2[] = [at, [x + w, y], [x + w, y + h], [x, y + h]];
  const sides = corners.map(
    (a, i): SketchEntity => ({ id: `plate${i}-${time}`, proj: true, t: 'line', a, b: corners[(i + 1) % 4] }),
  );
  return hole
    ? [...sides, { id: `hole-${time}`, proj: true, t: 'circle', c: middleOf(body), r: hole.r }]
    : sides;
}

test.each([
  ['known again', 0.04],
  ['new', 1],
])(
  'areas between projected edges that are %s are kept or said to be lost when the body has changed',
  (edges, most) => {
    const tally = { right: 0, said: 0 };
    const wrong: string[] = [];
    for (const seed of [...Array.from({ length: SKETCHES }, (_, i) => FROM + 1 + i), ...FOUND]) {
      const d = dice(seed + 11000);
      let body = plate(d);
      const [from, to, r] = [d.between(15, 35), d.between(15, 35), d.between(3, 12)];
      const c: Vec2 = [d.between(0, 50), d.between(0, 40)];
      const line: SketchEntity = { id: 'line', t: 'line', a: [from, -60], b: [to, 120] };
      const disc: SketchEntity = { id: 'disc', t: 'circle', c, r };
      const own = d.pick([[line], [disc], [line, disc]]);

      const first = [...projected(body, 0), ...own];
      const { regions } = arrange(first);
      const i = d.pick(regions.flatMap(({ area }, k) => (area > 9 ? [k] : [])));
      const around = new Set([...idsAround(regions[i])].map(id => id[0]));
      const sideOf = ([x, y]: Vec2) => {
        const { at, w, h, hole } = body;
        const sides: Record<string, boolean> = {
          p: x > at[0] && x < at[0] + w && y > at[1] && y < at[1] + h,
          h: !!hole && dist([x, y], middleOf(body)) < hole.r,
          d: dist([x, y], c) < r,
          l: x > from + ((to - from) * (y + 60)) / 180,
        };
        return [...around].filter(id => sides[id]).join('');
      };
      const side = sideOf(regions[i].pt!);

      const pick: ProfilePick = { profiles: [i], profilePts: [regions[i].pt], profileV: 2 };
      pick.areas = [areasUsed(sketchOf(first), pick)];
      const build = rebuildsOf(pick);
      for (let step = 1; step < 4; step++) {
        body = changed(body, d);
        if (d.next() < 0.3) {
          if (build(own).change) break;
          // A hole that is gone is filled, and what is drawn later is another curve.
          around.delete('h');
        }
        const now = [...projected(body, edges === 'new' ? step : 0), ...own];
        const { isLost, change, found, isSteady } = build(now);
        if (!isSteady) wrong.push(`sketch ${seed}, change ${step}: others when it is built again`);
        const isSaid = isLost || !!change;
        tally[isSaid ? 'said' : 'right']++;
        if (isSaid) break;
        const sides = found.map(({ pt }) => sideOf(pt!));
        if (sides.some(now => now !== [...side].filter(id => around.has(id)).join('')))
          wrong.push(`sketch ${seed}, change ${step}: ${sides} for ${side}`);
        // To the sketch, an edge that comes back from elsewhere is another one, which may run across.
        const bounding = new Set(found.flatMap(region => [...idsAround(region)].map(id => id[0])));
        if (edges === 'new') for (const id of around) if (!bounding.has(id)) around.delete(id);
      }
    }
    console.info(tally, wrong);
    expect(wrong).toEqual([]);
    expect(tally.said).toBeLessThan(most * (tally.said + tally.right));
  },
);
