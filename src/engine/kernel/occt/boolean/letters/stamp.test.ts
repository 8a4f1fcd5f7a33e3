// Against the kernel's own booleans, which cross every side of a letter with every face near it.
import { beforeAll, expect, test } from 'vitest';
import type { Vec2, Vec3 } from '../../../../../base/vec';
import { polar } from '../../../../../base/vec2';
import { toWorld } from '../../../planes';
import type { KernelShape } from '../../../types';
import { polygonFace } from '../../build/curves';
import { loft } from '../../lofts/loft';
import { volume } from '../../measure/sizes';
import { madeBy, nameNew, namesOf } from '../../names';
import { loadKernel } from '../../node';
import { type BooleanOperation, operate } from '../run/operate';
import { shell } from '../../offsets/shell';
import { torus } from '../../build/solids';
import { extrude } from '../../build/sweeps';
import { edgesOf, facesOf, solidsOf } from '../../shape/topology';
import { moved, rotated } from '../../build/transform';
import { ellipseWire } from '../../build/wires';
import { stamped } from './stamp';
import { isValid } from '../../shape/valid';

beforeAll(loadKernel);

/** A round bottle without a face that is flat, round or anything else but free-form, its wall 2 thick. */
const bottle = (): KernelShape => {
  const ring = (z: number, r: number) =>
    moved(ellipseWire([0, 0], r, 0.7 * r, 0), [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, z, 0, 0, 0, 1]);
  const solid = loft([ring(0, 25), ring(30, 30), ring(70, 18)]);
  return shell(solid, facesOf(solid).slice(-1), 2);
};

/** A star of `n` points, or a ring of such a shape, drawn towards the viewer from y = `from` to y = `to`. */
function star(
  from: number,
  to: number,
  { at = [0, 30], hole = 0 }: { at?: Vec2; hole?: number },
): KernelShape {
  const frame = { o: [0, from, 0] as Vec3, x: [1, 0, 0] as Vec3, n: [0, -1, 0] as Vec3 };
  const ring = (size: number) =>
    Array.from({ length: 16 }, (_, i) =>
      toWorld(frame, polar(at, size * (i % 2 ? 1 : 0.6), (i * Math.PI) / 8 + 0.1)),
    );
  const drawn = (size: number) => extrude(polygonFace(ring(size)), [0, to - from, 0]);
  return hole ? operate('BRepAlgoAPI_Cut', [drawn(4)], [drawn(hole)]) : drawn(4);
}

const [JOIN, CUT] = ['BRepAlgoAPI_Fuse', 'BRepAlgoAPI_Cut'] as const;
const SOLIDS = {
  bottle,
  ring: () => torus(40, 18, [0, 0, 30], [0, 0, 1]),
  'bottle that was moved': () => rotated(bottle(), 20, [0, 0, 0], [1, 2, 3]),
};

/** What must not depend on the way: also the names, by which picks find their faces. */
const told = (shape: KernelShape) => ({
  faces: facesOf(shape).length,
  edges: edgesOf(shape).length,
  solids: solidsOf(shape).length,
  names: facesOf(shape)
    .map(face => namesOf(face).join())
    .sort(),
  isValid: isValid(shape),
});

test.each<[string, BooleanOperation, keyof typeof SOLIDS, () => KernelShape]>([
  ['raised', JOIN, 'bottle', () => star(-20, -23, {})],
  ['raised, reaching into the cavity', JOIN, 'bottle', () => star(-15, -23, {})],
  [
    'raised, with one side of its foot in the cavity',
    JOIN,
    'bottle',
    () => star(-18.4, -23, { at: [6, 30] }),
  ],
  ['a ring, raised', JOIN, 'bottle', () => star(-20, -23, { hole: 2 })],
  ['a ring, half buried', JOIN, 'bottle', () => star(-17, -19, { at: [9, 30], hole: 2 })],
  ['sunk', CUT, 'bottle', () => star(-20, -23, {})],
  ['sunk, breaking through on one side', CUT, 'bottle', () => star(-18.4, -23, { at: [6, 30] })],
  ['a ring, cut through the wall', CUT, 'bottle', () => star(-15, -23, { hole: 2 })],
  ['through both walls', CUT, 'bottle', () => star(30, -30, {})],
  ['raised', JOIN, 'bottle that was moved', () => star(-17, -30, { at: [2, 25] })],
  ['a ring, raised', JOIN, 'ring', () => star(-44, -60, { at: [5, 42], hole: 1 })],
])('%s: %s on a %s', (_, operation, solid, tool) => {
  const made = (work: (one: KernelShape, other: KernelShape) => KernelShape) =>
    madeBy('f', {}, () => {
      const [one, other] = [SOLIDS[solid](), tool()];
      nameNew(one);
      nameNew(other);
      return work(one, other);
    });
  const quick = made((one, other) => {
    const result = stamped(operation, one, [other]);
    expect(result?.left).toEqual([]);
    return result!.solid;
  });
  const slow = made((one, other) => operate(operation, [one], [other]));
  expect(volume(quick) / volume(slow)).toBeCloseTo(1, 6);
  expect(told(quick)).toEqual(told(slow));
});

test.each<[string, () => KernelShape]>([
  ['across the edge of a face', () => star(-18, -23, { at: [0, 70] })],
  ['beside the solid', () => star(-40, -43, {})],
  ['over its rim', () => star(-18, -23, { at: [26, 30] })],
])('%s it is left to the kernel', (_, tool) => {
  expect(stamped(JOIN, bottle(), [tool()])).toBeNull();
});
