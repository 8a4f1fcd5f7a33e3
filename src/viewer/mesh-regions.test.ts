import { CylinderGeometry } from 'three';
import { expect, test } from 'vitest';
import type { FaceGroup } from '../engine/kernel/types';
import { creaseLines, meshRegions, welded } from './mesh-regions';

test('a wall of many facets is one region, and only its rims are drawn', () => {
  const mesh = new CylinderGeometry(10, 10, 30, 24); // its neighbours share no vertices, only places
  const groups: FaceGroup[] = Array.from({ length: mesh.index!.count / 3 }, (_, i) => ({
    start: 3 * i,
    count: 3,
    faceId: i,
  }));
  meshRegions(welded(mesh), groups, 40);
  const regions = new Set(groups.map(group => group.region!));
  expect([...regions].map(region => region.idx.length / 3)).toEqual([48, 24, 24]);
  expect(creaseLines(welded(mesh), 40).length / 6).toBe(2 * 24);
});
