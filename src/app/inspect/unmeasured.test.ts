// What could not be measured is named, and never passes for sound.
import { afterEach, beforeAll, expect, test } from 'vitest';
import { boxBetween, shapeFromTriangles } from '../../engine/kernel/occt';
import { loadKernel } from '../../engine/kernel/occt/node';
import { boxMesh, ringMesh } from '../../engine/meshops/samples.test-kit';
import type { Viewer } from '../../viewer';
import '../document/state';
import { A } from '../state';
import { computeInterference } from './interference';
import { setThickness } from './ray-shading';

beforeAll(loadKernel);
afterEach(() => Reflect.deleteProperty(A, 'viewer'));

test('a pair that the kernel cannot intersect', async () => {
  const bodies = [
    { key: 'a', name: 'Lid', shape: boxBetween([0, 0, 0], [1, 1, 1]) },
    { key: 'b', name: 'Broken', shape: {} },
  ];
  const readout = JSON.stringify(await computeInterference(bodies, () => true));
  expect(readout).toMatch(/Could not be compared.*Lid ↔ Broken/);
  expect(readout).not.toContain('No interference');
});

test('a mesh with a gap, and one too fine to be compared, with what helps', async () => {
  const { pos, idx } = boxMesh([9, 9, 9]);
  const ring = ringMesh(50, 30);
  const bodies = [
    { key: 'a', name: 'Arm', shape: shapeFromTriangles(pos, idx.slice(3)), meshBody: true },
    { key: 'b', name: 'Bar', shape: boxBetween([4, 4, -9], [40, 5, 20]) },
    { key: 'c', name: 'Ring', shape: shapeFromTriangles(ring.pos, ring.idx), meshBody: true },
  ];
  const readout = JSON.stringify(await computeInterference(bodies, () => true));
  for (const words of [
    'Arm ↔ Bar',
    'Arm has gaps — Repair,',
    'Bar ↔ Ring',
    'Ring has 3000 triangles — Reduce',
  ])
    expect(readout).toContain(words);
  expect(readout).not.toContain('No interference');
});

test('a pair that overlaps by less than is shown does not read as nothing', async () => {
  const bodies = [0, 0.999].map((x, i) => ({ key: `${i}`, name: 'Part', shape: boxBetween([x, 0, 0], [x + 1, 1, 1]) })); // biome-ignore format: one line
  expect(JSON.stringify(await computeInterference(bodies, () => true))).toContain('less than 0.01');
});

test('a body of too many triangles', async () => {
  const geometry = {
    getAttribute: () => ({ array: [0, 0, 0] }),
    index: { array: new Uint32Array(3 * 400_001) },
  };
  const scan = { key: 's', name: 'Scan', mesh: { visible: true, geometry } };
  A.viewer = { bodies: [scan], setPaint: () => undefined } as unknown as Viewer;
  expect(await setThickness(1, [], new AbortController().signal)).toEqual({
    thinnest: Infinity,
    skipped: ['Scan'],
  });
});
