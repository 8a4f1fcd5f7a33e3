/*
 * Pins the cage builders to exact results. Vertex and face order is compared as literal indices,
 * while a table of closed shapes checks their counts, closure and outward faces. The last tests
 * turn to the curve helpers: even sampling, lofting and sweeping.
 */
import { expect, test } from 'vitest';
import type { Vec3 } from '../../base/vec';
import * as F from '.';
import { counts, expectWatertight, near, signedVolume } from './cage.test-kit';
import { evenSteps, loftRings, pointsAlong, sweepRings } from './curves';

const points = (text: string) => text.split(' ').map(p => p.split(',').map(Number) as Vec3);
const square = (z: number) => points(`0,0,${z} 4,0,${z} 4,4,${z} 0,4,${z}`);

test('vertices and faces come in the order that scripts count on', () => {
  const box = F.primBox(2, 2, 2);
  expect(box.verts).toEqual(points('-1,-1,0 -1,1,0 1,1,0 1,-1,0 -1,-1,2 1,-1,2 1,1,2 -1,1,2'));
  expect(box.faces.join(' ')).toBe('0,1,2,3 4,5,6,7 0,3,5,4 1,7,6,2 0,4,7,1 3,2,6,5');
  expect(F.primPlane(2, 2, 2, 1).faces.join(' ')).toBe('0,1,4,3 1,2,5,4');
  // Ring vertices 0 to 3 and 4 to 7 come first, then the cap centres 8 and 9. The slice starts at
  // the band's last quad, which wraps back to 0.
  expect(F.primCylinder(2, 2, 4, 1).faces.slice(3).join(' ')).toBe('3,0,4,7 8,2,1,0 8,0,3,2 9,4,5,6 9,6,7,4');
  expect(F.primSphere(2, 3, 2).faces.join(' ')).toBe('0,2,1 0,3,2 0,1,3 4,1,2 4,2,3 4,3,1');
  expect(F.primTorus(9, 2, 4, 3).faces[1]).toEqual([1, 4, 5, 2]);
});

test.each([
  ['box', F.primBox(40, 40, 20, 2, 2, 1), [18, 16]],
  ['cylinder', F.primCylinder(30, 40, 5, 2), [17, 20]],
  ['sphere', F.primSphere(40), [42, 40]],
  ['torus', F.primTorus(60, 16), [48, 48]],
  ['quadball', F.primQuadball(40, 2, [5, 0, 0]), [26, 24]],
  ['pipe', F.primPipe(points('0,0,0 0,0,9 5,0,14'), 2), [20, 18]],
  ['closed pipe', F.primPipe(square(0), 1, 4, true), [16, 16]],
  ['revolve', F.primRevolve(points('0,0,9 4,0,5 0,0,0'), [0, 0, 0], [0, 0, 2], 6), [8, 12]],
  ['rings', F.ringsToCage([square(0), square(3)]), [10, 8]],
])('a %s is closed and looks outwards', (_, cage, size) => {
  expect(counts(cage)).toEqual(size);
  expect(F.isClosed(cage)).toBe(true);
  expectWatertight(cage);
  // The sign tells outward faces from inward ones; the counts are the same for both.
  expect(signedVolume(cage)).toBeGreaterThan(0);
});

test('what is open or empty is not closed', () => {
  const open = [F.primPlane(9, 9), F.ringsToCage([square(0), square(3)], false), F.primPipe([[0, 0, 0]], 2)];
  expect(open.map(F.isClosed)).toEqual([false, false, false]);
  expect(open.map(cage => cage.faces.length)).toEqual([16, 3, 0]);
});

test('curves are sampled at even distances', () => {
  const line = { pts: points('0,0,0 1,0,0 10,0,0'), closed: false };
  expect(evenSteps(line, 8)).toEqual([near(0, 0, 0), near(5, 0, 0), near(10, 0, 0)]);
  // Eleven points are as many as steps of 1 would give, although 0.5 is asked for.
  expect(evenSteps(line, 0.5)).toHaveLength(11);
  const around = pointsAlong({ pts: square(0), closed: true }, 8);
  expect(around).toEqual(points('0,0,0 2,0,0 4,0,0 4,2,0 4,4,0 2,4,0 0,4,0 0,2,0'));
});

test('a loft does not twist between curves that run against each other', () => {
  // The second curve starts at the opposite corner and runs clockwise, so it must be both reversed
  // and shifted to match.
  const rings = loftRings(square(0), { pts: points('4,4,8 4,0,8 0,0,8 0,4,8'), closed: true }, 2);
  expect(rings).toEqual([square(0), square(4), square(8)]);
});

test('a swept profile keeps its side through a half turn', () => {
  const rings = sweepRings([[1, 2, 0]], points('0,0,0 0,0,9 9,0,9 9,0,0'));
  // The path ends running downwards: the offset of 1 in X has turned to -1, hence 9 - 1 = 8, while
  // the 2 in Y stays.
  expect(rings[3]).toEqual([near(8, 2, 0)]);
});
