/*
 * Pins the subdivision rules to values worked out by hand, for smooth, creased and open edges. It
 * then checks that triangles lead back to their cage faces, and that cage and surface can each be
 * fitted to the other.
 */
import { expect, test } from 'vitest';
import * as F from '.';
import { counts, near } from './cage.test-kit';
import { interpolateVerts } from './fit';
import { triangleOwners } from './subdivide';

const box = () => F.primBox(2, 2, 2);

test('one step of a box', () => {
  const cage = F.subdivide(box());
  expect(counts(cage)).toEqual([26, 24]);
  expect(cage.verts[0]).toEqual(near(-5 / 9, -5 / 9, 4 / 9));
  // Edge 0_1 comes first, after 8 vertices and 6 face points. In X it is (-1 - 1 - 0.5) / 3.
  expect(cage.verts[14]).toEqual(near(-5 / 6, 0, 1 / 6));
  expect(cage.faces.slice(0, 4).join(' ')).toBe('0,14,8,17 1,15,8,14 2,16,8,15 3,17,8,16');
});

test.each([
  ['one crease leaves a vertex smooth', ['0_1', '3_9'], near(-5 / 9, -5 / 9, 4 / 9), 2],
  ['two make it a point of a curve', ['0_1', '0_3'], near(-0.75, -0.75, 0), 4],
  ['three make it a corner', [...F.cageEdges(box()).keys()], [-1, -1, 0], 24],
])('%s', (_, creases, vertex, halves) => {
  const cage = F.subdivide({ ...box(), creases });
  // Edge 0_1 is creased in each case, so its point is the plain midpoint.
  expect([cage.verts[0], cage.verts[14]]).toEqual([vertex, [-1, 0, 0]]);
  expect(cage.creases.slice(0, 2)).toEqual(['0_14', '1_14']);
  expect(cage.creases).toHaveLength(halves);
});

test('an open edge is sharp, and its corners are not pinned', () => {
  // In X: 0.75 * -30 + 0.25 * -22.5, the mean of its two border neighbours.
  expect(F.subdivide(F.primPlane(60, 40, 4, 3)).verts[0]).toEqual(near(-28.125, -55 / 3, 0));
});

test.each([0, 1, 2])('each triangle knows its face after %i steps', levels => {
  const cage = F.appendCage(F.primCylinder(2, 2, 3, 1), F.primPlane(1, 1, 1, 1, [50, 0, 0]));
  const { pos, idx } = F.cageToTriangles(cage, levels);
  const far = Array.from({ length: idx.length / 3 }, (_, t) => pos[3 * idx[3 * t]] > 40);
  // The cylinder has 3 side faces and 3 in each cap, so the plane is face 9.
  expect(triangleOwners(cage, levels).map(f => f === 9)).toEqual(far);
});

test('vertices go to the surface, or the surface to them', () => {
  const pulled = F.pullToSurface(box(), [0]);
  expect(pulled.verts.slice(0, 2)).toEqual([F.subdivideN(box(), 2).verts[0], [-1, 1, 0]]);
  const through = F.subdivideN(interpolateVerts(box(), [0, 1, 2, 3, 4, 5, 6, 7]), 3);
  expect(through.verts[6]).toEqual([1, 1, 2].map(c => expect.closeTo(c, 2)));
});
