/*
 * Runs the cage edits on small boxes, planes and prisms and compares vertex counts, face sizes,
 * exact places, creases and frozen marks. The edits change the cage they are given, so each case
 * builds its own, and several tests ignore the result and read that same cage afterwards. Expected
 * keys and indices such as "4_9" rest on the order in which primitives number their vertices and
 * edits append new ones; changing either order breaks them even if the shape is right.
 */
import { describe, expect, test } from 'vitest';
import type { Vec3 } from '../../base/vec';
import * as F from '.';
import { type FormCage, sideKeys } from './cage';
import { counts, expectWatertight, near, signedVolume } from './cage.test-kit';
import { softWeights } from './fit';
import { moveSymmetric, repeatAround, type Symmetry } from './symmetry';

const box = (more: Partial<FormCage> = {}): FormCage => ({ ...F.primBox(2, 2, 2), ...more });
const twoBoxes = () => F.appendCage(box(), F.primBox(2, 2, 2, 1, 1, 1, [0, 0, 5]));
const TOP = sideKeys([4, 5, 6, 7]);
/**
 * One digit for each face in face order, so it stays readable only while faces have fewer than ten
 * sides.
 */
const sides = (cage: FormCage) => cage.faces.map(face => face.length).join('');

// Repeated face 1 and the unknown edge "9_9" must make no difference. Splitting one face gives 8 +
// 1 centre + 4 midpoints = 13 vertices, and its four neighbours grow to five corners.
test.each<[string, () => FormCage, number, string]>([
  ['extrude one face', () => F.extrudeFaces(box(), [1], 10), 12, '4444444444'],
  ['extrude two faces', () => F.extrudeFaces(box(), [1, 2, 1], 1), 14, '444444444444'],
  ['split a face', () => F.subdivideFaces(box(), [1]), 13, '444445555'],
  ['insert a loop', () => F.insertEdgeLoop(box(), '0_4'), 12, '4444444444'],
  ['end a loop at triangles', () => F.insertEdgeLoop(F.primCylinder(2, 2, 3, 1), '0_1'), 10, '4444433433'],
  ['bevel an edge', () => F.bevelEdges(box(), ['4_5', '9_9'], 0.2), 12, '466444334'],
  ['bevel the top', () => F.bevelEdges(box(), TOP, 0.2), 12, '4444444444'],
  ['bevel a corner', () => F.bevelEdges(box(), ['4_5', '4_7', '0_4'], 0.2), 16, '4664643334443'],
  ['bridge', () => F.bridgeFaces(twoBoxes(), 1, 6)!, 16, '44444444444444'],
  ['mirror at a face', () => F.mirrorCage(box(), 'x', 1), 12, '4444444444'],
  ['weld a face away', () => F.weldSelected(box(), [4, 5, 6, 7]), 5, '43333'],
])('%s: the cage stays watertight', (_, edit, vertices, faces) => {
  const cage = edit();
  expect([cage.verts.length, sides(cage)]).toEqual([vertices, faces]);
  expectWatertight(cage);
  // Faces that all look inwards would still pass the edge check; only the sign of the volume shows
  // them.
  expect(signedVolume(cage)).toBeGreaterThan(0);
});

test('new vertices lie where they belong', () => {
  expect(F.extrudeFaces(box(), [1], -1).verts[8]).toEqual([-1, -1, 1]);
  // The corner is shared by the top and a side, so it moves along their common normal: √2 along
  // (0, -1, 1)/√2 takes (-1, -1, 2) to (-1, -2, 3).
  expect(F.extrudeFaces(box(), [1, 2], Math.SQRT2).verts[8]).toEqual(near(-1, -2, 3));
  expect(F.subdivideFaces(box(), [1]).verts.slice(8, 11).join(' ')).toBe('0,0,2 0,-1,2 -1,0,2');
  expect(F.bevelEdges(box(), TOP, 50).verts).toContainEqual(near(-0.55, -0.55, 2));
  // Two boxes of 8 and a tube of 2 × 2 × 3 between them.
  expect(signedVolume(F.bridgeFaces(twoBoxes(), 1, 6)!)).toBeCloseTo(28);
});

test('a loop is measured from one side, whichever way its edges are numbered', () => {
  const cage = F.insertEdgeLoop(box(), '0_1', 0.25);
  // Edge "2_3" starts at the opposite side from "0_1". Measuring each edge from its lower index
  // would give both 0.5 and -0.5.
  expect(new Set(cage.verts.slice(8).map(p => p[1])).size).toBe(1);
  expect(Math.abs(cage.verts[8][1])).toBe(0.5);
});

test('a ring runs round a box, and across a grid from border to border', () => {
  expect(F.edgeRing(box(), '0_4')).toEqual(['0_4', '3_5', '2_6', '1_7']);
  // Starting inside the grid, the ring walks both ways and the second walk is reversed, so the
  // keys run from border to border.
  expect(F.edgeRing(F.primPlane(3, 1, 3, 1), '1_5')).toEqual(['3_7', '2_6', '1_5', '0_4']);
});

// Welding 0 and 1 removes their crease and moves later indices down by one, so "4_5" becomes
// "3_4". The mirror plane holds "4_5", which therefore stays single, while "0_1" gains the copy
// "8_9".
test.each<[string, (cage: FormCage) => unknown, string]>([
  ['split', cage => F.subdivideFaces(cage, [1]), '0_1 4_9 5_9'],
  ['loop', cage => F.insertEdgeLoop(cage, '4_5'), '0_1 4_8 5_8'],
  ['bevel', cage => F.bevelEdges(cage, TOP), '0_1'],
  ['bevel elsewhere', cage => F.bevelEdges(cage, ['2_6']), '0_1 4_5'],
  ['weld', cage => F.weldSelected(cage, [0, 1]), '3_4'],
  ['mirror', cage => F.mirrorCage(cage, 'z', 2), '0_1 4_5 8_9'],
])('creases after a %s', (_, edit, creases) => {
  const cage = box({ creases: ['0_1', '4_5'] });
  edit(cage);
  expect(cage.creases.join(' ')).toBe(creases);
});

test('frozen marks follow their vertices', () => {
  expect(F.weldSelected(box({ frozen: [0, 1, 7] }), [0, 1]).frozen).toEqual([0, 6]);
  // Only the top face is left, so 4 to 7 become 0 to 3: the mark on 6 moves to 2 and the one on 0
  // goes with its vertex.
  expect(F.deleteFaces(box({ frozen: [0, 6] }), [0, 2, 3, 4, 5]).frozen).toEqual([2]);
});

test('what does not fit changes nothing', () => {
  const cage = F.primCylinder(2, 2, 3, 1);
  expect([F.bridgeFaces(cage, 0, 4), F.bridgeFaces(cage, 0, 0), F.bridgeFaces(cage, 0, 99)]).toEqual([
    null,
    null,
    null,
  ]);
  F.insertEdgeLoop(cage, '0_7');
  F.bevelEdges(cage, ['0_7']);
  F.extrudeFaces(cage, [99], 1);
  F.weldSelected(cage, [1]);
  F.flattenVerts(cage, [0, 1]);
  // All the calls share one cage, so this comparison covers every one of them.
  expect(cage).toEqual(F.primCylinder(2, 2, 3, 1));
});

test('welding goes by cells, not by distance', () => {
  const verts = [0.45, 0.55, 1.4].map((x): Vec3 => [x, 0, 0]);
  // 0.55 and 1.4 merge though 0.85 apart, and keep the first one's place; 0.45 and 0.55 stay two
  // though only 0.1 apart.
  expect(F.weldVerts({ verts, faces: [], creases: [] }, 1).verts).toEqual(verts.slice(0, 2));
});

test('vertices slide, and are flattened, straightened and smoothed', () => {
  const grid = () => F.transformVerts(F.primPlane(4, 4, 2, 2), [4], () => [0, 0, 8]);
  expect(F.slideEdges(grid(), ['1_4'], 0.25).verts[1]).toEqual([-0.5, -2, 0]);
  expect(F.slideEdges(grid(), ['1_4'], -0.5).verts[1]).toEqual([1, -2, 0]);
  expect(F.smoothVerts(grid(), [4], 0.5, 2).verts[4]).toEqual([0, 0, 2]);
  // With the centre at height 8, the longest pair would run from a border vertex to the centre,
  // and the line would no longer be the flat one from 3 to 5.
  const low = () => F.transformVerts(grid(), [4], () => [0, 0, 0.5]);
  expect(F.straightenVerts(low(), [3, 4, 5]).verts[4]).toEqual(near(0, 0, 0));
  const { verts } = F.flattenVerts(low(), [0, 2, 8, 6, 4]);
  expect(verts[0][2] + verts[8][2]).toBeCloseTo(2 * verts[4][2]);
  expect([...softWeights(grid(), [0])].join(' ')).toBe('0,1 1,0.5 3,0.5 4,0.2 2,0.2 6,0.2');
});

describe('symmetry', () => {
  const moved = (verts: Vec3[], symmetry: Partial<Symmetry>, frozen: number[] = []) => {
    const cage = { verts: [...verts], faces: [], creases: [], frozen };
    const places = new Map([[0, [verts[0][0] + 2, 5, 0] as Vec3]]);
    // The cage before the move goes in separately, with the untouched list of vertices, because
    // the first cage is written to.
    moveSymmetric(cage, { ...cage, verts }, places, { mirror: null, circular: null, ...symmetry });
    return cage.verts;
  };
  const row = (...xs: number[]) => xs.map((x): Vec3 => [x, 5, 0]);

  test.each([
    ['a twin follows', row(10, -10), [], row(12, -12)],
    ['also one that is a hair off', row(10, -10.0004), [], row(12, -12)],
    ['but no other vertex', row(10, -10.002), [], row(12, -10.002)],
    ['nor a frozen twin', row(10, -10), [1], row(12, -10)],
    ['a vertex stays on the plane', row(0), [], row(0)],
  ])('%s', (_, verts, frozen, after) => {
    expect(moved(verts, { mirror: { axis: 'x', at: 0 } }, frozen)).toEqual(after);
  });

  test('sector copies follow, and sectors are welded where they meet', () => {
    const verts = moved([...row(10), [-5, 10, 0], [-10, -5, 0]], { circular: { axis: 'z', count: 4 } }, [2]);
    // A quarter turn takes (10, 5) to (-5, 10), so the move to (12, 5) puts that copy at (-5, 12).
    // The half-turn copy is frozen and stays.
    expect(verts.slice(1)).toEqual([near(-5, 12, 0), [-10, -5, 0]]);
    expect(counts(repeatAround(F.primPlane(2, 2, 1, 1, [1, 1, 0]), 4, 'z'))).toEqual([9, 4]);
  });
});
