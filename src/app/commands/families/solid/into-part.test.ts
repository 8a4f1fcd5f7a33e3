import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../../../engine/kernel/occt/node';
import type { FeatureRecord } from '../../../../engine/kernel/types';
import { newDoc } from '../../../document/file';
import { rebuild } from '../../../document/rebuild';
import { A } from '../../../state';
import { typeNumber } from '../../dialog/numbers';
import { closeCommand, openCommand } from '../../dialog/open';
import './extrude';
import '../../families/solid/primitives';

beforeAll(loadKernel);

const face = { o: [0, 0, 12.3], x: [1, 0, 0], n: [0, 0, 1], face: { p: [0, 0, 12.3] } };

/** A plate with a square on it, or on the plane below. */
function open(plane: unknown) {
  newDoc();
  A.features = [
    { id: 'plate', type: 'box', w: 60, d: 40, h: 12.3, op: 'new' },
    { id: 'area', type: 'sketch', plane, entities: [{ id: 'r', t: 'rect', a: [-5, -5], b: [5, 5] }] },
  ] as unknown as FeatureRecord[];
  rebuild();
  openCommand('extrude');
}

/** A number is typed as the distance; `true` and `false` tick or clear Flip. */
function choose(...steps: (number | string | boolean)[]) {
  const cmd = A.cmd!;
  for (const step of steps) {
    const key = typeof step === 'boolean' ? 'flip' : step === 'all' ? 'extent' : 'op';
    if (typeof step === 'number') typeNumber(cmd, 'distance', `${step}`);
    else {
      cmd.values[key] = step;
      if (key === 'op') cmd.chosenOp = true;
      cmd.fields.find(field => field.key === key)?.onChange?.(step, cmd);
    }
  }
  cmd._run();
  closeCommand(true);
  const { op, distance } = A.features.at(-1)!;
  return [op, distance];
}

test.each<[string, (number | string | boolean)[], [string, number]]>([
  ['a distance into the part cuts', [-4.1], ['cut', -4.1]],
  ['one out of it joins again', [-4.1, 4.1], ['join', 4.1]],
  ['a chosen Join stays', ['join', -20], ['join', -20]],
  ['a chosen Cut goes into the part', [4.1, 'cut'], ['cut', -4.1]],
  ['and Join comes out of it again', [4.1, 'cut', 'join'], ['join', 4.1]],
  ['All goes on in the way of the distance', [-4.1, 'all'], ['cut', -1000]],
  ['Cut goes into the part with All, too', ['all', 'cut'], ['cut', -1000]],
  ['Flip cuts', ['all', true], ['cut', -1000]],
])('on a face %s', (_, steps, made) => {
  open(face);
  expect(choose(...steps)).toEqual(made);
});

test('on an origin plane the operation stays', () => {
  open('XY');
  expect(choose(-4.1)).toEqual(['join', -4.1]);
});

test('into a hollow a distance joins: the lip of a lid', () => {
  open(face);
  const box = { id: 'hollow', type: 'box', w: 30, d: 30, h: 9, at: [0, 0, 5], op: 'cut' };
  A.features.splice(1, 0, box as FeatureRecord);
  rebuild();
  expect(choose(-4.1)).toEqual(['join', -4.1]);
});
