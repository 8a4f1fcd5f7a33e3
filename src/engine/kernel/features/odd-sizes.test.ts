// A size that is 0, empty, negative or a text is refused, or it is said what is built instead.
import { beforeAll, expect, test } from 'vitest';
import { bounds, volume } from '../occt';
import { loadKernel } from '../occt/node';
import { regenerate } from '../regenerate';
import type { FeatureRecord } from '../types';
import { block } from './built.test-kit';
import './index';

beforeAll(loadKernel);

const UP = [0, 0, 1];
const sketch = (id: string, z: number, entity: object, n = UP) => ({
  id,
  type: 'sketch',
  plane: { o: [0, 0, z], x: [1, 0, 0], n },
  constraints: [],
  entities: [{ id: 'e', ...entity }],
});
const plate = block('p', [-20, -20], [20, 20], 10);
const tray = { id: 'tray', type: 'shell', faces: [[0, 0, 10]], thickness: 3 };
const rod = { id: 'r', type: 'cylinder', radius: 6, height: 5 };
const line = sketch('line', 10, { t: 'line', a: [-10, 0], b: [10, 0] });
const wall = sketch('wall', 10, { t: 'line', a: [0, 0], b: [0, 20] }, [0, -1, 0]);
const area = sketch('area', 10, { t: 'rect', a: [-6, -4], b: [6, 4] });
const patch = { id: 'patch', type: 'patch', sketch: 'area' };
const sheet = { id: 'sheet', type: 'flange', sketch: 'area', thickness: 1.5 };
const p = [0, 0, 10];
const foot = { p, n: UP };
const face = { o: p };
const edge = [20, 0, 10];
const edges = [{ mid: [6, 0, 10] }];
const rim = { o: [18.5, 0, 10] };
const upright = { select: 'vertical' };

function made(before: object[], fields: object): string {
  const { bodies, errors, warnings } = regenerate([...before, { id: 'x', ...fields }] as FeatureRecord[]);
  const size = bodies.map(({ shape }) => [volume(shape).toFixed(3), bounds(shape).flat().map(v => v.toFixed(3))]); // biome-ignore format: one line
  return errors.x ?? warnings.x ?? JSON.stringify(size);
}

test.each<[string, object[], object]>([
  ['box', [], { w: 7, d: 8, h: 9 }],
  ['cylinder', [], { radius: 7, height: 8 }],
  ['sphere', [], { radius: 7 }],
  ['torus', [], { R: 17, r: 3 }],
  ['coil', [], { radius: 12, pitch: 5, height: 5, section: 3 }],
  ['boss', [plate], { ...foot, height: 7, od: 9, hd: 4 }],
  ['rib', [plate, line], { sketch: 'line', thickness: 3, depth: 7 }],
  ['lip', [plate, tray], { face: rim, width: 1.2, height: 3 }],
  ['snapfit', [plate], { ...foot, length: 12, thick: 2, width: 7, hookDepth: 1.2, hookLength: 3 }],
  ['rest', [plate, area], { sketch: 'area', depth: 4 }],
  ['dovetail', [plate], { face, edge, width: 8, depth: 4, angle: 55 }],
  ['emboss', [plate, area], { sketch: 'area', depth: 2 }],
  ['revolve', [area], { sketch: 'area', axis: { a: [9, 0, 10], b: [9, 1, 10] }, angle: 200 }],
  ['pipe', [line], { path: 'line', diameter: 7 }],
  ['pipe', [line], { path: 'line', diameter: 7, hollow: true, thickness: 1.5 }],
  ['hole', [plate], { points: [p], diameter: 5, depth: 6 }],
  ['thread', [rod], { face: { o: [6, 0, 4] }, modeled: true, pitch: 1.25, length: 3 }],
  ['geopattern', [plate, area], { sketch: 'area', size: 2, spacing: 4, depth: 3 }],
  ['cpattern', [rod], { body: 'r', axis: { a: [30, 0, 0], b: [30, 0, 1] }, n: 3, angle: 120 }],
  ['shell', [plate], { faces: [p], thickness: 1.5 }],
  ['fillet', [plate], { edges: upright, radius: 2 }],
  ['chamfer', [plate], { edges: upright, distance: 2, distance2: 3 }],
  ['draft', [plate], { faces: [[20, 0, 5]], angle: 5 }],
  ['presspull', [plate], { face: foot, distance: 3 }],
  ['offsetface', [plate], { faces: [p], distance: 3 }],
  ['scale', [plate], { body: 'p', factor: 2 }],
  ['thicken', [area, patch], { thickness: 2 }],
  ['flange', [area], { sketch: 'area', thickness: 1.2 }],
  ['flange', [area, sheet], { edges, height: 12, angle: 80, radius: 2, width: 'width', w1: 4 }],
  ['hem', [area, sheet], { edges, htype: 'open', length: 6, gap: 2 }],
  ['contourflange', [wall], { sketch: 'wall', distance: 15, thickness: 1.2 }],
  ['route', [], { kind: 'cable', pts: [p, [0, 0, 90]], od: 7 }],
  ['pcb', [area], { sketch: 'area', thickness: 1.2 }],
])('%s', (type, before, fields) => {
  const outcome = (changed: object) => made(before, { type, ...fields, ...changed });
  expect(outcome({})).toMatch(/^\[\[/);
  for (const [field, value] of Object.entries(fields)) {
    if (typeof value !== 'number') continue;
    const standard = outcome({ [field]: undefined });
    for (const odd of [0, '', '0', -3, 'three', '3 mm', null, Number.NaN]) {
      const made = outcome({ [field]: odd });
      if (made.startsWith('[[')) expect(made, `${field}: ${JSON.stringify(odd)}`).not.toBe(standard);
    }
  }
});

// May be 0, and are where nothing is given.
const NONE = [-3];
test.each<[string, string, object[], object, unknown[]?]>([
  ['boss', 'fillet', [plate], foot, NONE],
  ['boss', 'hd', [plate], foot, NONE],
  ['lip', 'clearance', [plate, tray], { face: rim, kind: 'groove' }, NONE],
  ['dovetail', 'clearance', [plate], { face, edge, width: 8, depth: 4, kind: 'tail' }, NONE],
  ['rip', 'gap', [plate], { edge, thickness: 2 }, NONE],
  ['geopattern', 'margin', [plate, area], { sketch: 'area', size: 2, spacing: 4, depth: 3 }, NONE],
  ['arrange', 'gap', [plate, rod], {}, NONE],
  ['flange', 'w1', [area, sheet], { edges, height: 12, width: 'offset' }, NONE],
  ['pcbderive', 'clearance', [plate], { face }, NONE],
  ['snapfit', 'angle', [plate], foot],
  ['fastener', 'offset', [plate], { p }],
  ['fastener', 'angle', [plate], { p }],
  ['extrude', 'taper', [area], { sketch: 'area', distance: 4 }],
  ['extrude', 'startOffset', [area], { sketch: 'area', distance: 4 }],
  ['extrude', 'distance2', [area], { sketch: 'area', distance: 4 }],
  ['pathpattern', 'distance', [rod, line], { body: 'r', path: 'line', n: 2 }, NONE],
  ['plane', 'offset', [], { base: 'XY' }],
  ['ucs', 'angle', [], {}],
])('%s: %s', (type, field, before, fields, odd = []) => {
  const outcome = (value?: unknown) => made(before, { type, ...fields, [field]: value });
  expect(outcome()).toMatch(/^\[/);
  for (const value of ['three', '', null, ...odd])
    expect(outcome(value), JSON.stringify(value)).not.toMatch(/^\[/);
});
