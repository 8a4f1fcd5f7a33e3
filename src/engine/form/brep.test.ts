/*
 * Turns cages into solids and surfaces with the real geometry kernel, which has to be loaded
 * before any test runs. Some tests call cageToBRep directly and look at its shapes and counts;
 * others pass a form through built, alone or followed by a cut or a shell, as a feature of a
 * model. Results are judged by volume, area, number of faces and bounds. Most start from one small
 * box cage, whose smoothed solid has a volume of about 10,037.
 */
import { afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { block, built } from '../kernel/features/built.test-kit';
import * as occt from '../kernel/occt';
import { loadKernel } from '../kernel/occt/node';
import type { KernelShape } from '../kernel/types';
import { meshVolume } from '../meshops';
import * as F from '.';
import { sewingTolerance } from './brep';

beforeAll(loadKernel);
// One test replaces bicubicFace; without this the later ones would go on with the patches that it
// makes fail.
afterEach(() => vi.restoreAllMocks());

const form = (cage: object, fields: object = {}) => ({ id: 'a', type: 'form', cage, ...fields });
/**
 * Made anew on each call, because some tests change the cage in place.
 */
const pebble = () => F.primBox(40, 30, 20);

// Each of the six quads gives four patches, hence 24 faces.
test('a box of six quads is one sound solid of 24 faces', () => {
  const { shapes, ...rest } = F.cageToBRep(pebble());
  expect(rest).toEqual({ patches: 24, fallback: 0, closed: true });
  expect(shapes.map(s => [occt.facesOf(s).length, occt.isKind(s, 'solid'), occt.isValid(s)])).toEqual([
    [24, true, true],
  ]);
  expect(Math.abs(occt.volume(shapes[0]) - 10_000)).toBeLessThan(100);
});

test('patches that cannot be fitted leave no hole', () => {
  const fitted = occt.bicubicFace;
  vi.spyOn(occt, 'bicubicFace').mockImplementation(grid => {
    // Refuses the patches whose first grid point lies above z = 10 with x over 0. That hits 6 of
    // the 24; 18 stay fitted, and the fallback counts 16 for each refused one, 96 in all, with two
    // faces to each.
    if (grid[0][0][2] > 10 && grid[0][0][0] > 0) throw new Error('no fit');
    return fitted(grid);
  });
  const { shapes, patches, fallback } = F.cageToBRep(pebble());
  expect([patches, fallback, occt.facesOf(shapes[0]).length]).toEqual([18, 96, 18 + 192]);
  expect(occt.isKind(shapes[0], 'solid')).toBe(true);
  expect(Math.abs(occt.volume(shapes[0]) - 10_000)).toBeLessThan(100);
});

test('the first piece joins by the operation, further ones are new bodies', () => {
  const cage = F.appendCage(pebble(), F.primCylinder(9, 9, 3, 1, [90, 0, 0]));
  const { bodies, volumes } = built(block('p', [-30, -30], [30, 30], 30, -5), form(cage, { op: 'cut' }));
  expect(bodies.map(b => b.key)).toEqual(['p', 'a:1']);
  // The block is 60 × 60 × 30 = 108,000, and only the first piece is cut from it. A precision of
  // -1 allows a difference of up to 5.
  expect(volumes[0]).toBeCloseTo(108_000 - 10_037, -1);
});

// The plane's 4 × 3 quads give 48 faces. Thickened by 2, the volume is about twice the sheet's
// area, while the closed form keeps its 24 faces, as no inner wall is made. A new, empty cage
// gives no body and no error.
test('an open form is a surface until it is thickened; a closed one is never thickened', () => {
  const sheet = built(form(F.primPlane(60, 40, 4, 3)));
  expect([sheet.faces, sheet.bodies[0].surface]).toEqual([[48], true]);
  const wall = built(form(F.primPlane(60, 40, 4, 3), { thicken: 2 }));
  expect(wall.volumes[0]).toBeCloseTo(2 * occt.area(sheet.shapes[0]), 0);
  expect(built(form(pebble(), { thicken: 2 })).faces).toEqual([24]);
  expect(built(form(F.newCage())).bodies).toEqual([]);
});

// With every edge sharp nothing is rounded off, so the volume is the full 40 × 30 × 20 = 24,000.
test('a box with every edge creased stays a box', () => {
  const cage = { ...pebble(), creases: [...F.cageEdges(pebble()).keys()] };
  expect(built(form(cage, { levels: 1 })).volumes[0]).toBeCloseTo(24_000, 0);
});

test('a cage that is inside out gives a solid all the same', () => {
  const cage = pebble();
  for (const face of cage.faces) face.reverse();
  expect(built(form(cage)).volumes[0]).toBeCloseTo(10_037, -1);
});

test('a damaged cage fails in plain words', () => {
  expect(() => built(form({ ...pebble(), faces: [[0, 1, 99]] }))).toThrow('Face 0 of the cage');
  expect(() => built(form({ ...pebble(), verts: [[0, null, 0]] }))).toThrow('Vertex 0 of the cage');
  expect(() => built(form(F.primBox(0, 0, 0)))).toThrow('The form has no surface');
});

test('the sewing tolerance follows the size', () => {
  // Size 1000 gives 2, two thousandths of it. Size 0.25 gives 0.001 rather than 0.0005, and size 0
  // still gives 0.002, so the tolerance is above zero even there.
  expect([0, 0.25, 1000].map(size => sewingTolerance(F.primBox(size, 0, 0)))).toEqual([0.002, 0.001, 2]);
});

test('a shaped cover is hollowed, and its mesh is closed', () => {
  const [z, thickness] = [5, 1.8];
  const cage = F.primBox(58, 97, 31, 3, 4, 1);
  // Lifts part of the top by 7, so that the form is not a plain rounded box.
  for (const p of cage.verts) if (p[2] > 30 && Math.abs(p[0]) < 12 && p[1] < 30) p[2] += 7;
  const cut = { id: 's', type: 'splitbody', plane: { o: [0, 0, z], n: [0, 0, 1] } };
  const hollow = { id: 'h', type: 'shell', body: 'a', faces: [[0, 0, z]], thickness };
  const { shapes, boxes } = built(form(cage), cut, hollow);
  expect(boxes[0][0][2]).toBeCloseTo(z, 2);
  // The volume of a mesh comes out right only if its surface is closed, so a hole would show as a
  // ratio away from 1.
  expect(meshVolume(occt.closedMesh(shapes[0], 0.1, 0.3)) / occt.volume(shapes[0])).toBeCloseTo(1, 2);
});

test.each([3, 4.5, 11])('a form that is cut flat at %d ends there', z => {
  const level = { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] };
  const { boxes } = built(form(pebble()), { id: 's', type: 'splitbody', plane: level });
  // The height of the cut is compared exactly, without tolerance. The two halves may come in
  // either order.
  expect(boxes.map(([min, max]) => [min[2], max[2]])).toEqual(
    expect.arrayContaining([
      [z, expect.any(Number)],
      [expect.any(Number), z],
    ]),
  );
});

describe('a form is worked on like any solid', () => {
  const solid = () => F.cageToBRep(F.primBox(40, 40, 20, 2, 2, 1)).shapes[0];
  const dome = () => occt.cut(solid(), [occt.boxBetween([-50, -50, -50], [50, 50, 6])]);
  const standing = () => {
    const cage = F.primBox(60, 40, 30, 2, 2, 2);
    // An edge is of the floor when both its ends are at z = 0. Creasing these keeps the underside
    // from being rounded away.
    const floor = [...F.cageEdges(cage)].filter(([, { a, b }]) => !cage.verts[a][2] && !cage.verts[b][2]);
    return F.cageToBRep({ ...cage, creases: floor.map(([key]) => key) }).shapes[0];
  };
  const isFlat = (face: KernelShape) => occt.isFlatFace(face);

  test('fillet, across the borders of its patches', () => {
    const body = occt.cut(F.cageToBRep(pebble()).shapes[0], [occt.boxBetween([-50, -50, -50], [50, 50, 10])]);
    const rim = occt.edgesOf(occt.facesOf(body).find(isFlat)!);
    // A fillet of radius 1 along a right-angled edge takes away 1 - π/4, about 0.215, for each mm
    // of length.
    const removed = occt.volume(body) - occt.volume(occt.fillet(body, rim, 1));
    // As much as at a right angle, more or less.
    expect(Math.abs(removed / occt.lengthOf(occt.compound(rim)) - (1 - Math.PI / 4))).toBeLessThan(0.1);
  });

  test.each([
    ['closed', solid, () => false],
    ['with patches open', solid, (_: unknown, i: number) => i < 4],
    ['with its creased floor open', standing, (face: KernelShape) => occt.bounds(face)[1][2] < 0.01],
    ['open at a cut', dome, isFlat],
    ['closed at a cut', dome, () => false],
  ])('shell, %s', (_, make, isOpen) => {
    const body = make();
    // The filter also passes the index, by which one case opens the first four faces whatever
    // their shape.
    const open = occt.facesOf(body).filter(isOpen);
    const skin = occt.area(body) - occt.area(occt.compound(open));
    // A convex body's wall has less than its skin times its thickness, but not much less.
    const share = occt.volume(occt.shell(body, open, 1)) / skin;
    expect(share).toBeGreaterThan(0.9);
    expect(share).toBeLessThan(1);
  });

  test('a wall that does not fit is refused', () => {
    // Two walls of 12 need 24, more than the body's height of 20, so no hollow could be left.
    expect(() => occt.shell(solid(), [], 12)).toThrow('the wall');
  });
});
