import { expect, test } from 'vitest';
import type { Vec2 } from '../../base/vec';
import { arrange } from '../arrange';
import { looseEnds } from '../arrange/areas/loose-ends';
import type { SketchEntity } from '../sketchcore';
import { dxfToEntities } from '.';
import { joinEnds } from './join-ends';

const TURN = 180 / Math.PI;

/** A plate around two discs, its two sides tangent to both, with a hole in each; written with so many decimals. */
function belt(decimals: number, inches = false): string {
  const [r1, r2, way] = [17.3, 9.1, 61.7];
  const unit = inches ? 25.4 : 1;
  const n = (v: number) => (v / unit).toFixed(decimals);
  const tilt = 0.37; // radians, against the axes
  const lean = Math.acos((r1 - r2) / way);
  const c2: Vec2 = [way * Math.cos(tilt), way * Math.sin(tilt)];
  const touch = (c: Vec2, r: number, a: number) => [c[0] + r * Math.cos(a), c[1] + r * Math.sin(a)];
  const line = (a: number) => {
    const [from, to] = [touch([0, 0], r1, a), touch(c2, r2, a)];
    return `0 LINE\n10 ${n(from[0])}\n20 ${n(from[1])}\n11 ${n(to[0])}\n21 ${n(to[1])}`;
  };
  const round = ([x, y]: Vec2, r: number, a0?: number, a1 = 0) =>
    `0 ${a0 === undefined ? 'CIRCLE' : 'ARC'}\n10 ${n(x)}\n20 ${n(y)}\n40 ${n(r)}` +
    (a0 === undefined ? '' : `\n50 ${(a0 * TURN).toFixed(decimals)}\n51 ${(a1 * TURN).toFixed(decimals)}`);
  const records = [
    round([0, 0], r1, tilt + lean, tilt - lean + 2 * Math.PI),
    round(c2, 3),
    line(tilt - lean),
    round(c2, r2, tilt - lean, tilt + lean),
    round([0, 0], 4),
    line(tilt + lean),
  ];
  const head = inches ? '0 SECTION\n2 HEADER\n9 $INSUNITS\n70 1\n0 ENDSEC\n' : '';
  return `${head}0 SECTION\n2 ENTITIES\n${records.join('\n')}\n0 ENDSEC`.replaceAll(' ', '\n');
}

/** Worked out by hand: the two trapezoids between the discs, and the sectors outside them. */
const BELT = 2243.4878 - Math.PI * (4 ** 2 + 3 ** 2);

test.each([
  ['3 decimals', 3, false, 0.1],
  ['2 decimals', 2, false, 1],
  ['3 decimals of an inch', 3, true, 2.5],
  ['4 decimals of an inch', 4, true, 0.3],
  ['12 decimals', 12, false, 1e-4],
])('an outline written with %s closes, and its holes stay round', (_, decimals, inches, off) => {
  const ents = dxfToEntities(belt(decimals, inches));
  joinEnds(ents);
  const found = arrange(ents);
  expect(looseEnds(found)).toEqual([]);
  const [plate, ...holes] = found.regions;
  expect(holes).toHaveLength(2);
  expect(Math.abs(plate.area - BELT)).toBeLessThan(off);
});

const line = (id: string, a: Vec2, b: Vec2): SketchEntity => ({ id, t: 'line', a, b });

test('a corner goes to where its sides cross, so that level and upright lines stay so', () => {
  const ents = [
    line('a', [0, 0.004], [50.003, 0.004]),
    line('b', [50, 0], [50, 20]),
    line('c', [50, 20], [0.002, 0]),
  ];
  joinEnds(ents);
  const third = [expect.closeTo(0.012, 5), 0.004];
  expect(ents).toMatchObject([
    { a: third, b: [50, 0.004] },
    { a: [50, 0.004], b: [50, 20] },
    { a: [50, 20], b: third },
  ]);
});

test('what lies farther apart stays open, and so does a short piece', () => {
  const ents = [
    line('a', [0, 0], [50, 0]),
    line('b', [50, 0.2], [50, 20]),
    line('c', [50, 20.03], [50.04, 20.06]),
  ];
  const before = structuredClone(ents);
  joinEnds(ents);
  expect(ents).toEqual(before);
});

test('thousands of lines from one point, one of them a little beside it', () => {
  const ents = Array.from({ length: 20_000 }, (_, i) => line(`${i}`, [i === 5 ? 0.01 : 0, 0], [i - 1e4, 50]));
  joinEnds(ents);
  expect(ents.every(e => e.t === 'line' && Math.hypot(...e.a) < 1e-9)).toBe(true);
});
