import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../../engine/kernel/occt/node';
import type { FeatureRecord } from '../../../engine/kernel/types';
import type { SelectionItem } from '../../selection/types';
import { newDoc } from '../../document/file';
import { rebuild } from '../../document/rebuild';
import { A } from '../../state';
import { openCommand } from '../dialog/open';
import '../families/solid/bodies';

beforeAll(loadKernel);

test('a click on the wall of a hole chooses that hole for a pattern, also in a row of holes', () => {
  newDoc();
  const hole = (id: string, x: number) => ({
    id,
    type: 'hole',
    points: [[x, 4, 9]],
    n: [0, 0, 1],
    diameter: 5,
    through: true,
  });
  const block = { id: 'block', type: 'box', w: 80, d: 40, h: 9 };
  A.features = [block, hole('left', -20), hole('middle', 0), hole('right', 20)] as unknown as FeatureRecord[];
  rebuild();
  openCommand('pattern');
  A.cmd!.values.ptype = 'features';
  const wall = (x: number): SelectionItem => ({
    kind: 'face', body: 'block', faceId: 1, point: [x, 4 - 2.5, 5], normal: [0, 1, 0], planar: false,
  }); // biome-ignore format: a record
  const taken = [20, -20, 0].map(x => A.cmd!.def.takes!(wall(x), A.cmd!) && A.cmd!.values.feat);
  expect(taken).toEqual(['right', 'left', 'middle']);
});
