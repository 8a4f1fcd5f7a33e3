import { BufferAttribute, BufferGeometry, Mesh, Vector3 } from 'three';
import { afterEach, expect, test } from 'vitest';
import { m4Pt, m4Rot, type Vec3 } from '../../../base/vec';
import type { SelectionItem } from '../../selection/types';
import { A } from '../../state';
import { fixLen, sizeForEdge, threadSizeForFace } from './sizes';

afterEach(() => {
  A.viewer = undefined as any;
  A.features = [];
});

/** Shows part of a round wall, `turn` degrees of it, in a plate that lies tilted in space. */
function showWall(diameter: number, turn: number, hole: boolean): SelectionItem {
  const tilt = m4Rot(35, [100, -40, 7], [1, 2, 0.5]);
  const steps = 12;
  const points: Vec3[] = [];
  for (let i = 0; i <= steps; i++) {
    const a = (i / steps) * (turn / 180) * Math.PI;
    for (const z of [0, 6])
      points.push(m4Pt(tilt, [(diameter / 2) * Math.cos(a), (diameter / 2) * Math.sin(a), z]));
  }
  const index = Array.from({ length: steps }, (_, i) => [0, 2, 1, 1, 2, 3].map(k => 2 * i + k)).flat();
  if (hole) index.reverse();
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(new Float64Array(points.flat()), 3));
  geometry.setIndex(index);
  const pts = points.filter((_, i) => i % 2).map(p => new Vector3(...p));
  const edge = { id: 3, pts: pts.slice(1) };
  A.result = { bodies: [] } as any;
  A.viewer = {
    bodies: [
      {
        key: 'b',
        mesh: new Mesh(geometry),
        faceGroups: [{ start: 0, count: index.length, faceId: 9 }],
        edges: [edge],
      },
    ],
  } as any;
  return { kind: 'face', body: 'b', faceId: 9, point: points[0] };
}
const rim: SelectionItem = { kind: 'edge', body: 'b', id: 3, mid: [0, 0, 0] };

test('the wall of a hole or a shaft tells its thread, whichever way it stands', () => {
  expect(threadSizeForFace(showWall(8.5, 180, true))).toEqual({ size: 'M10', internal: true });
  expect(threadSizeForFace(showWall(6, 360, false))).toEqual({ size: 'M6', internal: false });
  expect(threadSizeForFace(showWall(6.35, 360, false), 'unc')).toEqual({ size: '1/4-20', internal: false });
  expect(threadSizeForFace(showWall(1e7, 0.0001, false))).toBeNull();
  expect(threadSizeForFace({ kind: 'face', body: 'gone', faceId: 1, point: [0, 0, 0] })).toBeNull();
});

test.each([
  ['shcs', 9, 'M8'],
  ['shcs', 3.4, 'M3'],
  ['shcs', 6.6, 'M6'],
  ['shcs', 7, 'M6'],
  ['bearing', 21.5, '608'],
  ['dowel', 6.1, '6'],
  ['key', 6, null],
])('a rim for %s of %d mm takes %s', (type, diameter, size) => {
  showWall(diameter, 360, true);
  expect(sizeForEdge(rim, type)).toBe(size);
});

test.each([
  [{ diameter: 4.2, tapped: true, thread: 'M5' }, 4.2, 'M5'],
  [{ diameter: 4.5, csink: { d: 9, angle: 90 } }, 9, 'M4'],
  [{ diameter: 5.5, cbore: { d: 9.9, depth: 5 } }, 9.9, 'M5'],
])('the rim of the hole %o takes the screw that it was drilled for', (hole, diameter, size) => {
  A.features = [{ id: 'h', type: 'hole', ...hole }];
  showWall(diameter, 360, true);
  expect(sizeForEdge(rim)).toBe(size);
});

test('a nut takes the size of the screw whose tip was picked, which is bevelled', () => {
  showWall(5, 360, false);
  A.result = { bodies: [{ key: 'b', fastenerInfo: { size: 'M6' } }] } as any;
  expect([sizeForEdge(rim, 'nut'), sizeForEdge(rim, 'dowel')]).toEqual(['M6', '5']);
});

test.each([
  [{ size: 'M5', length: 18 }, '16'],
  [{ size: 'M5', length: '16.0004' }, '16.0004'],
  [{ size: '1/4-20', length: 25 }, '25.4'],
  [{ ftype: 'rack', size: 'm1', length: 120 }, '100'],
])('%o gets the stock length %s', (values, length) => {
  fixLen(values);
  expect(values.length).toBe(length);
});
