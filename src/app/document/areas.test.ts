import { beforeAll, expect, test } from 'vitest';
import { volume } from '../../engine/kernel/occt';
import { loadKernel } from '../../engine/kernel/occt/node';
import type { SketchEntity, Vec2 } from '../../engine/sketchcore';
import { notes } from '../../ui/messages';
import { A } from '../state';
import { newDoc } from './file';
import { rebuild } from './rebuild';

beforeAll(loadKernel);

const plate = (x: number, name: string): SketchEntity[] => {
  const corners: Vec2[] = [[x, 0], [x + 61, 0], [x + 61, 37], [x, 37]]; // biome-ignore format: a list
  return corners.map((a, i) => ({ id: `${name}${i}`, t: 'line', a, b: corners[(i + 1) % 4] }));
};

test('a plate whose outline is opened says so for as long as it is open, and follows one that is drawn anew', () => {
  newDoc();
  const hole: SketchEntity = { id: 'hole', t: 'circle', c: [20, 18], r: 5 };
  const sketch = { id: 's', type: 'sketch', name: 'Sketch1', plane: 'XY', constraints: [] };
  const block = {
    id: 'x',
    type: 'extrude',
    name: 'Plate',
    sketch: 's',
    distance: 1,
    profiles: null,
    op: 'new' as const,
  };
  const draw = (...entities: SketchEntity[]) => {
    A.features = [{ ...sketch, entities }, block];
    rebuild();
    return [Math.round(volume(A.result.bodies[0].shape)), A.result.warnings.x];
  };
  const solid = Math.round(61 * 37 - 25 * Math.PI);
  const text = 'An area of Sketch1 that this was made from is open or gone';
  expect(draw(...plate(0, 'a'), hole)).toEqual([solid, undefined]);
  for (let i = 0; i < 2; i++) expect(draw(...plate(0, 'a').slice(1), hole)).toEqual([79, text]);
  expect(notes.splice(0)).toEqual([`Plate: ${text}`]);
  expect(draw(...plate(90, 'b'))).toEqual([61 * 37, undefined]);
});
